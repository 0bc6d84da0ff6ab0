/**
 * The book of everything that the restless user writes. Each word is new. At every rest it must stand exactly once, where its
 * first letter was typed: in that chat, topic or edited message, under that post, in the notes about that contact, and with the
 * link or format that it was given. A search must not have got into any of them.
 */
import type { Page } from 'playwright-core';
import type { SandboxApp } from '../launch';
import type { Td } from '../telegram/td';
import { openWorkspace } from './company';

/** A field for text, as the user sees it. */
export interface Field {
  /** Its accessible name. */
  name: string;
  /** What is written there: "message 3", "edit 7340032" or "post 9" for a comment; null if it is none of these. */
  textId: string | null;
  /** The chat in view. */
  chatId: string | null;
  /** The name of the open topic; null for all of them. */
  topic: string | null;
  /** The name of the contact that a note is about. */
  contact: string | null;
  /** What is entered in a dialog may be sent to any chat, as with a forwarded message. */
  isFree: boolean;
}

export interface Entry {
  word: string;
  field: string;
  /** Where the word must stand; null for nowhere, undefined for anywhere. */
  place: string | null | undefined;
  /** The chat of the place, or the place itself. */
  owner: string | null;
  /** The user has deleted it, or something that may contain it. */
  mayBeGone: boolean;
  /** What was wrong as soon as it was typed. */
  fault: string | null;
  /** The type of the entity that covers it, once the editor has shown that. */
  format?: Td.TextEntityType;
}

/** A text that holds words of the book. */
export interface Standing {
  /** Equal for two copies of one text. */
  id: string;
  /** All that the text belongs to. */
  places: string[];
  text: string;
  /** The formatted pieces of the text. */
  pieces?: Piece[];
}

interface Piece {
  text: string;
  format: Td.TextEntityType;
}

type Words = Pick<Td.formattedText, 'text' | 'entities'>;

const piecesOf = ({ text, entities }: Words): Piece[] =>
  entities.map(({ offset, length, type }) => ({ text: text.slice(offset, offset + length), format: type }));

type Kind = 'chat' | 'topic' | 'edit' | 'post' | 'notes' | 'other';

const placesIn = (chatId: number | string, topicId: number | string | null) =>
  topicId ? [`chat ${chatId}`, `topic ${topicId} in ${chatId}`] : [`chat ${chatId}`];

const onTelegram = ({ telegram }: SandboxApp): Standing[] =>
  telegram
    .written()
    .filter(({ message }) => !message?.forward_info)
    .map(({ chatId, topicId, post, message, text, entities }) => {
      const places = placesIn(chatId, topicId);
      const words = { text, pieces: piecesOf({ text, entities }) };
      if (!message) return { id: `draft in ${places.at(-1)}`, places, ...words };
      const id = `message ${message.id} in ${chatId}`;
      if (message.edit_date) return { id, places: [`edit ${message.id} in ${chatId}`], ...words };
      if (post) places.push(`post ${post.message_id} in ${post.chat_id}`);
      return { id, places, ...words };
    });

