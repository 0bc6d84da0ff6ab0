/** The one chat list that the chat panel shows, read page by page from Telegram's mirror and kept current. */
export { type ChatCatalogState, useChatCatalogStore } from './chatCatalogStore';
export { chatOfSummary } from './chatOfSummary';
export { type ChatCatalog, type ChatCatalogOptions, useChatCatalog } from './useChatCatalog';
