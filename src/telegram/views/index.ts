// What the user has on screen, and what Telegram is told of it.

export { ChatViewTracker, type ChatViewTrackerOptions } from './chat-view-tracker';