/** Everywhere that words may stand. */
const shelves: Record<string, (app: SandboxApp) => Standing[] | Promise<Standing[]>> = {
  telegram: onTelegram,
  'drafts on this device': async ({ page }) =>
    Object.entries(await readStored<StoredDraft>(page, 'zulvo.composer.drafts')).flatMap(
      ([key, { text = '', details }]) => {
        const [chatId = '', thread = ''] = key.split(':');
        const places = thread.startsWith('post-')
          ? [`post ${thread.slice('post-'.length)} in ${chatId}`]
          : placesIn(chatId, thread);
        const outgoing = (details?.outgoing ?? []).map(({ content }) => content);
        const unsent = [text, ...outgoing.map((content) => content.text)].join('\n');
        const contents = details?.words ? [details.words.content, ...outgoing] : outgoing;
        return [
          { id: `draft in ${places.at(-1)}`, places, text: unsent, pieces: contents.flatMap(piecesOf) },
          ...(details?.edits ?? []).map(({ messageId, content }) => ({
            id: `message ${messageId} in ${chatId}`,
            places: [`edit ${messageId} in ${chatId}`],
            text: content.text,
            pieces: piecesOf(content),
          })),
        ];
      },
    ),
  notes: (app) =>
    directoryOf(app).log.flatMap(({ after }) =>
      after.notes
        .filter(({ authorTelegramUserId }) => authorTelegramUserId === app.world.world.userId)
        .map(({ id, body }) => ({ id, places: [notesAbout(app, after.id)], text: body })),
    ),
  'notes on this device': async (app) =>
    Object.entries(await readStored<StoredNotes>(app.page, 'zulvo.contact.notes')).flatMap(
      ([key, { composed, edited }]) => {
        const [workspaceId, contactId] = key.split('/');
        const places = [`notes ${contactId} in ${workspaceId}`];
        return [
          { id: `new note about ${key}`, places, text: composed.body },
          ...(edited ? [{ id: edited.noteId, places, text: edited.body }] : []),
        ];
      },
    ),
};

const directoryOf = (app: SandboxApp) => app.backend.contacts.of(openWorkspace(app));
/** Each workspace numbers its contacts by itself. */
const notesAbout = (app: SandboxApp, contactId: string) => `notes ${contactId} in ${openWorkspace(app)}`;

function placeOf(app: SandboxApp, { textId, chatId, topic, contact, isFree }: Field): Entry['place'] {
  if (textId?.startsWith('message')) {
    const topicId = topic && app.telegram.findTopic(Number(chatId), topic);
    return placesIn(chatId!, topicId || null).at(-1)!;
  }
  if (textId) return `${textId} in ${chatId}`;
  const known = contact && [...directoryOf(app).contacts.values()].find(({ name }) => name === contact);
  if (known) return notesAbout(app, known.id);
  return isFree ? undefined : null;
}

interface StoredNotes {
  composed: { body: string };
  edited: { noteId: string; body: string } | null;
}

interface StoredDraft {
  text?: string;
  details?: {
    words?: { content: Words };
    outgoing?: { content: Words }[];
    edits?: { messageId: number; content: Words }[];
  };
}

/** What the page keeps in its storage under that name, by chat or contact. */
const readStored = <Draft>(page: Page, name: string) =>
  page.evaluate(
    (key) => (JSON.parse(localStorage.getItem(key) ?? '{}').state?.drafts ?? {}) as Record<string, never>,
    name,
  ) as Promise<Record<string, Draft>>;

/** Requests after which words of that chat may be gone. */
const DELETIONS = new Set([
  'deleteMessages',
  'deleteChatHistory',
  'deleteChat',
  'leaveChat',
  'deleteForumTopic',
]);

const WRITING = new Set(['sendMessage', 'sendMessageAlbum', 'editMessageText', 'setChatDraftMessage']);

const WORD_COUNT = 10_000;
/** Has no divisor in common with their number, so that no word comes twice. */
const WORD_STEP = 3_779;

export class Book {
  /** How many words were written in each kind of place. */
  readonly counts: Partial<Record<Kind, number>> = {};
  private entries: Entry[] = [];
  private lastNumber = 0;
  /** The owners of what was written since the last rest. */
  private readonly busyOwners = new Set<string | null>();
  /** Each message as it was when it was sent: it may be edited or deleted since. */
  private readonly sent: Standing[] = [];
  private requestsSeen = 0;

  constructor(app: SandboxApp) {
    app.telegram.onSent(({ id, chat_id }) => {
      this.sent.push(...onTelegram(app).filter((it) => it.id === `message ${id} in ${chat_id}`));
    });
  }

  /** A word that was never used before, and unlike the last ones: the program takes texts that are much alike for one. */
  newWord(): string {
    this.lastNumber += 1;
    return `vu${String((this.lastNumber * WORD_STEP) % WORD_COUNT).padStart(4, '0')}`;
  }

