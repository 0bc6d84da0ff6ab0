/** What is being written in each chat and topic: one small state machine per draft key. */
export type { Draft } from './draft';
export { appendToDraft, draftOf, forwardDraft, writableDraft } from './draftBook';
export {
  type AwaitedFile,
  type DraftEvent,
  type DraftFile,
  isAwaited,
  isBlank,
  isChanged,
  type MessageEdit,
  type OutgoingMessage,
  type ReplyTarget,
  readyFiles,
  refusedMessage,
  shownContent,
  shownEdit,
  shownTextId,
  waitingEdit,
} from './draftMachine';
export { useConversationDraft, useShownDraft } from './useDraft';
