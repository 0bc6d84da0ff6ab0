/*
 * Small questions about a chat that the rows and their menu share, so that both give the same
 * answer.
 */
import type * as Td from 'tdlib-types';

export type ListDensity = 'comfortable' | 'compact';
export type ChatKind = 'private' | 'group' | 'channel';

/** Must match the style sheet. */
export const ROW_HEIGHT_PX: Record<ListDensity, number> = { comfortable: 72, compact: 36 };

/**
 * A channel is a supergroup with a flag. Types that are neither supergroup nor basic group, such
 * as secret chats, count as private.
 */
export function chatKindOf({ type }: Pick<Td.chat, 'type'>): ChatKind {
  if (type._ === 'chatTypeSupergroup') return type.is_channel ? 'channel' : 'group';
  return type._ === 'chatTypeBasicGroup' ? 'group' : 'private';
}

export const isMuted = (chat: Td.chat) => chat.notification_settings.mute_for > 0;

export const isUnread = (chat: Td.chat) => chat.unread_count > 0 || chat.is_marked_as_unread;

/** The local mirror's summaries include this in the chat's type. */
export const isForum = ({ type }: Td.chat) => 'is_forum' in type && Boolean(type.is_forum);
