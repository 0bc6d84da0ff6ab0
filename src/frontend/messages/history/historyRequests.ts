import type * as Td from 'tdlib-types';
import { delay, systemClock } from '../../../shared/concurrency';
import type { ChatHistoryPage } from '../../../shared/telegram-conversations';
import type { Messages } from '../../telegram/data';
import {
  type FirstPageRequest,
  fetchHistoryPage,
  firstPageRequests,
  HISTORY_PAGE_SIZE,
  historyCacheKey,
  knownBasicGroupChats,
  lookupChatOrNull,
  lookupMigratedHistoryOrNull,
  type MessageRef,
  takeHistoryEntry,
} from '../../telegram/data';
import { type History, presentMessages } from './historyReducer';

/** A chat, or one topic of a forum. */
export interface HistorySubject {
  chatId: number;
  threadId: number | null;
}

type OnProgress = (page: ChatHistoryPage) => void;

/** The lowest possible id of a message on the server. */
const FIRST_MESSAGE_ID = 2 ** 20;

/** Telegram first returns what it has locally, often a single message, and loads the rest meanwhile. */
const ASK_AGAIN_AFTER_MS = [0, 100, 300, 1000];

const pageOf = ({ chatId, threadId }: HistorySubject) => ({
  chatId,
  messageThreadId: threadId,
  limit: HISTORY_PAGE_SIZE,
});

export function readOlderPage(subject: HistorySubject, history: History): Promise<ChatHistoryPage> {
  const { cursor, fetchingFromMigrated, migratedFromChatId } = history;
  return window.zulvo.chats.history.getPage({
    ...pageOf(subject),
    fromMessageId: cursor,
    sourceChatId: cursor !== 0 && fetchingFromMigrated ? migratedFromChatId : null,
  });
}

export function readNewestPage(subject: HistorySubject, onProgress: OnProgress): Promise<ChatHistoryPage> {
  return window.zulvo.chats.history.getPage(
    { ...pageOf(subject), fromMessageId: 0, sourceChatId: null },
    (page) => !page.stage && onProgress(page),
  );
}

/** The newest page. All callers for the same history share a request; `leave` ends a caller's part in it. */
export function joinFirstPage(subject: HistorySubject, onProgress: OnProgress) {
  const key = historyCacheKey(subject.chatId, subject.threadId);
  const shared: FirstPageRequest = firstPageRequests.get(key) ?? {
    listeners: new Set(),
    request: readNewestPage(subject, (page) => {
      shared.latest = page;
      for (const listener of shared.listeners) listener(page);
    }).finally(() => forget()),
  };
  const forget = () => void (firstPageRequests.get(key) === shared && firstPageRequests.delete(key));

  firstPageRequests.set(key, shared);
  shared.listeners.add(onProgress);
  if (shared.latest) onProgress(shared.latest);
  return {
    request: shared.request,
    leave() {
      shared.listeners.delete(onProgress);
      if (shared.listeners.size === 0) forget();
    },
  };
}

async function readFrom({ threadId }: HistorySubject, from: MessageRef, limit: number): Promise<Messages> {
  const offset = from.id === 0 ? 0 : -HISTORY_PAGE_SIZE;
  const page = await fetchHistoryPage(from.chat_id, from.id, offset, limit, threadId);
  return presentMessages(page.messages);
}

/** A page on each side of a message, in the message's own chat. */
export async function readAround(subject: HistorySubject, message: MessageRef): Promise<Messages> {
  const page = await readFrom(subject, message, 2 * HISTORY_PAGE_SIZE);
  return page.length === 1 ? readFrom(subject, message, 2 * HISTORY_PAGE_SIZE) : page;
}

/**
 * The next messages after `anchor`; empty only if it is the last one. The end of a basic group continues at
 * the start of its supergroup.
 */
export async function readNewer(subject: HistorySubject, anchor: MessageRef): Promise<Messages> {
  const { chat_id } = anchor;
  for (const pauseMs of ASK_AGAIN_AFTER_MS) {
    const newer = (await readFrom(subject, anchor, HISTORY_PAGE_SIZE)).filter(({ id }) => id > anchor.id);
    if (newer.length > 0) return newer;
    const [last] = await readFrom(subject, { chat_id, id: 0 }, 1);
    if (!last || last.id <= anchor.id) {
      return chat_id === subject.chatId
        ? []
        : readAround(subject, { chat_id: subject.chatId, id: FIRST_MESSAGE_ID });
    }
    if (pauseMs > 0) await delay(systemClock, pauseMs);
  }
  throw new Error('Telegram has not loaded the newer messages yet');
}

/**
 * The cached history of the basic group that a chat was upgraded from, used until the first page has loaded.
 */
export async function readPredecessorPage(
  { chatId, threadId }: HistorySubject,
  chat: Td.chat | null,
): Promise<ChatHistoryPage | null> {
  if (threadId !== null || knownBasicGroupChats.size === 0) return null;
  const migrated = await lookupMigratedHistoryOrNull(chat ?? (await lookupChatOrNull(chatId)));
  const cached = migrated && takeHistoryEntry(historyCacheKey(migrated.migratedFromChatId));
  if (!migrated || !cached) return null;
  return {
    messages: [...presentMessages(cached.messages.messages)],
    cursor: cached.cursor,
    migratedFromChatId: migrated.migratedFromChatId,
    fetchingFromMigrated: true,
    identityReady: true,
  };
}
