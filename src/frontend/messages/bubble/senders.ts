import type * as Td from 'tdlib-types';
import { useAccentColorsStore } from '../../foundation/stores';
import { resolveSenderNameColor } from '../../telegram/preferences';

export function senderKey(sender: Td.MessageSender): string {
  return sender._ === 'messageSenderUser' ? `user:${sender.user_id}` : `chat:${sender.chat_id}`;
}

/** Empty without a user. */
export function fullName(user: Pick<Td.user, 'first_name' | 'last_name'> | null | undefined): string {
  return [user?.first_name?.trim(), user?.last_name?.trim()].filter(Boolean).join(' ');
}

export function useSenderColor(user: Td.user | null, sender: Td.MessageSender): string {
  return useAccentColorsStore((state) => resolveSenderNameColor(state.nameColors, user, sender));
}
