/** The scrolling list of a chat's messages. */
export { MessageList, type MessageListProps } from './MessageList';
