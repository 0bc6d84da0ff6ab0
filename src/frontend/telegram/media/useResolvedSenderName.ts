import type * as Td from 'tdlib-types';
import { cachedSenderName, resolveSenderName } from '../../foundation/avatars';
import { useFollow } from '../../foundation/kit';

/** A sender's name: first the cached one, then the current one from Telegram. */
export function useResolvedSenderName(sender: Td.MessageSender | null | undefined): string | undefined {
  const key = sender ? JSON.stringify(sender) : undefined;
  return useFollow(key, { read: () => resolveSenderName(sender) }).value ?? cachedSenderName(sender);
}
