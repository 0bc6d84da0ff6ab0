/** The creator of polls and quizzes. */
export { CreatePollDialog } from './CreatePollDialog';
export type { InputMessagePoll } from './pollDraft';
