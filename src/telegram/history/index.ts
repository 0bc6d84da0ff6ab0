// The messages of a chat as the page reads them: its history, and what a search finds in it.

export { ChatHistoryPager, type ChatHistoryPagerOptions } from './chat-history-pager';
export { MessageSearch, type MessageSearchOptions } from './message-search';
export { createMessageSearchPager, type MessageSearchPager } from './message-search-pager';
