// Small look-ups of the page that need no table of their own, and fresh copies of chats and groups.

export { TelegramEntityReader } from './entity-reader';
