/*
 * Works out a key, a name and a colour for a message's sender, which is either a user or a chat.
 */
import type * as Td from 'tdlib-types';
import { fullName } from '../../foundation/format';
import { useAccentColorsStore } from '../../foundation/stores';
import { useResolvedSenderName } from '../../telegram/media';
import { resolveSenderNameColor } from '../../telegram/preferences';

/**
 * User and chat ids may coincide, so the kind is part of the key: "user:5" is not "chat:5".
 */
export function senderKey(sender: Td.MessageSender): string {
  return sender._ === 'messageSenderUser' ? `user:${sender.user_id}` : `chat:${sender.chat_id}`;
}

/** The name of the message's author, which may be a chat: chats can also write in other groups. */
export function useSenderName({ sender_id: sender }: Td.message, user: Td.user | null): string {
  // Called for users too, with null, because hooks must run on every render.
  const chatTitle = useResolvedSenderName(sender._ === 'messageSenderChat' ? sender : null);
  return (sender._ === 'messageSenderUser' ? fullName(user) : chatTitle) || '';
}

export function useSenderColor(
  user: Td.user | null | undefined,
  sender: Td.MessageSender | undefined,
): string {
  return useAccentColorsStore((state) => resolveSenderNameColor(state.nameColors, user, sender));
}
