/// <reference types="@prebuilt-tdlib/types" />
import type * as Td from 'tdlib-types';
import { sameJson } from '../../../shared/equality';
import { LruMap } from '../../../shared/lru-map';
import { fullName } from '../format';
import { registerHealthCounter } from '../observability/healthCounters';
import { registerReset } from '../stores';

// The people and chats that the page has seen lately, so that names and avatars show without waiting.
const senderUserCache = new LruMap<number, Td.user>(2000);
const senderChatCache = new LruMap<number, Td.chat>(500);

/** The requests made in this very turn, by id; those of users and chats are told apart by their cache. */
const justAsked = new Map<object, Map<number, Promise<unknown>>>();

/** Raised when the caches are cleared, so that an answer for the previous account never enters them. */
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

/** The user as Telegram knows them now, or null; never fails. */
export async function fetchSenderUser(userId: number): Promise<Td.user | null> {
  if (!Number.isSafeInteger(userId) || userId <= 0) return null;
  return fetchSender(senderUserCache, userId, () => window.zulvo.chats.lookup.getUser({ userId }));
}

/** The chat as Telegram knows it now, or null; never fails. Ids of groups and channels are negative. */
export async function fetchSenderChat(chatId: number): Promise<Td.chat | null> {
  if (!Number.isSafeInteger(chatId) || chatId === 0) return null;
  return fetchSender(senderChatCache, chatId, () => window.zulvo.chats.lookup.getChat({ chatId }));
}

/** The rows of one render share a request. A later caller asks anew, as it may have heard of a change since. */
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
    // An unchanged sender stays the same object, so that nothing is drawn again for it.
    const known = cache.get(id);
    if (known && sameJson(known, sender)) return known;
    cache.set(id, sender);
    return sender;
  } catch {
    return null; // the caller shows what it knows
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

/** The sender's name if it is known without asking. */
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
