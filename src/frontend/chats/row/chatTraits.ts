import type * as Td from 'tdlib-types';

export type ListDensity = 'comfortable' | 'compact';
export type ChatKind = 'private' | 'group' | 'channel';

/** As the style sheet draws them. */
export const ROW_HEIGHT_PX: Record<ListDensity, number> = { comfortable: 72, compact: 36 };

export function chatKindOf({ type }: Pick<Td.chat, 'type'>): ChatKind {
  if (type._ === 'chatTypeSupergroup') return type.is_channel ? 'channel' : 'group';
  return type._ === 'chatTypeBasicGroup' ? 'group' : 'private';
}

export const isMuted = (chat: Td.chat) => chat.notification_settings.mute_for > 0;
