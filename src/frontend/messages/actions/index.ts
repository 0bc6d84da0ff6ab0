/** What the user does to messages on screen: their menu, the selection, and the dialogs of both. */
export { MessageContextMenuManager, type MessageContextMenuManagerProps } from './MessageContextMenuManager';
export { MessageMenuTrigger } from './MessageMenuTrigger';
