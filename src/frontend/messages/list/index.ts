/** The scrolling list of a chat's messages. */
export { MessageList } from './MessageList';
export { messageRows, moveFocusByKey } from './rowKeys';
export { useFollowedEnd } from './useFollowedEnd';
export { useSpokenMessages } from './useSpokenMessages';
