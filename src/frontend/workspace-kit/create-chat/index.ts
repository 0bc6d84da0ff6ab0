/** A new Telegram group or channel: first its name, then its members. */
export { CreateGroupChatDialog } from './CreateGroupChatDialog';
export { findCreatedChat } from './findCreatedChat';
