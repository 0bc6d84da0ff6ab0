// What the page reads of the Telegram mirror: chat lists, searches, a workspace's view, people, groups and topics.
// Every result comes from the database; what is missing there is fetched in the background and announced.

export { normalizeUserIdList, registerProjectionReadIpc } from './channels';
export { type ChatListQueries, createChatListQueries } from './chat-list-queries';
export { loadChatSummariesByIds, parseSendingState, withPlaceholderTitles } from './chat-summaries';
export { createOrgChatPageRepository } from './workspace-chat-pages';
