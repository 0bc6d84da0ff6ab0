import type * as Td from 'tdlib-types';
import type { MessagingSendRequest } from '../../../../shared/telegram-conversations';
import { type ComposerAttachment, plainFormattedText } from '../../../telegram/content';

/** The message that a draft replies to. */
export interface ReplyTarget {
  messageId: number;
  /** The forum topic of that message, if known. */
  topicId?: number;
}

/** A file that is still being copied. */
export interface AwaitedFile {
  awaitedId: string;
  fileName: string;
}

export type DraftFile = ComposerAttachment | AwaitedFile;

/** Telegram's copy of a draft, possibly from another device. A missing draft is an empty text. */
export interface TelegramDraft {
  content: Td.formattedText;
  reply: ReplyTarget | null;
  /** In milliseconds since the epoch; 0 for a missing draft. */
  date: number;
}

/** A sent message that is being edited. */
export interface MessageEdit {
  messageId: number;
  /** The text that Telegram has. */
  original: Td.formattedText;
  content: Td.formattedText;
  /** Set when the text is a caption. */
  caption: { isAbove: boolean } | null;
  /** Whether the edit has been sent to Telegram. */
  isSaving?: boolean;
}

/** A message that has left the composer but is not yet confirmed by Telegram. */
export interface OutgoingMessage {
  id: string;
  content: Td.formattedText;
  reply: ReplyTarget | null;
  files: readonly DraftFile[];
  /** Undefined until its files are ready. */
  request?: MessagingSendRequest;
}

/** Everything that is being written in one chat or topic. Each text is in exactly one of these fields. */
export interface DraftState {
  content: Td.formattedText;
  reply: ReplyTarget | null;
  files: readonly DraftFile[];
  /** When the text or its reply last changed, in milliseconds since the epoch: the version of the draft. */
  changedAt: number;
  /** The version that Telegram has confirmed. */
  savedAt: number;
  /** The draft that Telegram has. */
  telegram: TelegramDraft;
  /** The draft being saved to Telegram, and the one that Telegram had before. */
  saving: { draft: TelegramDraft; before: TelegramDraft } | null;
  /** The editor shows the last of these instead of the unsent text. */
  edits: readonly MessageEdit[];
  outgoing: readonly OutgoingMessage[];
}

export type DraftEvent =
  /** The user has changed the text in the editor. */
  | { type: 'typed'; content: Td.formattedText }
  /** Text was added from outside the editor. */
  | { type: 'appended'; content: Td.formattedText }
  | { type: 'replied'; reply: ReplyTarget | null }
  | { type: 'filesAdded'; files: readonly DraftFile[] }
  | { type: 'filesRemoved'; files: readonly DraftFile[] }
  /** A file is ready, or null if it could not be obtained. */
  | { type: 'fileArrived'; awaitedId: string; file: ComposerAttachment | null }
  /** The message leaves the composer with these files. */
  | { type: 'taken'; id: string; files: readonly DraftFile[] }
  /** Something other than the written message is being sent, as the reply that the draft was meant to be. */
  | { type: 'dispatched'; message: OutgoingMessage }
  /** A message is sent as several requests. */
  | { type: 'divided'; id: string; parts: readonly OutgoingMessage[] }
  | { type: 'confirmed'; id: string }
  /** Telegram refused the message: its text is put before what was written since. */
  | { type: 'returned'; id: string }
  /** Telegram's draft was loaded or has changed. */
  | { type: 'heard'; draft: TelegramDraft }
  /** The current version is being saved to Telegram. */
  | { type: 'saving' }
  | { type: 'saved' }
  | { type: 'notSaved' }
  /** Telegram is about to delete its draft, although the text is still needed. */
  | { type: 'outdated' }
  /** The text and the files were moved to another chat's draft. */
  | { type: 'movedAway' }
  | { type: 'editStarted'; edit: MessageEdit }
  | { type: 'editSaving'; messageId: number; isSaving: boolean }
  /** Telegram has accepted this text; anything typed since is still part of the edit. */
  | { type: 'editSaved'; messageId: number; content: Td.formattedText }
  | { type: 'editCancelled'; messageId: number };

const EMPTY_TEXT = plainFormattedText('');
export const NO_TELEGRAM_DRAFT: TelegramDraft = { content: EMPTY_TEXT, reply: null, date: 0 };

export const EMPTY_DRAFT: DraftState = {
  content: EMPTY_TEXT,
  reply: null,
  files: [],
  changedAt: 0,
  savedAt: 0,
  telegram: NO_TELEGRAM_DRAFT,
  saving: null,
  edits: [],
  outgoing: [],
};

export function isBlank({ text }: Td.formattedText): boolean {
  return text.trim() === '';
}

export function isAwaited(file: DraftFile): file is AwaitedFile {
  return 'awaitedId' in file;
}

/** The files that are ready to send. */
export function readyFiles(files: readonly DraftFile[]): ComposerAttachment[] {
  return files.filter((file): file is ComposerAttachment => !isAwaited(file));
}

export function needsSaving({ changedAt, savedAt }: DraftState): boolean {
  return changedAt > savedAt;
}

/** The edit that the editor shows. */
export function shownEdit({ edits }: DraftState): MessageEdit | null {
  return edits.at(-1) ?? null;
}

export function shownContent(state: DraftState): Td.formattedText {
  return (shownEdit(state) ?? state).content;
}

type Words = Pick<DraftState, 'content' | 'reply'>;

