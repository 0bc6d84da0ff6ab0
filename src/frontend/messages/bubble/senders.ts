import type * as Td from 'tdlib-types';
import { useAccentColorsStore } from '../../foundation/stores';
import { resolveSenderNameColor } from '../../telegram/preferences';

export function senderKey(sender: Td.MessageSender): string {
  return sender._ === 'messageSenderUser' ? `user:${sender.user_id}` : `chat:${sender.chat_id}`;
}

export function useSenderColor(user: Td.user | null, sender: Td.MessageSender): string {
  return useAccentColorsStore((state) => resolveSenderNameColor(state.nameColors, user, sender));
}
