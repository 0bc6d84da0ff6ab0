import type * as Td from 'tdlib-types';
import { sameJson } from '../../../../shared/equality';
import { logged } from '../../../foundation/observability';
import { groupIdsOf, invokeSetChatMemberTag, isChannelChat } from '../../../telegram/data';
import { changeMember, type Standing, standingOf } from '../../group-data';

/** `can_manage_chat` is not offered as a right of its own: any other right implies it. */
export type Right = Exclude<keyof Td.chatAdministratorRights, '_' | 'can_manage_chat'>;
export type Rights = Partial<Record<Right, boolean>>;

type GroupKind = 'basicGroup' | 'supergroup' | 'channel';
type RightGroup = 'general' | 'stories' | 'further' | 'personal' | 'promotion';

const GROUPS: readonly GroupKind[] = ['basicGroup', 'supergroup'];
const EVERYWHERE: readonly GroupKind[] = [...GROUPS, 'channel'];

/**
 * Each right with its label and the kinds of chats that have it, in display order. The record is complete, so
 * that nobody is given a right that the dialog does not show.
 */
const RIGHTS: Record<Right, { group: RightGroup; label: string; kinds: readonly GroupKind[] }> = {
  can_change_info: { group: 'general', label: 'Change group info', kinds: EVERYWHERE },
  can_post_messages: { group: 'general', label: 'Post messages', kinds: ['channel'] },
  can_edit_messages: { group: 'general', label: 'Edit messages of others', kinds: ['channel'] },
  can_delete_messages: { group: 'general', label: 'Delete messages', kinds: EVERYWHERE },
  can_restrict_members: { group: 'general', label: 'Ban users', kinds: EVERYWHERE },
  can_invite_users: { group: 'general', label: 'Add members', kinds: EVERYWHERE },
  can_pin_messages: { group: 'general', label: 'Pin messages', kinds: GROUPS },
  can_manage_topics: { group: 'general', label: 'Manage topics', kinds: ['supergroup'] },
  can_post_stories: { group: 'stories', label: 'Post stories', kinds: ['supergroup', 'channel'] },
  can_edit_stories: { group: 'stories', label: 'Edit stories of others', kinds: ['supergroup', 'channel'] },
  can_delete_stories: {
    group: 'stories',
    label: 'Delete stories of others',
    kinds: ['supergroup', 'channel'],
  },
  can_manage_video_chats: { group: 'further', label: 'Manage video chats', kinds: EVERYWHERE },
  can_manage_direct_messages: { group: 'further', label: 'Manage direct messages', kinds: ['channel'] },
  can_manage_tags: { group: 'further', label: 'Edit member tags', kinds: GROUPS },
  is_anonymous: { group: 'personal', label: 'Remain anonymous', kinds: ['supergroup'] },
  can_promote_members: { group: 'promotion', label: 'Add new admins', kinds: EVERYWHERE },
};

/** Off by default for a newly promoted member. */
const RARE_RIGHTS: readonly Right[] = [
  'can_manage_direct_messages',
  'can_manage_tags',
  'is_anonymous',
  'can_promote_members',
];

const kindOf = (chat: Td.chat): GroupKind =>
  groupIdsOf(chat).basicGroupId ? 'basicGroup' : isChannelChat(chat) ? 'channel' : 'supergroup';

const rightsIn = (chat: Td.chat): Right[] =>
  (Object.keys(RIGHTS) as Right[]).filter((right) => RIGHTS[right].kinds.includes(kindOf(chat)));

/** The labels of the rights in a section that apply to this kind of chat. */
export const rightLabels = (chat: Td.chat, group: RightGroup) =>
  Object.fromEntries(
    rightsIn(chat)
      .filter((right) => RIGHTS[right].group === group)
      .map((right) => [right, RIGHTS[right].label]),
  ) as Record<Right, string>;

/** Telegram has no titles in channels. */
export const hasTitles = (chat: Td.chat): boolean => !isChannelChat(chat);

