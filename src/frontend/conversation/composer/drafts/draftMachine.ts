import type * as Td from 'tdlib-types';
import type { MessagingSendRequest } from '../../../../shared/telegram-conversations';
import { asStored, isSameToTelegram } from '../../../../shared/telegram-text';
import { type ComposerAttachment, plainFormattedText } from '../../../telegram/content';
import { editableFormats } from '../editor';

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
  /** By Telegram's clock, in milliseconds since the epoch. A missing draft has the date of the one before it, or 0. */
  date: number;
}

/** A draft that was saved from here. */
export interface SavedDraft {
  content: Td.formattedText;
  reply: ReplyTarget | null;
  version: number;
  /** Telegram's date for it, or the latest possible one, once Telegram has told of it or of a later one. */
  date?: number;
}

/** A sent message that is being edited. */
export interface MessageEdit {
  messageId: number;
  /** The text that Telegram has. */
  original: Td.formattedText;
  content: Td.formattedText;
  /** Set when the text is a caption. */
  caption: { isAbove: boolean } | null;
  /** How the message shows its link; undefined for Telegram's defaults. */
  linkPreview?: Td.linkPreviewOptions;
  /** Set while Telegram saves the edit: the unsent text at that time. */
  savingOver?: Td.formattedText;
}

/** A message that has left the composer but is not yet confirmed by Telegram. */
export interface OutgoingMessage {
  id: string;
  content: Td.formattedText;
  reply: ReplyTarget | null;
  files: readonly DraftFile[];
  /** Undefined until its files are ready. */
  request?: MessagingSendRequest;
  /**
   * Telegram refused it while the user was writing something else, or a text from another device took its place. It
   * waits until they put it back.
   */
  isRefused?: true;
}

/** Everything that is being written in one chat or topic. Each text is in exactly one of these fields. */
export interface DraftState {
  content: Td.formattedText;
  reply: ReplyTarget | null;
  files: readonly DraftFile[];
  /** How many messages have left the composer: Undo must not bring back their text. */
  takenCount: number;
  /** Whether the text is as it came from Telegram, unchanged by the user. */
  isAdopted: boolean;
  /** When the text or its reply last changed, in milliseconds since the epoch: the version of the draft. */
  changedAt: number;
  /** The version that Telegram has confirmed. */
  savedAt: number;
  /** The draft that Telegram has. */
  telegram: TelegramDraft;
  /**
   * The last drafts that were saved from here. Telegram may tell of each late and repeatedly, even if the save seemed
   * to fail; that is no draft from another device.
   */
  saves: readonly SavedDraft[];
  /** Unfinished edits, and those that Telegram has not confirmed; the last begun is last. */
  edits: readonly MessageEdit[];
  /** The message whose edit the editor shows instead of the unsent text. Only the user's actions change it. */
  editedMessageId: number | null;
  outgoing: readonly OutgoingMessage[];
}

/** What the user is writing, without what has been sent. */
export type Written = Pick<DraftState, 'content' | 'reply' | 'files' | 'edits' | 'editedMessageId'>;

