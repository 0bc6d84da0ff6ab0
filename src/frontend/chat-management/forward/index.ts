/** Choosing the chats and topics that messages are forwarded to. */
export { ForwardDialog } from './ForwardDialog';
