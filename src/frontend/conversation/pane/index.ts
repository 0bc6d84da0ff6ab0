/** The open chat as a whole: header, topics, search, pins, messages and composer. */
export { ChatConversationPane } from './ChatConversationPane';
