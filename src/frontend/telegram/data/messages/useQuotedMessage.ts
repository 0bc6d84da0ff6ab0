import type * as Td from 'tdlib-types';
import { useFollow } from '../../../foundation/kit';
import { fetchCachedMessage, getCachedMessage } from './messageCache';
import { type MessageRef, messageKey } from './messageLists';

/** The message that another one replies to; null until it is loaded, and if there is none. */
export function useQuotedMessage(target: MessageRef | null): {
  message: Td.message | null;
  isMissing: boolean;
} {
  const key = target && messageKey(target);
  const cached = getCachedMessage(key);
  const { value, loading } = useFollow(key, {
    read: async () => cached ?? (target && fetchCachedMessage(messageKey(target), target.chat_id, target.id)),
  });
  const message = value ?? cached;
  return { message, isMissing: !message && !loading };
}
