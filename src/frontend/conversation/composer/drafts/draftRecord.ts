// A draft as it lies on this device, and back.
import type { ComposerDraft } from '../../../foundation/stores';
import { plainFormattedText } from '../../../telegram/content';
import {
  type DraftState,
  EMPTY_DRAFT,
  isBlank,
  needsSaving,
  type OutgoingMessage,
  readyFiles,
  reduceDraft,
} from './draftMachine';

interface DraftDetails {
  /** The run of the program that wrote it. */
  runId: string;
  /** The unsent text, unless Telegram's copy says it all. */
  words?: Pick<DraftState, 'content' | 'reply' | 'changedAt' | 'telegram'>;
  edits?: DraftState['edits'];
  outgoing?: DraftState['outgoing'];
}

export type DraftRecord = Omit<ComposerDraft, 'updatedAt'>;

/** What would be lost with this page; null when that is nothing. */
export function recordOfDraft(state: DraftState, isOnTelegram: boolean, runId: string): DraftRecord | null {
  const { content, reply, changedAt, telegram } = state;
  const { outgoing } = state;
  // Telegram does not keep the topic of the message that a draft answers, and a message that comes back joins the text.
  const needsWords = needsSaving(state) || reply?.topicId !== undefined || outgoing.length > 0;
  const hasWords = isOnTelegram ? needsWords : !isBlank(content);
  const attachments = readyFiles(state.files);
  const edits = state.edits.filter((edit) => edit.content !== edit.original);
  if (!hasWords && attachments.length + edits.length + outgoing.length === 0) return null;

  const details: DraftDetails = {
    runId,
    ...(hasWords && { words: { content, reply, changedAt, telegram } }),
    ...(edits.length > 0 && { edits }),
    ...(outgoing.length > 0 && { outgoing }),
  };
  return { text: hasWords ? content.text : undefined, attachments, details };
}

export interface RestoredDraft {
  state: DraftState;
  /** Requests of this very run that were asked before the page was loaded anew; their outcome can still be had. */
  interrupted: readonly OutgoingMessage[];
}

/** A message without a known outcome is back in its draft. */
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
    edits: (details?.edits ?? []).map((edit) => ({ ...edit, isSaving: false })),
    outgoing,
  };
  const interrupted = outgoing.filter(({ request }) => request && details?.runId === runId);
  for (const { id } of outgoing.filter((message) => !interrupted.includes(message)).reverse())
    state = reduceDraft(state, { type: 'returned', id }, updatedAt);
  return { state, interrupted };
}
