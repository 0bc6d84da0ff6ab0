/** Actions on messages: their menu, the selection, and the dialogs of both. */
export { MessageContextMenuManager } from './MessageContextMenuManager';
export { MessageMenuTrigger } from './MessageMenuTrigger';
