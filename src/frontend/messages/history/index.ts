/** The history of the open chat: its pages, its jumps and its live changes. */
export type { JumpAlign, JumpTarget } from './historySession';
export {
  applyUpdate,
  changeMessage,
  HISTORY_UPDATES,
  type HistoryUpdate,
  MESSAGE_CHANGES,
} from './messageUpdates';
export { type ChatMessagesState, useChatMessages } from './useChatMessages';