/** Formats are ignored, since Telegram adds some itself. Telegram does not store a reply without text. */
function isSameDraft(a: Words, b: Words): boolean {
  if (isBlank(a.content) || isBlank(b.content)) return isBlank(a.content) && isBlank(b.content);
  return a.content.text === b.content.text && a.reply?.messageId === b.reply?.messageId;
}

function joinTexts(first: Td.formattedText, second: Td.formattedText, between = ''): Td.formattedText {
  if (!first.text) return second;
  if (!second.text) return first;
  const start = first.text.length + between.length;
  return {
    _: 'formattedText',
    text: first.text + between + second.text,
    entities: [
      ...first.entities,
      ...second.entities.map((entity) => ({ ...entity, offset: entity.offset + start })),
    ],
  };
}

/** `now` is in milliseconds since the epoch. */
export function reduceDraft(state: DraftState, event: DraftEvent, now: number): DraftState {
  const write = (words: Partial<DraftState>): DraftState => ({
    ...state,
    ...words,
    changedAt: Math.max(now, state.changedAt + 1),
  });
  const changeEdit = (messageId: number, change: (edit: MessageEdit) => MessageEdit | null) => ({
    ...state,
    edits: state.edits.flatMap((edit) => (edit.messageId === messageId ? (change(edit) ?? []) : edit)),
  });

  switch (event.type) {
    case 'typed': {
      const edit = shownEdit(state);
      if (edit) return changeEdit(edit.messageId, (held) => ({ ...held, content: event.content }));
      return write({ content: event.content });
    }
    case 'appended':
      return write({ content: joinTexts(state.content, event.content) });
    case 'replied':
      if (event.reply?.messageId === state.reply?.messageId) return state;
      return write({ reply: event.reply });

    case 'filesAdded':
      return { ...state, files: [...state.files, ...event.files] };
    case 'filesRemoved':
      return { ...state, files: state.files.filter((file) => !event.files.includes(file)) };
    case 'fileArrived': {
      const settle = (files: readonly DraftFile[]) =>
        files.flatMap((file) =>
          isAwaited(file) && file.awaitedId === event.awaitedId ? (event.file ?? []) : file,
        );
      const outgoing = state.outgoing.map((message) => ({ ...message, files: settle(message.files) }));
      return { ...state, files: settle(state.files), outgoing };
    }

    case 'taken': {
      const { content, reply } = state;
      const message = { id: event.id, content, reply, files: event.files };
      return write({
        content: EMPTY_TEXT,
        reply: null,
        files: state.files.filter((file) => !event.files.includes(file)),
        outgoing: [...state.outgoing, message],
      });
    }
    case 'dispatched': {
      const outgoing = [...state.outgoing, event.message];
      return state.reply ? write({ reply: null, outgoing }) : { ...state, outgoing };
    }
    case 'divided':
      return {
        ...state,
        outgoing: state.outgoing.flatMap((message) => (message.id === event.id ? event.parts : message)),
      };
    case 'confirmed':
      return { ...state, outgoing: state.outgoing.filter(({ id }) => id !== event.id) };
    case 'returned': {
      const message = state.outgoing.find(({ id }) => id === event.id);
      if (!message) return state;
      return write({
        content: isBlank(message.content) ? state.content : joinTexts(message.content, state.content, '\n'),
        reply: state.reply ?? message.reply,
        files: [...message.files, ...state.files],
        outgoing: state.outgoing.filter((other) => other !== message),
      });
    }

    case 'heard': {
      const { draft } = event;
      if (isSameDraft(draft, state.telegram)) return state;
      const next = { ...state, telegram: draft };
      // The update caused by our own save contains nothing new.
      if (state.saving && isSameDraft(draft, state.saving.draft)) return next;
      if (isSameDraft(draft, state)) return { ...next, savedAt: state.changedAt };
      if (needsSaving(state) && !isBlank(state.content) && draft.date <= state.changedAt) return next;
      const version = Math.max(state.changedAt, draft.date);
      return { ...next, content: draft.content, reply: draft.reply, changedAt: version, savedAt: version };
    }
    case 'saving':
      return {
        ...state,
        saving: {
          draft: { content: state.content, reply: state.reply, date: state.changedAt },
          before: state.telegram,
        },
      };
    case 'saved': {
      if (!state.saving) return state;
      const { draft, before } = state.saving;
      const telegram = state.telegram === before ? draft : state.telegram;
      return { ...state, telegram, saving: null, savedAt: Math.max(state.savedAt, draft.date) };
    }
    case 'notSaved':
      return { ...state, saving: null };
    case 'outdated':
      return isBlank(state.content) ? state : write({});

    case 'movedAway':
      return { ...state, content: EMPTY_TEXT, reply: null, files: [], savedAt: state.changedAt };

    case 'editStarted': {
      const { messageId } = event.edit;
      const held = state.edits.find((edit) => edit.messageId === messageId) ?? event.edit;
      // An edit without changes ends when the next one begins.
      const others = state.edits.filter(
        (edit) => edit.messageId !== messageId && edit.content !== edit.original,
      );
      return { ...state, edits: [...others, held] };
    }
    case 'editSaving':
      return changeEdit(event.messageId, (edit) => ({ ...edit, isSaving: event.isSaving }));
    case 'editSaved':
      return changeEdit(event.messageId, (edit) =>
        edit.content === event.content ? null : { ...edit, original: event.content, isSaving: false },
      );
    case 'editCancelled':
      return changeEdit(event.messageId, () => null);
  }
}
