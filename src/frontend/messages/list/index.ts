/** The scrolling list of a chat's messages. */
export { MessageList, type MessageListProps } from './MessageList';
export { ReaderPlace } from './readerPlace';
