/** The scrolling list of a chat's messages. */
export { MessageList } from './MessageList';
export { ReaderPlace } from './readerPlace';
export { messageRows, moveFocusByKey } from './rowKeys';
export { useHeldView } from './useHeldView';
export { useSeenRows } from './useSeenRows';
export { useSpokenMessages } from './useSpokenMessages';
