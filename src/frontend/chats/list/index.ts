/** The chat list: its sections, its search results, and the reordering of its pins. */

export { ChatListFiltered, type ChatListFilteredProps } from './ChatListFiltered';
export type { ChatGroup, ChatGroupRow } from './chatGroup';
export { reorderPinnedChats } from './pinnedOrder';
export { useWorkspaceGroupedChats } from './useWorkspaceGroupedChats';
