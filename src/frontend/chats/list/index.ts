/** The chat list: its sections, search results, and the reordering of pinned chats. */

export { ChatListFiltered, type ChatListFilteredProps } from './ChatListFiltered';
export { reorderPinnedChats } from './pinnedOrder';
export { useWorkspaceGroupedChats } from './useWorkspaceGroupedChats';
