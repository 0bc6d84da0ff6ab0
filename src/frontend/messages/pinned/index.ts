/** All pinned messages of a chat, as a panel. */
export { PinnedMessages, type PinnedMessagesProps } from './PinnedMessages';
export { usePinnedList } from './usePinnedList';
