/** One chat list of Telegram's mirror, read page by page and kept current. */
export { chatOfSummary } from './chatOfSummary';
export { readPinnedChatIds } from './pinnedChats';
export { type CatalogChats, type ChatCatalogOptions, useChatCatalog } from './useChatCatalog';
