/** A row of a chat list: a chat with its menu and drag handling, or a person. */

export { ChatListActions } from './ChatListActions';
export { ChatListItemBase } from './ChatListItemBase';
export { readChatDrag } from './chatDrag';
export { showListFailure } from './chatMenuStore';
export { isPinnedInList, MAIN_LIST, sortChatsByListPosition } from './chatOrder';
export { type ChatKind, type ListDensity, ROW_HEIGHT_PX } from './chatTraits';
export { PersonResultRow } from './PersonResultRow';
export { usePointMenu } from './usePointMenu';
