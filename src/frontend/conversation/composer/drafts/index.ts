/** What is being written in each chat and topic: one small state machine for each draft key. */
export type { Draft } from './draft';
export { appendToDraft, isDraftWritable } from './draftBook';
export { type DraftText, isBlank } from './draftMachine';
export { useDraft } from './useDraft';