export type DraftEvent =
  /** The user has changed the text in the editor. */
  | { type: 'typed'; content: Td.formattedText }
  /** Text was added from outside the editor. */
  | { type: 'appended'; content: Td.formattedText }
  /** A reply is part of the unsent text, so the editor shows that. */
  | { type: 'replied'; reply: ReplyTarget | null }
  | { type: 'filesAdded'; files: readonly DraftFile[] }
  | { type: 'filesRemoved'; files: readonly DraftFile[] }
  /** A file is ready, or null if it could not be obtained. */
  | { type: 'fileArrived'; awaitedId: string; file: ComposerAttachment | null }
  /** More is known about a file that has arrived. */
  | { type: 'fileCompleted'; file: ComposerAttachment }
  /** The message leaves the composer with these files. */
  | { type: 'taken'; id: string; files: readonly DraftFile[] }
  /** Something other than the written message is being sent, as the reply that the draft was meant to be. */
  | { type: 'dispatched'; message: OutgoingMessage }
  /** A message is sent as several requests. */
  | { type: 'divided'; id: string; parts: readonly OutgoingMessage[] }
  | { type: 'confirmed'; id: string }
  /** Telegram refused the message. It returns to the composer only if that is empty. */
  | { type: 'refused'; id: string }
  /** The message is put back into the composer, before what was written since. */
  | { type: 'returned'; id: string }
  /** The user has sent this message from another device, or before a crash. */
  | { type: 'sentElsewhere'; text: string; repliedId?: number }
  /** Telegram's draft was loaded or has changed. `writtenAt` is its date by this computer's clock, in milliseconds. */
  | { type: 'heard'; draft: TelegramDraft; writtenAt: number }
  /** A version is being saved to Telegram, or has been. */
  | { type: 'saving' | 'saved'; draft: SavedDraft }
  /** Telegram is about to delete its draft, although the text is still needed. */
  | { type: 'outdated' }
  /** What was being written here has moved to the draft of another chat or topic. */
  | { type: 'movedAway' }
  | { type: 'movedHere'; written: Written }
  | { type: 'editStarted'; edit: MessageEdit }
  /** The edit has left the editor for Telegram. */
  | { type: 'editSent'; messageId: number }
  /** Telegram refused the edit. It returns to the editor only if the user has written nothing since. */
  | { type: 'editRefused'; messageId: number }
  /** Telegram has accepted this text; anything typed since is still part of the edit. */
  | { type: 'editSaved'; messageId: number; content: Td.formattedText }
  | { type: 'editCancelled'; messageId: number }
  /** The text of a message on Telegram may have changed; null if the message was deleted. */
  | { type: 'messageChanged'; messageId: number; content: Td.formattedText | null; isOnScreen: boolean };

/** Whoever has typed and not paused for this long is still writing. */
const WRITING_PAUSE_MS = 2000;

const SAVES_KEPT = 5;

const EMPTY_TEXT = plainFormattedText('');
export const NO_TELEGRAM_DRAFT: TelegramDraft = { content: EMPTY_TEXT, reply: null, date: 0 };

export const EMPTY_DRAFT: DraftState = {
  content: EMPTY_TEXT,
  reply: null,
  files: [],
  takenCount: 0,
  isAdopted: false,
  changedAt: 0,
  savedAt: 0,
  telegram: NO_TELEGRAM_DRAFT,
  saves: [],
  edits: [],
  editedMessageId: null,
  outgoing: [],
};

