// Caches histories, so that a reopened chat shows its messages at once.
import type * as Td from 'tdlib-types';
import { Epoch } from '../../../../shared/concurrency';
import { LruMap } from '../../../../shared/lru-map';
import type { ChatHistoryPage, ChatHistoryProgress } from '../../../../shared/telegram-conversations';
import { registerReset } from '../../../foundation/stores';
import { type Messages, messagesObject } from './messageLists';

export interface HistoryCacheEntry {
  messages: Td.messages;
  /** The message from which older pages continue; 0 for the newest. */
  cursor: number;
  oldestMessageId: number | null;
  hasMore: boolean;
  /** The basic group whose history continues this supergroup's. */
  migratedFromChatId: number | null;
  /** Older pages are already being read from that basic group. */
  fetchingFromMigrated: boolean;
  /** Milliseconds since the epoch. */
  updatedAt: number;
}

/** The request for a history's newest page, shared by all views of that history. */
export interface FirstPageRequest {
  listeners: Set<(page: ChatHistoryProgress) => void>;
  request: Promise<ChatHistoryPage>;
  /** The last progress, for views that join later. */
  latest?: ChatHistoryProgress;
}

const MAX_HISTORIES = 24;
const MAX_MESSAGES_PER_HISTORY = 500;
const WHOLE_CHAT = 'all';

const histories = new LruMap<string, HistoryCacheEntry>(MAX_HISTORIES);

/** Increased when the cache is cleared: requests begun earlier belong to the previous account. */
export const historyEpoch = new Epoch();
/** The requests in flight, by `historyCacheKey`. */
export const firstPageRequests = new Map<string, FirstPageRequest>();
/** Chats seen as basic groups; only their cached history may be reused for an upgraded group. */
export const knownBasicGroupChats = new Set<number>();

export function historyCacheKey(chatId: number, threadId?: number | null): string {
  return `${chatId}:${threadId ?? WHOLE_CHAT}`;
}

export function takeHistoryEntry(key: string): HistoryCacheEntry | undefined {
  return histories.get(key);
}

/** Stores the newest messages of a history. A migrated one is also stored under its basic group's key. */
export function storeHistoryEntry(key: string, entry: HistoryCacheEntry): void {
  const trimmed = trim(entry);
  histories.set(key, trimmed);
  if (entry.migratedFromChatId && key.endsWith(`:${WHOLE_CHAT}`)) {
    histories.set(historyCacheKey(entry.migratedFromChatId), trimmed);
  }
}

/** `change` must return the same list if nothing changes. */
export function changeHistoryEntries(change: (messages: Messages) => Messages): void {
  // Sets all entries again, so that none counts as more recently used.
  for (const [key, entry] of [...histories]) {
    const before = entry.messages.messages.filter((message) => message !== null);
    const messages = change(before);
    histories.set(key, messages === before ? entry : { ...entry, messages: messagesObject([...messages]) });
  }
}

function trim(entry: HistoryCacheEntry): HistoryCacheEntry {
  if (entry.messages.messages.length <= MAX_MESSAGES_PER_HISTORY) return entry;
  const kept = entry.messages.messages.slice(0, MAX_MESSAGES_PER_HISTORY);
  const oldest = kept.findLast(Boolean);
  const oldestMessageId = oldest?.id ?? entry.oldestMessageId;
  return {
    ...entry,
    messages: messagesObject(kept),
    cursor: oldestMessageId ?? 0,
    oldestMessageId,
    hasMore: true,
    // The cut may remove the basic group's part, and the cursor must match the chat of the oldest message.
    fetchingFromMigrated: oldest ? oldest.chat_id === entry.migratedFromChatId : entry.fetchingFromMigrated,
  };
}

function clearMessageHistoryCache(): void {
  historyEpoch.raise();
  histories.clear();
  firstPageRequests.clear();
  knownBasicGroupChats.clear();
}

registerReset('cache', clearMessageHistoryCache);
