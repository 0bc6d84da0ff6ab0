/** The chats screen: the folders, the list and the open conversation. */
export { MainChatView } from './MainChatView';
