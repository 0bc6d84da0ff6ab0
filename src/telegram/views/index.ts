// What the user has on screen, and what Telegram is told of it.

export { ChatViewTracker } from './chat-view-tracker';
