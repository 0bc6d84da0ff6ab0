/**
 * The book of everything that the restless user writes. Each word is new. At every rest it must stand exactly once, in the
 * chat, topic, edited message or note where its first letter was typed, and what was typed anywhere else must not have got into
 * one of those.
 */
import type { Page } from 'playwright-core';
import type { SandboxApp } from '../launch';
import { openWorkspace } from './company';

/** Where a word was meant to go. */
export interface Place {
  /** The accessible name of the field. */
  field: string;
  kind: 'message' | 'edit' | 'comment' | 'note' | 'other';
  /** The open chat, or the contact with the note; null if there is neither. */
  ownerId: string | null;
  /** The name of the open topic; null for all of them. */
  topic: string | null;
}

export interface Entry {
  word: string;
  place: Place;
  /** The user has deleted it, or something that may contain it. */
  mayBeGone: boolean;
}

/** A text that holds words of the book. */
export interface Standing extends Omit<Place, 'field'> {
  /** Equal for two copies of one text. */
  id: string;
  text: string;
}

/** Everywhere that words may stand. */
const shelves: Record<string, (app: SandboxApp) => Standing[] | Promise<Standing[]>> = {
  telegram: ({ telegram }) =>
    telegram
      .written()
      .filter(({ message }) => !message?.forward_info)
      .map(({ chatId, topic, isComment, message, text }) => ({
        id: message ? `message ${message.id} in ${chatId}` : `draft in ${chatId} ${topic ?? ''}`,
        kind: isComment ? 'comment' : message?.edit_date ? 'edit' : 'message',
        ownerId: String(chatId),
        topic,
        text,
      })),
  'drafts on this device': async ({ page, telegram }) =>
    Object.entries(await readStored<StoredDraft>(page, 'zulvo.composer.drafts')).flatMap(
      ([key, { text = '', details }]) => {
        const [chatId = '', thread = ''] = key.split(':');
        const topic = telegram.topicName(Number(chatId), Number(thread));
        const place = {
          ownerId: chatId,
          topic,
          kind: thread.startsWith('post') ? 'comment' : 'message',
        } as const;
        const unsent = [text, ...(details?.outgoing ?? []).map(({ content }) => content.text)].join('\n');
        return [
          { ...place, id: `draft in ${chatId} ${topic ?? ''}`, text: unsent },
          ...(details?.edits ?? []).map(({ messageId, content }) => ({
            ...place,
            id: `message ${messageId} in ${chatId}`,
            kind: 'edit' as const,
            text: content.text,
          })),
        ];
      },
    ),
  notes: (app) =>
    directoryOf(app).log.flatMap(({ after }) =>
      after.notes
        .filter(({ authorTelegramUserId }) => authorTelegramUserId === app.world.world.userId)
        .map(({ id, body }) => ({
          id,
          kind: 'note',
          ownerId: noteOwner(app, after.id),
          topic: null,
          text: body,
        })),
    ),
  'notes on this device': async (app) =>
    Object.entries(await readStored<StoredNotes>(app.page, 'zulvo.contact.notes')).flatMap(
      ([contactId, { composed, edited }]) => {
        const place = { kind: 'note', ownerId: noteOwner(app, contactId), topic: null } as const;
        return [
          { ...place, id: `new note about ${contactId}`, text: composed.body },
          ...(edited ? [{ ...place, id: edited.noteId, text: edited.body }] : []),
        ];
      },
    ),
};

const directoryOf = (app: SandboxApp) => app.backend.contacts.of(openWorkspace(app));
/** Each workspace numbers its contacts by itself. */
const noteOwner = (app: SandboxApp, contactId: string) => `${openWorkspace(app)} ${contactId}`;

interface StoredNotes {
  composed: { body: string };
  edited: { noteId: string; body: string } | null;
}

