// The messages of a chat as the page reads them: its history, and what a search finds in it.

export { ChatHistoryPager } from './chat-history-pager';
export { MessageSearch } from './message-search';
export { createMessageSearchPager } from './message-search-pager';
