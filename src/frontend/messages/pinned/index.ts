/** All pinned messages of a chat, as a panel. */
export { PinnedMessages } from './PinnedMessages';
export { usePinnedList } from './usePinnedList';
