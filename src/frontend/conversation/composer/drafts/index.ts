/** What is being written in each chat and topic: one small state machine per draft key. */
export type { Draft } from './draft';
export { appendToDraft, draftOf, forwardDraft, writableDraft } from './draftBook';
export {
  type DraftFile,
  isAwaited,
  isBlank,
  type MessageEdit,
  type OutgoingMessage,
  type ReplyTarget,
  readyFiles,
  shownContent,
  shownEdit,
} from './draftMachine';
export { useConversationDraft, useShownDraft } from './useDraft';