export interface AdminDraft {
  rights: Rights;
  title: string;
}

/** What the user has changed; the rest follows the member. */
export type AdminEdits = Partial<AdminDraft>;

/** In a basic group, Telegram gives every administrator these rights, and no others. */
const BASIC_GROUP_RIGHTS: readonly Right[] = [
  'can_delete_messages',
  'can_restrict_members',
  'can_invite_users',
  'can_manage_video_chats',
];

export const hasFixedRights = (chat: Td.chat): boolean => kindOf(chat) === 'basicGroup';

/**
 * Whether the viewer cannot change this right of the member. Administrators give and take only rights that they
 * have themselves. While the viewer's own status is unknown, Telegram decides.
 */
export function isRightLocked(
  chat: Td.chat,
  right: Right,
  { status }: Td.chatMember,
  ownStatus: Td.ChatMemberStatus | null,
): boolean {
  if (hasFixedRights(chat)) return true;
  if (status._ === 'chatMemberStatusCreator') return right !== 'is_anonymous';
  if (ownStatus?._ !== 'chatMemberStatusAdministrator') return false;
  const isForeign = status._ === 'chatMemberStatusAdministrator' && !status.can_be_edited;
  return isForeign || !ownStatus.rights[right];
}

/** The initial values for editing a member's rights. An administrator's title is the member's tag. */
export function adminDraftOf(
  chat: Td.chat,
  member: Td.chatMember,
  ownStatus: Td.ChatMemberStatus | null,
): AdminDraft {
  const { status, tag = '' } = member;
  const rightsWhere = (isOn: (right: Right) => boolean): Rights =>
    Object.fromEntries(rightsIn(chat).map((right) => [right, isOn(right)]));
  switch (status._) {
    case 'chatMemberStatusAdministrator':
      return { rights: rightsWhere((right) => status.rights[right] === true), title: tag };
    case 'chatMemberStatusCreator':
      return {
        rights: { ...rightsWhere(() => true), is_anonymous: status.is_anonymous },
        title: tag,
      };
    case 'chatMemberStatusMember':
      return {
        rights: rightsWhere((right) =>
          hasFixedRights(chat)
            ? BASIC_GROUP_RIGHTS.includes(right)
            : !RARE_RIGHTS.includes(right) && !isRightLocked(chat, right, member, ownStatus),
        ),
        title: tag,
      };
    default:
      return { rights: rightsWhere(() => false), title: tag };
  }
}

function statusFor({ status }: Td.chatMember, rights: Rights): Td.ChatMemberStatus$Input {
  if (status._ === 'chatMemberStatusCreator')
    return { _: status._, is_anonymous: rights.is_anonymous, is_member: true };
  return {
    _: 'chatMemberStatusAdministrator',
    can_be_edited: status._ === 'chatMemberStatusAdministrator' && status.can_be_edited,
    rights: { ...rights, _: 'chatAdministratorRights', can_manage_chat: true },
  };
}

/** Sends the changed rights and, once they were accepted, a changed title. */
export async function saveAdminEdits(
  chat: Td.chat,
  user: Td.user,
  read: Td.chatMember,
  edits: AdminEdits,
  ownStatus: Td.ChatMemberStatus | null,
): Promise<void> {
  await logged('[AdminRights] save error:', async () => {
    const standing = standingOf(read.status);
    // A refused title leaves the member promoted, so the next attempt finds an administrator.
    const expected: Standing[] = standing === 'member' ? [standing, 'administrator'] : [standing];
    await changeMember(chat, user, expected, (member) => {
      const held = adminDraftOf(chat, member, ownStatus).rights;
      const rights = { ...held, ...edits.rights };
      const isPromotion = standingOf(member.status) === 'member';
      return isPromotion || !sameJson(rights, held) ? statusFor(member, rights) : null;
    });
    const { title = read.tag ?? '' } = edits;
    if (title !== (read.tag ?? '')) await invokeSetChatMemberTag(chat.id, user.id, title);
  });
}