export function isBlank({ text }: Td.formattedText): boolean {
  return asStored(text) === '';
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
export function shownEdit({ edits, editedMessageId }: DraftState): MessageEdit | null {
  return edits.find(({ messageId }) => messageId === editedMessageId) ?? null;
}

/** The last edit that waits to be continued while the editor shows the unsent text. */
export function waitingEdit(state: DraftState): MessageEdit | null {
  return shownEdit(state) ? null : (state.edits.findLast((edit) => !edit.savingOver) ?? null);
}

/** Whether the edit differs from the message that Telegram has. */
export function isChanged({ content, original }: MessageEdit): boolean {
  return !isSameText(content, original);
}

function isSameText(a: Td.formattedText, b: Td.formattedText): boolean {
  if (!isSameToTelegram(a.text, b.text)) return false;
  return JSON.stringify(editableFormats(a)) === JSON.stringify(editableFormats(b));
}

/** The last message that waits to be put back. */
export function refusedMessage({ outgoing }: DraftState): OutgoingMessage | null {
  return outgoing.findLast(({ isRefused }) => isRefused) ?? null;
}

/** Identifies the text in the editor, whatever happens to it. */
export function shownTextId({ editedMessageId, takenCount }: DraftState): string {
  return editedMessageId ? `edit ${editedMessageId}` : `message ${takenCount}`;
}

export function shownContent(state: DraftState): Td.formattedText {
  return (shownEdit(state) ?? state).content;
}

type Words = Pick<DraftState, 'content' | 'reply'>;

/** Whether Telegram has everything that is written here. */
export function isOnTelegram(state: DraftState): boolean {
  return !needsSaving(state) && (isBlank(state.content) || isSameDraft(state, state.telegram));
}

/** Formats are ignored, since Telegram adds some itself. Telegram does not store a reply without text. */
function isSameDraft(a: Words, b: Words): boolean {
  if (isBlank(a.content) || isBlank(b.content)) return isBlank(a.content) && isBlank(b.content);
  return isSameToTelegram(a.content.text, b.content.text) && a.reply?.messageId === b.reply?.messageId;
}

/** What is being written, or null if that is nothing. */
export function writtenIn(state: DraftState): Written | null {
  const { content, reply, files, editedMessageId } = state;
  const edits = state.edits.filter((edit) => !edit.savingOver);
  if (isBlank(content) && !reply && files.length === 0 && edits.length === 0) return null;
  return { content, reply, files, edits, editedMessageId };
}

/** For a chat that does not have the messages of the reply and the edits, whose texts stay as text. */
export function withoutMessages({ content, files, edits }: Written): Written {
  const texts = [content, ...edits.filter(isChanged).map((edit) => edit.content)];
  return {
    content: texts.reduce((first, second) => joinTexts(first, second, '\n')),
    reply: null,
    files,
    edits: [],
    editedMessageId: null,
  };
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

/** Shows the unsent text. An edit without changes ends. */
function leaveEdit(state: DraftState): DraftState {
  const edits = state.edits.filter((edit) => edit.savingOver || isChanged(edit));
  return { ...state, edits, editedMessageId: null };
}

/** Whether nothing of a text would be lost if the later one took its place. */
function isContinued({ text }: Td.formattedText, later: string): boolean {
  return asStored(later).startsWith(asStored(text));
}

/** Compares a text with one from another device, which may be a revision of it: then they begin or end alike. */
function compareRevision({ text }: Td.formattedText, other: string) {
  const [a, b] = [asStored(text), asStored(other)];
  const shorter = Math.min(a.length, b.length);
  let start = 0;
  while (start < shorter && a[start] === b[start]) start++;
  let end = 0;
  while (end < shorter - start && a.at(-1 - end) === b.at(-1 - end)) end++;
  const common = start + end;
  const removed = a.slice(start, a.length - end);
  // The other device may not have had the end yet.
  const lacksEnd = end === 0 && /\s/.test(removed) && removed.length > b.length - common;
  return {
    isRevision: common > shorter / 2,
    /** Whether it can take the text's place: what it lacks was taken out on purpose. */
    isSuccessor: common > a.length / 2 && !lacksEnd,
  };
}

/** Whether the message waits because of another text: Telegram has never refused it. */
function hasGivenWay({ isRefused, request, files }: OutgoingMessage): boolean {
  return isRefused === true && !request && files.length === 0;
}

/** Lets a text that has to give way to another one wait, unless that contains it. */
function setAside(state: DraftState, id: string, { content, reply }: Words, successor = ''): DraftState {
  if (isContinued(content, successor)) return state;
  return { ...state, outgoing: [...state.outgoing, { id, content, reply, files: [], isRefused: true }] };
}

/** Lets what is written here wait when a text from another device takes its place, unless that is a revision of it. */
function giveWay(state: DraftState, later: string): DraftState {
  if (!needsSaving(state) && compareRevision(state.content, later).isSuccessor) return state;
  return setAside(state, `replaced ${state.changedAt}`, state, later);
}

/** Takes over the draft that Telegram has, if it is newer than what was written here and nobody is writing. */
function hearDraft(state: DraftState, draft: TelegramDraft, writtenAt: number): DraftState {
  const { content, reply } = draft;
  // Telegram may repeat an old draft in the open chat.
  if (!isBlank(content) && draft.date < state.telegram.date) return state;
  const isOwn = (save: SavedDraft) => isSameDraft(draft, save) && draft.date <= (save.date ?? draft.date);
  // Telegram does not date an empty draft: another device may have sent its text.
  const own = isBlank(content) ? -1 : state.saves.findIndex(isOwn);
  if (own >= 0) {
    // The earlier ones were stored before it.
    const saves = state.saves.map((save, index) =>
      index <= own ? { ...save, date: Math.min(save.date ?? draft.date, draft.date) } : save,
    );
    return { ...state, telegram: draft, saves };
  }
  if (isSameDraft(draft, state.telegram)) return state;
  const lastDate = state.telegram.date;
  const next = { ...state, telegram: { ...draft, date: Math.max(draft.date, lastDate) } };
  if (isSameDraft(draft, state)) return { ...next, savedAt: state.changedAt };
  const changedAt = Math.max(state.changedAt, writtenAt);
  const adopted = { content, reply, isAdopted: true, changedAt, savedAt: changedAt };
  // Whatever is sent from another device also removes the draft, so what was written here stays.
  if (isBlank(content)) return state.isAdopted ? { ...next, ...adopted } : next;
  // A phone saves its draft only when it is put away, which must not replace the sentence that is being written here.
  const isWriting = needsSaving(state) && !isBlank(state.content);
  if (writtenAt <= state.changedAt + (isWriting ? WRITING_PAUSE_MS : 0)) {
    const isNew = draft.date > lastDate;
    const kept = isNew ? setAside(next, `unused ${draft.date}`, draft, state.content.text) : next;
    return { ...kept, changedAt };
  }
  return { ...(state.isAdopted ? next : giveWay(next, content.text)), ...adopted };
}

/** `now` is in milliseconds since the epoch. */
export function reduceDraft(state: DraftState, event: DraftEvent, now: number): DraftState {
  const write = (words: Partial<DraftState>): DraftState => ({
    ...state,
    ...words,
    isAdopted: false,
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
      if (event.reply?.messageId !== state.reply?.messageId) state = write({ reply: event.reply });
      return event.reply ? leaveEdit(state) : state;

    case 'filesAdded':
      return { ...state, files: [...state.files, ...event.files] };
    case 'filesRemoved':
      return { ...state, files: state.files.filter((file) => !event.files.includes(file)) };
    case 'fileArrived':
    case 'fileCompleted': {
      const isMeant = (file: DraftFile) =>
        event.type === 'fileCompleted'
          ? !isAwaited(file) && file.path === event.file.path
          : isAwaited(file) && file.awaitedId === event.awaitedId;
      const settle = (files: readonly DraftFile[]) =>
        files.flatMap((file) => (isMeant(file) ? (event.file ?? []) : file));
      const outgoing = state.outgoing.map((message) => ({ ...message, files: settle(message.files) }));
      return { ...state, files: settle(state.files), outgoing };
    }

    case 'taken': {
      const { content, reply } = state;
      const message = { id: event.id, content, reply, files: event.files };
      return write({
        content: EMPTY_TEXT,
        reply: null,
        takenCount: state.takenCount + 1,
        files: state.files.filter((file) => !event.files.includes(file)),
        outgoing: [...state.outgoing, message],
      });
    }
    case 'dispatched': {
      const outgoing = [...state.outgoing, event.message];
      const isUsedUp = state.reply && isBlank(state.content) && state.files.length === 0;
      return isUsedUp ? write({ reply: null, outgoing }) : { ...state, outgoing };
    }
    case 'divided':
      return {
        ...state,
        outgoing: state.outgoing.flatMap((message) => (message.id === event.id ? event.parts : message)),
      };
    case 'confirmed':
      return { ...state, outgoing: state.outgoing.filter(({ id }) => id !== event.id) };
    case 'refused': {
      const message = state.outgoing.find(({ id }) => id === event.id);
      if (!message) return state;
      const others = state.outgoing.filter((other) => other !== message);
      const isIdle = isBlank(state.content) && state.files.length === 0 && !shownEdit(state);
      if (isIdle) return reduceDraft(state, { type: 'returned', id: event.id }, now);
      const isEmpty = isBlank(message.content) && message.files.length === 0;
      return { ...state, outgoing: isEmpty ? others : [...others, { ...message, isRefused: true }] };
    }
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

    case 'sentElsewhere': {
      const isSentText = ({ text }: Td.formattedText) => isSameToTelegram(text, event.text);
      const isSettled = (message: OutgoingMessage) =>
        (message.isRefused && message.files.length === 0 && isSentText(message.content)) ||
        (hasGivenWay(message) && compareRevision(message.content, event.text).isSuccessor);
      if (state.outgoing.some(isSettled))
        state = { ...state, outgoing: state.outgoing.filter((message) => !isSettled(message)) };
      const { content, reply } = state;
      if (isBlank(content)) {
        const isAnswered = reply !== null && reply.messageId === event.repliedId;
        return isAnswered ? write({ reply: null }) : state;
      }
      // Another device can only go on with a text that was saved. One that came from there is up to Telegram's draft.
      const isShared = !needsSaving(state) && !state.isAdopted;
      if (!isSentText(content) && !(isShared && compareRevision(content, event.text).isRevision))
        return state;
      const { outgoing } = giveWay(state, event.text);
      return write({ content: EMPTY_TEXT, reply: null, outgoing });
    }
    case 'heard':
      return hearDraft(state, event.draft, event.writtenAt);
    case 'saving':
      return { ...state, saves: [...state.saves, event.draft].slice(-SAVES_KEPT) };
    case 'saved': {
      const { content, reply, version } = event.draft;
      const isUntold = state.saves.includes(event.draft);
      const telegram = isUntold ? { content, reply, date: state.telegram.date } : state.telegram;
      return { ...state, telegram, savedAt: version };
    }
    case 'outdated':
      return isBlank(state.content) ? state : write({});

    case 'movedAway': {
      const edits = state.edits.filter((edit) => edit.savingOver);
      const empty = { content: EMPTY_TEXT, reply: null, files: [], edits, editedMessageId: null };
      return { ...state, ...empty, savedAt: state.changedAt };
    }
    case 'movedHere': {
      const { content, reply, files, edits, editedMessageId } = event.written;
      const words = { content: joinTexts(state.content, content), reply: state.reply ?? reply };
      return {
        ...(isBlank(content) && !reply ? state : write(words)),
        files: [...state.files, ...files],
        edits: [...state.edits, ...edits],
        editedMessageId: editedMessageId ?? state.editedMessageId,
      };
    }

    case 'editStarted': {
      const { messageId } = event.edit;
      const held = state.edits.find((edit) => edit.messageId === messageId) ?? event.edit;
      const others = leaveEdit(state).edits.filter((edit) => edit.messageId !== messageId);
      return { ...state, edits: [...others, held], editedMessageId: messageId };
    }
    case 'editSent':
      return {
        ...changeEdit(event.messageId, (edit) => ({ ...edit, savingOver: state.content })),
        editedMessageId: null,
      };
    case 'editRefused': {
      const edit = state.edits.find(({ messageId }) => messageId === event.messageId);
      const isIdle = state.editedMessageId === null && edit?.savingOver === state.content;
      return {
        ...changeEdit(event.messageId, (held) => ({ ...held, savingOver: undefined })),
        editedMessageId: isIdle ? event.messageId : state.editedMessageId,
      };
    }
    case 'editSaved': {
      const isShown = state.editedMessageId === event.messageId;
      return changeEdit(event.messageId, (edit) => {
        const next = { ...edit, original: event.content, savingOver: undefined };
        return isShown || isChanged(next) ? next : null;
      });
    }
    case 'editCancelled':
      return { ...changeEdit(event.messageId, () => null), editedMessageId: null };
    case 'messageChanged': {
      const { messageId, content, isOnScreen } = event;
      const edit = state.edits.find((other) => other.messageId === messageId);
      if (!edit || (content && isSameText(content, edit.original))) return state;
      const isUntouched = !isChanged(edit);
      const isShown = state.editedMessageId === messageId;
      const editedMessageId = isShown ? null : state.editedMessageId;
      const ended = { ...changeEdit(messageId, () => null), editedMessageId };
      if (!content) {
        const words = { content: edit.content, reply: null };
        return isUntouched ? ended : setAside(ended, `edit ${messageId}`, words);
      }
      // Telegram tells of an edit from here before it answers.
      if (edit.savingOver && isSameToTelegram(content.text, edit.content.text)) return state;
      const renewed = { ...edit, original: content };
      if (isUntouched && isShown && isOnScreen) return changeEdit(messageId, () => ({ ...renewed, content }));
      if (isUntouched || isContinued(edit.content, content.text)) return ended;
      // What is typed next after the chat was left is not meant for the old message.
      const isKeptShown = isShown && isOnScreen;
      return {
        ...changeEdit(messageId, () => renewed),
        editedMessageId: isKeptShown ? messageId : editedMessageId,
      };
    }
  }
}