interface StoredDraft {
  text?: string;
  details?: {
    outgoing?: { content: { text: string } }[];
    edits?: { messageId: number; content: { text: string } }[];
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

export class Book {
  /** How many words were written in each kind of place. */
  readonly counts: Partial<Record<Place['kind'], number>> = {};
  private entries: Entry[] = [];
  private lastNumber = 0;
  /** The owners of what was written since the last rest. */
  private readonly busyOwners = new Set<string | null>();
  /** Each message as it was when it was sent: it may be edited or deleted since. */
  private readonly sent: Standing[] = [];
  private requestsSeen = 0;

  constructor(app: SandboxApp) {
    const { telegram } = app;
    telegram.onSent(({ id, chat_id }) => {
      const written = telegram
        .written()
        .find(({ message }) => message?.id === id && message.chat_id === chat_id);
      if (!written || written.message?.forward_info) return;
      const { topic, isComment, text } = written;
      const kind = isComment ? 'comment' : 'message';
      this.sent.push({ id: `message ${id} in ${chat_id}`, kind, ownerId: String(chat_id), topic, text });
    });
  }

  /** A word that was never used before. */
  newWord(): string {
    this.lastNumber += 1;
    return `vu${String(this.lastNumber).padStart(4, '0')}`;
  }

  /** The page shows only the name of a contact. */
  add(
    app: SandboxApp,
    word: string,
    { contactName, ...place }: Place & { contactName: string | null },
  ): void {
    const contacts = [...directoryOf(app).contacts.values()];
    const contact = contactName !== null && contacts.find(({ name }) => name === contactName);
    if (contact) place.ownerId = noteOwner(app, contact.id);
    this.entries.push({ word, place, mayBeGone: false });
    this.busyOwners.add(place.ownerId);
    this.counts[place.kind] = (this.counts[place.kind] ?? 0) + 1;
  }

  /** The user deletes or replaces words in that chat, or some note. */
  allowLoss(ownerId: string | null): void {
    for (const entry of this.entries) {
      if (entry.place.ownerId === ownerId || entry.place.kind === 'note') entry.mayBeGone = true;
    }
  }

  /** A power cut may undo the latest steps, so only the chats and notes that were at rest are judged afterwards. */
  losePower({ telegram }: SandboxApp): void {
    for (const { _, chat_id } of telegram.requests().slice(this.requestsSeen)) {
      if (WRITING.has(_)) this.busyOwners.add(String(chat_id));
    }
    this.entries = this.entries.filter(({ place }) => !this.busyOwners.has(place.ownerId));
  }

  /** Describes every word that is lost, doubled or somewhere else. */
  async misplaced(app: SandboxApp): Promise<string[]> {
    const requests = app.telegram.requests();
    for (const { _, chat_id } of requests.slice(this.requestsSeen)) {
      if (DELETIONS.has(_)) this.allowLoss(String(chat_id));
    }
    this.requestsSeen = requests.length;
    this.busyOwners.clear();
    const visible = directoryOf(app).visibleTo(app.world.world.userId);
    const noteOwners = new Set(visible.map(({ id }) => noteOwner(app, id)));
    for (const entry of this.entries) {
      if (entry.place.kind === 'note' && !noteOwners.has(entry.place.ownerId!)) entry.mayBeGone = true;
    }
    const texts = [...this.sent];
    for (const read of Object.values(shelves)) texts.push(...(await read(app)));
    return this.entries.flatMap((entry) => {
      const fault = findFault(
        entry,
        texts.filter(({ text }) => text.includes(entry.word)),
      );
      return fault ? `“${entry.word}”, written in ${JSON.stringify(entry.place)}, ${fault}` : [];
    });
  }
}

export function findFault({ place, mayBeGone }: Entry, found: Standing[]): string | null {
  const stray = found.find(
    ({ kind, ownerId, topic }) =>
      place.kind !== 'comment' &&
      kind !== 'comment' &&
      (ownerId !== place.ownerId || (place.topic && topic !== place.topic)),
  );
  if (stray) return `stands in ${JSON.stringify(stray)}`;
  if (place.kind === 'other') return null;
  const copies = new Set(found.map(({ id }) => id));
  if (copies.size > 1) return `stands twice: ${[...copies].join(' and ')}`;
  if (copies.size === 0) return mayBeGone ? null : 'is lost';
  // An edited message also holds the words with which it was sent.
  const isEdit = found.every(({ kind }) => kind === 'edit');
  return isEdit === (place.kind === 'edit') ? null : `stands in ${JSON.stringify(found[0])}`;
}
