import type * as Td from 'tdlib-types';
import { sameJson } from '../../../../shared/equality';
import { DAY_SECONDS } from '../../../../shared/time-units';
import { type Followed, useFollow } from '../../../foundation/kit';
import { logged } from '../../../foundation/observability';
import type { Segment } from '../../../foundation/ui';
import {
  groupIdsOf,
  invokeSearchChatMembers,
  isChannelChat,
  onProjectionChange,
} from '../../../telegram/data';
import { changeMember, readKnownUsers, userIdOfSender } from '../../group-data';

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
const MIN_RESTRICTION_SECONDS = 30;
const MAX_RESTRICTION_SECONDS = 366 * DAY_SECONDS;

/** When a restriction ends, in Unix seconds; 0 for never, null for a custom date that Telegram rejects. */
export function restrictionEnd(duration: number, customDate: string, nowMs: number): number | null {
  const now = Math.floor(nowMs / 1000);
  if (duration !== CUSTOM_DURATION) return duration && now + duration;
  const end = Math.floor(new Date(customDate).getTime() / 1000);
  return end - now > MIN_RESTRICTION_SECONDS && end - now <= MAX_RESTRICTION_SECONDS ? end : null;
}

/** Telegram can restrict individual members only in supergroups. */
export const canRestrictMembersOf = (chat: Td.chat): boolean =>
  chat.type._ === 'chatTypeSupergroup' && !isChannelChat(chat);

export interface Restriction
  extends Pick<Td.chatMemberStatusRestricted, 'permissions' | 'restricted_until_date'> {
  isRestricted: boolean;
}

/** What a member may do now, as far as the group allows it. */
export function restrictionOf(status: Td.ChatMemberStatus): Restriction {
  if (status._ !== 'chatMemberStatusRestricted')
    return { isRestricted: false, permissions: ALL_ALLOWED, restricted_until_date: 0 };
  const { permissions, restricted_until_date } = status;
  return { isRestricted: true, permissions, restricted_until_date };
}

/** What the user has changed about a restriction. */
export interface RestrictionEdits {
  permissions: Partial<Td.chatPermissions>;
  /** In Telegram's server time; 0 means forever. Undefined keeps the present end. */
  untilDate: number | undefined;
}

export function restrictMember(chat: Td.chat, user: Td.user, edits: RestrictionEdits): Promise<void> {
  return changeMember(chat, user, ['member'], ({ status }) => {
    const { isRestricted, ...held } = restrictionOf(status);
    const permissions = { ...held.permissions, ...edits.permissions };
    const restricted_until_date = edits.untilDate ?? held.restricted_until_date;
    const isSame = sameJson(permissions, held.permissions);
    if (isSame && (!isRestricted || restricted_until_date === held.restricted_until_date)) return null;
    return { _: 'chatMemberStatusRestricted', is_member: true, restricted_until_date, permissions };
  });
}

/** The restricted or the banned users of a group. */
export function useMembersUnder(chat: Td.chat, kind: 'Restricted' | 'Banned'): Followed<Td.user[]> {
  const { supergroupId } = groupIdsOf(chat);
  return useFollow(chat.id, {
    subscribe: ({ refresh }) =>
      onProjectionChange(
        { supergroupsChanged: supergroupId, supergroupFullInfoChanged: supergroupId },
        refresh,
      ),
    read: () =>
      logged(`[EditGroup] get${kind}Members error:`, async () => {
        const { members } = await invokeSearchChatMembers({
          chat_id: chat.id,
          filter: { _: `chatMembersFilter${kind}` },
        });
        const users = await readKnownUsers(members.map((member) => userIdOfSender(member.member_id)));
        return [...users.values()];
      }),
  });
}
