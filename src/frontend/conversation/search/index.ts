/** Finding messages in the open chat or topic: by text, by sender and by day. */
export { ChatSearchBar } from './ChatSearchBar';
