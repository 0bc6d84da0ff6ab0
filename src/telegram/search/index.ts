// Finds chats and people by a typed text, in the mirror and on Telegram.

export { runTelegramEntitySearch } from './entity-search';
