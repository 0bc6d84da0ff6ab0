// Converts a draft to the record stored on this device, and back.
import type { ComposerDraft } from '../../../foundation/stores';
import { plainFormattedText } from '../../../telegram/content';
import {
  type DraftState,
  EMPTY_DRAFT,
  isBlank,
  isChanged,
  isOnTelegram,
  type OutgoingMessage,
  readyFiles,
  reduceDraft,
} from './draftMachine';

interface DraftDetails {
  /** The `runId` of the program run that wrote it. */
  runId: string;
  /** The unsent text, unless Telegram's copy is complete. */
  words?: Pick<DraftState, 'content' | 'reply' | 'changedAt' | 'savedAt' | 'telegram' | 'saves'>;
  edits?: DraftState['edits'];
  editedMessageId?: number | null;
  outgoing?: DraftState['outgoing'];
}

export type DraftRecord = Omit<ComposerDraft, 'updatedAt'>;

/** Everything that would be lost if the page closed; null if there is nothing. */
export function recordOfDraft(state: DraftState, isOfChat: boolean, runId: string): DraftRecord | null {
  const { content, reply, changedAt, savedAt, telegram, saves, outgoing, editedMessageId } = state;
  // Telegram does not store the topic of the replied message, and messages without an answer return to the text.
  const needsWords = !isOnTelegram(state) || reply?.topicId !== undefined || !outgoing.every(isWaiting);
  const hasWords = isOfChat ? needsWords : !isBlank(content);
  const attachments = readyFiles(state.files);
  const edits = state.edits.filter(isChanged);
  if (!hasWords && attachments.length + edits.length + outgoing.length === 0) return null;

  const details: DraftDetails = {
    runId,
    ...(hasWords && { words: { content, reply, changedAt, savedAt, telegram, saves } }),
    ...(edits.length > 0 && { edits, editedMessageId }),
    ...(outgoing.length > 0 && { outgoing }),
  };
  return { text: hasWords ? content.text : undefined, attachments, details };
}

interface RestoredDraft {
  state: DraftState;
  /** Sends from before a page reload in the same program run; their results can still be requested. */
  interrupted: readonly OutgoingMessage[];
}

const isWaiting = ({ isRefused }: OutgoingMessage) => isRefused;

/** Puts messages whose result is unknown back into the text. Those that the user has seen waiting go on waiting. */
export function restoreDraft(record: ComposerDraft | undefined, runId: string): RestoredDraft {
  if (!record) return { state: EMPTY_DRAFT, interrupted: [] };
  const { text, attachments, updatedAt } = record;
  const details = record.details as DraftDetails | undefined;
  const plainWords = text ? { content: plainFormattedText(text), changedAt: updatedAt } : {};
  const outgoing = (details?.outgoing ?? []).map((message) => ({
    ...message,
    files: readyFiles(message.files),
  }));
  let state: DraftState = {
    ...EMPTY_DRAFT,
    ...(details?.words ?? plainWords),
    files: attachments,
    edits: (details?.edits ?? []).map((edit) => ({ ...edit, savingOver: undefined })),
    // Until Telegram has told what has become of the message, nothing may be typed into it unawares.
    editedMessageId: (details?.runId === runId && details.editedMessageId) || null,
    outgoing,
  };
  const unanswered = outgoing.filter((message) => !isWaiting(message));
  const interrupted = unanswered.filter(({ request }) => request && details?.runId === runId);
  for (const { id } of unanswered.filter((message) => !interrupted.includes(message)).reverse())
    state = reduceDraft(state, { type: 'returned', id }, updatedAt);
  return { state, interrupted };
}
