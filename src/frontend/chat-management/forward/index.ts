/** Choosing the chats and topics that messages are forwarded to. */
export type { ForwardTarget } from './destinations';
export { ForwardDialog, type ForwardDialogProps } from './ForwardDialog';
