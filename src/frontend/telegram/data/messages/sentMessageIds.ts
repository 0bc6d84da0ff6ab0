// Telegram gives a message a new id once it is sent. Its row keeps the first id, so that it is not remounted.
import { LruMap } from '../../../../shared/lru-map';
import { registerReset } from '../../../foundation/stores';
import { type MessageRef, messageKey } from './messageLists';

const MAX_SENT_IDS = 500;

const sentMessageIdMap = new LruMap<string, number>(MAX_SENT_IDS);

export function recordSentMessageId(chatId: number, finalId: number, oldId: number): void {
  if (finalId === oldId) return;
  const firstId = resolveMessageId({ chat_id: chatId, id: oldId });
  sentMessageIdMap.set(messageKey({ chat_id: chatId, id: finalId }), firstId);
}

/** The id under which the message was first listed; lists use it as the row's key. */
export function resolveMessageId(message: MessageRef): number {
  return sentMessageIdMap.get(messageKey(message)) ?? message.id;
}

registerReset('cache', () => sentMessageIdMap.clear());