  add(app: SandboxApp, word: string, field: Field): Entry {
    const place = placeOf(app, field);
    const owner = field.textId ? field.chatId : (place ?? null);
    const entry = { word, field: field.name, place, owner, mayBeGone: false, fault: null };
    this.entries.push(entry);
    this.busyOwners.add(owner);
    const kind = (place?.split(' ')[0] ?? 'other') as Kind;
    this.counts[kind] = (this.counts[kind] ?? 0) + 1;
    return entry;
  }

  /** The user deletes or replaces words in that chat, or some note. */
  allowLoss(chatId: string | null): void {
    for (const entry of this.entries) {
      if (entry.owner === chatId || entry.place?.startsWith('notes')) entry.mayBeGone = true;
    }
  }

  /** A power cut may undo the latest steps, so only the chats and notes that were at rest are judged afterwards. */
  losePower({ telegram }: SandboxApp): void {
    for (const { _, chat_id } of telegram.requests().slice(this.requestsSeen)) {
      if (WRITING.has(_)) this.busyOwners.add(String(chat_id));
    }
    this.entries = this.entries.filter(({ owner }) => !this.busyOwners.has(owner));
  }

  /** Describes every word that is lost, torn, doubled or somewhere else. */
  async misplaced(app: SandboxApp): Promise<string[]> {
    const requests = app.telegram.requests();
    for (const { _, chat_id } of requests.slice(this.requestsSeen)) {
      if (!DELETIONS.has(_)) continue;
      this.allowLoss(String(chat_id));
      // The unfinished edit of a deleted message waits beside what is written in its chat.
      for (const entry of this.entries) {
        if (entry.owner === String(chat_id) && entry.place?.startsWith('edit')) entry.place = undefined;
      }
    }
    this.requestsSeen = requests.length;
    this.busyOwners.clear();
    const visible = directoryOf(app).visibleTo(app.world.world.userId);
    const readable = new Set(visible.map(({ id }) => notesAbout(app, id)));
    for (const entry of this.entries) {
      if (entry.place?.startsWith('notes') && !readable.has(entry.place)) entry.mayBeGone = true;
    }
    const texts = [...this.sent];
    for (const read of Object.values(shelves)) texts.push(...(await read(app)));
    return this.entries.flatMap((entry) => {
      const fault = findFault(
        entry,
        texts.filter(({ text }) => text.includes(entry.word)),
      );
      return fault ? `“${entry.word}”, written in “${entry.field}” (${entry.place}), ${fault}` : [];
    });
  }
}

/** Of two versions of one text, the older comes first in `found`. */
export function findFault(
  { word, place, mayBeGone, fault, format }: Entry,
  found: Standing[],
): string | null {
  if (fault && !mayBeGone) return fault;
  if (place === undefined) return null;
  const copies = found.filter(({ id }, index) => found.findIndex((it) => it.id === id) === index);
  const stray = copies.find(({ places }) => place === null || !places.includes(place));
  if (stray) return `stands in ${stray.id} (${stray.places.join(', ')})`;
  const plain = copies.find(
    ({ pieces = [] }) => format && !pieces.some((piece) => isLike(piece, word, format)),
  );
  if (plain) return `has lost its ${format!._} in ${plain.id}`;
  if (copies.length > 1) return `stands twice: ${copies.map(({ id }) => id).join(' and ')}`;
  const doubled = copies.find(({ text }) => text.indexOf(word) !== text.lastIndexOf(word));
  if (doubled) return `stands twice in ${doubled.id}`;
  return copies.length === 0 && place !== null && !mayBeGone ? 'is lost' : null;
}

function isLike(piece: Piece, word: string, format: Td.TextEntityType): boolean {
  return piece.text.includes(word) && JSON.stringify(piece.format) === JSON.stringify(format);
}
