import type * as Td from 'tdlib-types';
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

/** The lowest id that a message of the server can have. */
const FIRST_MESSAGE_ID = 2 ** 20;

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

/** The newest page, asked for once by all who open the same history. `leave` ends the caller's share in it. */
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
  const page = await fetchHistoryPage(from.chat_id, from.id, -HISTORY_PAGE_SIZE, limit, threadId);
  return presentMessages(page.messages);
}

/** A page on either side of a message, in the message's own chat. */
export const readAround = (subject: HistorySubject, message: MessageRef) =>
  readFrom(subject, message, 2 * HISTORY_PAGE_SIZE);

/** The messages after `anchor`. The end of a basic group leads on to the start of its supergroup. */
export async function readNewer(subject: HistorySubject, anchor: MessageRef): Promise<Messages> {
  const newer = (await readFrom(subject, anchor, HISTORY_PAGE_SIZE)).filter(({ id }) => id > anchor.id);
  if (newer.length > 0 || anchor.chat_id === subject.chatId) return newer;
  return readAround(subject, { chat_id: subject.chatId, id: FIRST_MESSAGE_ID });
}

/** The cached history of the basic group that a chat was upgraded from, as a stand-in for its first page. */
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
