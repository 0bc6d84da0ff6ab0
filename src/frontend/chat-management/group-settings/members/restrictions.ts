import type * as Td from 'tdlib-types';
import { DAY_SECONDS } from '../../../../shared/time-units';
import { logged } from '../../../foundation/observability';
import type { Segment } from '../../../foundation/ui';
import { invokeSearchChatMembers, invokeSetChatMemberStatus, isChannelChat } from '../../../telegram/data';
import { readKnownUsers, userIdOfSender } from '../../group-data';

/** The permissions that a restriction can remove, in display order. */
export const CHAT_PERMISSION_ITEMS = {
  can_send_basic_messages: 'Send Messages',
  can_send_photos: 'Send Photos',
  can_send_videos: 'Send Videos',
  can_send_video_notes: 'Send Video Messages',
  can_send_voice_notes: 'Send Voice Messages',
  can_send_audios: 'Send Music',
  can_send_documents: 'Send Files',
  can_send_polls: 'Send Polls',
  can_send_other_messages: 'Send Stickers & GIFs',
  can_add_link_previews: 'Embed Links',
  can_invite_users: 'Add Members',
  can_pin_messages: 'Pin Messages',
  can_change_info: 'Change Group Info',
  can_create_topics: 'Create Topics',
};

/** The type requires every permission, so that one added by Telegram cannot be removed unnoticed. */
const ALL_ALLOWED: Td.chatPermissions = {
  _: 'chatPermissions',
  can_send_basic_messages: true,
  can_send_photos: true,
  can_send_videos: true,
  can_send_video_notes: true,
  can_send_voice_notes: true,
  can_send_audios: true,
  can_send_documents: true,
  can_send_polls: true,
  can_send_other_messages: true,
  can_add_link_previews: true,
  can_invite_users: true,
  can_pin_messages: true,
  can_change_info: true,
  can_create_topics: true,
  can_edit_tag: true,
};

export const CUSTOM_DURATION = -1;
/** Keeps the restriction's current end. */
export const KEPT_DURATION = -2;

export const RESTRICTION_DURATIONS: readonly Segment<number>[] = [
  { label: 'Forever', value: 0 },
  { label: '1 day', value: DAY_SECONDS },
  { label: '1 week', value: 604_800 },
  { label: '1 month', value: 2_592_000 },
  { label: 'Custom...', value: CUSTOM_DURATION },
];

/** Telegram treats an end that is nearer or further away than these limits as "forever". */
const SHORTEST_RESTRICTION_SECONDS = 30;
const LONGEST_RESTRICTION_SECONDS = 366 * DAY_SECONDS;

/** When a restriction ends, in Unix seconds; 0 for never, null for a custom date that Telegram rejects. */
export function restrictionEnd(duration: number, customDate: string, nowMs: number): number | null {
  const now = Math.floor(nowMs / 1000);
  if (duration !== CUSTOM_DURATION) return duration && now + duration;
  const end = Math.floor(new Date(customDate).getTime() / 1000);
  return end - now > SHORTEST_RESTRICTION_SECONDS && end - now <= LONGEST_RESTRICTION_SECONDS ? end : null;
}

/** Telegram can restrict individual members only in supergroups. */
export const canRestrictMembersOf = (chat: Td.chat): boolean =>
  chat.type._ === 'chatTypeSupergroup' && !isChannelChat(chat);

export interface Restriction
  extends Pick<Td.chatMemberStatusRestricted, 'permissions' | 'restricted_until_date'> {
  isRestricted: boolean;
}

/** What a member may do now; null for an administrator, whose rights a restriction would remove. */
export function restrictionOf(status: Td.ChatMemberStatus): Restriction | null {
  if (status._ === 'chatMemberStatusAdministrator' || status._ === 'chatMemberStatusCreator') return null;
  if (status._ !== 'chatMemberStatusRestricted')
    return { isRestricted: false, permissions: ALL_ALLOWED, restricted_until_date: 0 };
  const { permissions, restricted_until_date } = status;
  return { isRestricted: true, permissions, restricted_until_date };
}

/** `untilDate` is in Telegram's server time; 0 means forever. */
export function restrictMember(
  chat: Td.chat,
  userId: number,
  permissions: Td.chatPermissions,
  untilDate: number,
): Promise<Td.ok> {
  return invokeSetChatMemberStatus(chat, userId, {
    _: 'chatMemberStatusRestricted',
    is_member: true,
    restricted_until_date: untilDate,
    permissions,
  });
}

/** The restricted or the banned users of a group. */
export async function readMembersUnder(chat: Td.chat, kind: 'Restricted' | 'Banned'): Promise<Td.user[]> {
  return logged(`[EditGroup] get${kind}Members error:`, async () => {
    const { members } = await invokeSearchChatMembers({
      chat_id: chat.id,
      filter: { _: `chatMembersFilter${kind}` },
    });
    return [...(await readKnownUsers(members.map((member) => userIdOfSender(member.member_id)))).values()];
  });
}
