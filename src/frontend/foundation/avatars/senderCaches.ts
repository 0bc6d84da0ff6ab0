/// <reference types="@prebuilt-tdlib/types" />
import type * as Td from 'tdlib-types';
import { sameJson } from '../../../shared/equality';
import { LruMap } from '../../../shared/lru-map';
import { fullName } from '../format';
import { registerHealthCounter } from '../observability/healthCounters';
import { registerReset } from '../stores';

// Recently seen people and chats, so that names and avatars show without waiting.
const senderUserCache = new LruMap<number, Td.user>(2000);
const senderChatCache = new LruMap<number, Td.chat>(500);

/** Requests made in the current turn of the event loop, by cache and id. */
const justAsked = new Map<object, Map<number, Promise<unknown>>>();

/** Increased when the caches are cleared, so that a late response for the previous account is not cached. */
let senderCacheEpoch = 0;

registerHealthCounter('sender_user_cache', () => senderUserCache.size);
registerHealthCounter('sender_chat_cache', () => senderChatCache.size);
registerReset('cache', clearSenderCaches);

export function clearSenderCaches(): void {
  senderUserCache.clear();
  senderCacheEpoch += 1;
  justAsked.clear();
  senderChatCache.clear();
}

export function getCachedSenderUser(userId: number): Td.user | undefined {
  return senderUserCache.get(userId);
}

export function getCachedSenderChat(chatId: number): Td.chat | undefined {
  return senderChatCache.get(chatId);
}

/** The user's current data from Telegram, or null; never fails. */
export async function fetchSenderUser(userId: number): Promise<Td.user | null> {
  if (!Number.isSafeInteger(userId) || userId <= 0) return null;
  return fetchSender(senderUserCache, userId, () => window.zulvo.chats.lookup.getUser({ userId }));
}

/** The chat's current data from Telegram, or null; never fails. Ids of groups and channels are negative. */
export async function fetchSenderChat(chatId: number): Promise<Td.chat | null> {
  if (!Number.isSafeInteger(chatId) || chatId === 0) return null;
  return fetchSender(senderChatCache, chatId, () => window.zulvo.chats.lookup.getChat({ chatId }));
}

/** Rows of one render share a request. Later callers send a new one, as the sender may have changed since. */
function fetchSender<Sender>(
  cache: LruMap<number, Sender>,
  id: number,
  request: () => Promise<unknown>,
): Promise<Sender | null> {
  if (justAsked.size === 0) queueMicrotask(() => justAsked.clear());
  const requests = justAsked.get(cache) ?? new Map<number, Promise<unknown>>();
  const answer = requests.get(id) ?? readSender(cache, id, request);
  justAsked.set(cache, requests.set(id, answer));
  return answer as Promise<Sender | null>;
}

async function readSender<Sender>(
  cache: LruMap<number, Sender>,
  id: number,
  request: () => Promise<unknown>,
): Promise<Sender | null> {
  const epoch = senderCacheEpoch;
  try {
    const sender = (await request()) as Sender | null;
    if (!sender || epoch !== senderCacheEpoch) return null;
    // An unchanged sender keeps its object, so that nothing re-renders for it.
    const known = cache.get(id);
    if (known && sameJson(known, sender)) return known;
    cache.set(id, sender);
    return sender;
  } catch {
    return null; // the caller keeps showing the cached sender
  }
}

// ------------------------------------------------------------------------------------------------------ names

const unknownSender = 'Unknown sender';

export function senderUserName(user: Pick<Td.user, 'first_name' | 'last_name'> | null | undefined): string {
  const name = fullName(user);
  return name || unknownSender;
}

function senderChatTitle(chat: Pick<Td.chat, 'title'> | null | undefined): string {
  return chat?.title?.trim() || 'Chat';
}

type Sender = Td.MessageSender | null | undefined;

/** The sender's name, if it is cached. */
export function cachedSenderName(sender: Sender): string | undefined {
  if (sender?._ === 'messageSenderUser') {
    const user = getCachedSenderUser(sender.user_id);
    return user && senderUserName(user);
  }
  if (sender?._ === 'messageSenderChat') {
    const chat = getCachedSenderChat(sender.chat_id);
    return chat && senderChatTitle(chat);
  }
  return undefined;
}

export async function resolveSenderName(sender: Sender): Promise<string> {
  if (sender?._ === 'messageSenderUser') return senderUserName(await fetchSenderUser(sender.user_id));
  if (sender?._ === 'messageSenderChat') return senderChatTitle(await fetchSenderChat(sender.chat_id));
  return unknownSender;
}
