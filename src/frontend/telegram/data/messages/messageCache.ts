// Caches single messages outside the loaded history, such as quoted ones. The key is `messageKey`.
import type * as Td from 'tdlib-types';
import { SingleFlight } from '../../../../shared/concurrency';
import { LruMap } from '../../../../shared/lru-map';
import { guardSession, registerReset } from '../../../foundation/stores';
import { invokeOrThrow } from '../calls/invoke';
import { messageKey } from './messageLists';

const MAX_MESSAGES = 300;

const messages = new LruMap<string, Td.message>(MAX_MESSAGES);
const requests = new SingleFlight<string, Td.message>();

export function getCachedMessage(key: string | null | undefined): Td.message | null {
  return (key && messages.get(key)) || null;
}

/** Stores an already loaded message for later reads. */
export function cacheMessage(message: Td.message): void {
  messages.set(messageKey(message), message);
}

/** Reads a message from Telegram and caches it; concurrent calls share one request. Throws a refusal. */
export function fetchCachedMessage(key: string, chatId: number, messageId: number): Promise<Td.message> {
  return requests.run(key, async () => {
    const isCurrent = guardSession();
    const message = await invokeOrThrow('getMessage', { chat_id: chatId, message_id: messageId });
    if (message && isCurrent()) messages.set(key, message);
    return message;
  });
}

function clearMessageCache(): void {
  messages.clear();
  requests.forget();
}

registerReset('cache', clearMessageCache);
