/** One chat list of the local mirror, loaded page by page and kept up to date. */
export { chatOfSummary } from './chatOfSummary';
export { readPinnedChatIds } from './pinnedChats';
export { type ChatCatalogOptions, useChatCatalog } from './useChatCatalog';
