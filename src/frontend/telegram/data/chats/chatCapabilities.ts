// What the signed-in user may do in a group. Telegram may still refuse an offered action.
import type * as Td from 'tdlib-types';
import { parseRawJson } from '../calls/parseRawJson';
import { isChannelChat } from '../messages/messageRules';

export type CapabilityChat = Pick<Td.chat, 'id' | 'type'> & Partial<Pick<Td.chat, 'permissions'>>;

export interface ChatInfoMenuOption {
  id: 'auto_delete' | 'add_to_folder' | 'leave_group' | 'delete_group';
  label: string;
  enabled: boolean;
}

export interface ChatCapabilities {
  isOwner: boolean;
  /** May change the photo, name, description, reactions and history visibility. */
  canChangeInfo: boolean;
  /** May open the management view. */
  canManage: boolean;
  /** May promote members and edit the rights of administrators. */
  canPromote: boolean;
  /** May restrict and remove members, and edit the default permissions. */
  canRestrict: boolean;
  canManageTags: boolean;
  /** May add members and manage invite links. */
  canInviteUsers: boolean;
  /** The entries of the group's information menu, in order. */
  menuOptions: ChatInfoMenuOption[];
}

const NO_CAPABILITIES: ChatCapabilities = {
  isOwner: false,
  canChangeInfo: false,
  canManage: false,
  canPromote: false,
  canRestrict: false,
  canManageTags: false,
  canInviteUsers: false,
  menuOptions: [],
};

/** An administrator with any of these can do something in the management view. */
const MANAGEMENT_RIGHTS = [
  'can_change_info',
  'can_restrict_members',
  'can_invite_users',
  'can_promote_members',
  'can_manage_topics',
] as const;

function menuEndingWith(last: ChatInfoMenuOption, canSetAutoDelete: boolean): ChatInfoMenuOption[] {
  return [
    { id: 'auto_delete', label: 'Auto-delete', enabled: canSetAutoDelete },
    { id: 'add_to_folder', label: 'Add to folder', enabled: true },
    last,
  ];
}

function isBasicOrSupergroupChat({ type }: Pick<Td.chat, 'type'>): boolean {
  return type._ === 'chatTypeBasicGroup' || type._ === 'chatTypeSupergroup';
}

export function parseMemberStatusJson(text: string | null | undefined): Td.ChatMemberStatus | null {
  const status = parseRawJson<Td.ChatMemberStatus>(text);
  return typeof status?._ === 'string' && status._.startsWith('chatMemberStatus') ? status : null;
}

export function chatCapabilitiesFromStatus(
  chat: CapabilityChat,
  ownStatus: Td.ChatMemberStatus | null,
): ChatCapabilities {
  if (!isBasicOrSupergroupChat(chat)) return NO_CAPABILITIES;
  const isOwner = ownStatus?._ === 'chatMemberStatusCreator';
  const isAdministrator = ownStatus?._ === 'chatMemberStatusAdministrator';
  const hasRight = (right: Exclude<keyof Td.chatAdministratorRights, '_'>) =>
    isOwner || (isAdministrator && ownStatus.rights?.[right] === true);
  const canChangeInfo = hasRight('can_change_info') || chat.permissions?.can_change_info === true;
  const canLeave = isAdministrator || ownStatus?._ === 'chatMemberStatusMember';

  return {
    isOwner,
    canChangeInfo,
    canInviteUsers: hasRight('can_invite_users') || chat.permissions?.can_invite_users === true,
    canManage: MANAGEMENT_RIGHTS.some(hasRight),
    canPromote: hasRight('can_promote_members'),
    canRestrict: hasRight('can_restrict_members'),
    canManageTags: hasRight('can_manage_tags'),
    menuOptions: menuEndingWith(
      isOwner
        ? { id: 'delete_group', label: 'Delete group', enabled: true }
        : { id: 'leave_group', label: 'Leave group', enabled: canLeave },
      canChangeInfo,
    ),
  };
}

/** Used while the user's own status is not known. */
export function fallbackChatCapabilities(chat: CapabilityChat): ChatCapabilities {
  const label = isChannelChat(chat) ? 'Leave channel' : 'Leave group';
  return {
    ...NO_CAPABILITIES,
    canInviteUsers: chat.permissions?.can_invite_users === true,
    menuOptions: menuEndingWith({ id: 'leave_group', label, enabled: true }, true),
  };
}
