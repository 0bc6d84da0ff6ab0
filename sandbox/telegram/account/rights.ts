import type { TelegramGroup } from '../../world/types';
import type { Td } from '../td';

/** Everything that members may do where nothing is restricted. */
export const allPermissions: Td.chatPermissions = {
  _: 'chatPermissions',
  can_send_basic_messages: true,
  can_send_audios: true,
  can_send_documents: true,
  can_send_photos: true,
  can_send_videos: true,
  can_send_video_notes: true,
  can_send_voice_notes: true,
  can_send_polls: true,
  can_send_other_messages: true,
  can_add_link_previews: true,
  can_edit_tag: true,
  can_change_info: true,
  can_invite_users: true,
  can_pin_messages: true,
  can_create_topics: true,
};

/** What members of most groups may do: everything but change the group itself. */
export const memberPermissions: Td.chatPermissions = {
  ...allPermissions,
  can_edit_tag: false,
  can_change_info: false,
  can_pin_messages: false,
  can_create_topics: false,
};

/** The permissions in a request; missing ones are denied. */
export function toPermissions(input: Td.chatPermissions$Input | undefined): Td.chatPermissions {
  const none = Object.fromEntries(Object.keys(allPermissions).map((name) => [name, false]));
  return { ...(none as unknown as Td.chatPermissions), ...input, _: 'chatPermissions' };
}

/** The initial permissions of a group; a channel's subscribers have none. */
export const firstPermissions = (kind: TelegramGroup['kind']): Td.chatPermissions =>
  kind === 'channel' ? toPermissions(undefined) : memberPermissions;

const allRights: Td.chatAdministratorRights = {
  _: 'chatAdministratorRights',
  can_manage_chat: true,
  can_change_info: true,
  can_post_messages: true,
  can_edit_messages: true,
  can_delete_messages: true,
  can_invite_users: true,
  can_restrict_members: true,
  can_pin_messages: true,
  can_manage_topics: true,
  can_promote_members: true,
  can_manage_video_chats: true,
  can_post_stories: true,
  can_edit_stories: true,
  can_delete_stories: true,
  can_manage_direct_messages: true,
  can_manage_tags: true,
  is_anonymous: false,
};

export const usualRights: Td.chatAdministratorRights = { ...allRights, can_promote_members: false };

const onlyRights = (...rights: Right[]): Td.chatAdministratorRights => ({
  ...allRights,
  ...Object.fromEntries(Object.keys(allRights).flatMap((name) => (name === '_' ? [] : [[name, false]]))),
  can_manage_chat: true,
  ...Object.fromEntries(rights.map((right) => [right, true])),
});

/** The rights of an administrator who only moderates. */
export const fewRights = onlyRights('can_invite_users', 'can_pin_messages', 'can_delete_messages');

/** What every administrator of a basic group may do; Telegram knows no finer rights there. */
export const basicGroupRights = onlyRights(
  'can_delete_messages',
  'can_invite_users',
  'can_restrict_members',
  'can_manage_video_chats',
);

export const creator: Td.chatMemberStatusCreator = {
  _: 'chatMemberStatusCreator',
  is_anonymous: false,
  is_member: true,
};
export const member: Td.chatMemberStatusMember = { _: 'chatMemberStatusMember', member_until_date: 0 };
export const left: Td.chatMemberStatusLeft = { _: 'chatMemberStatusLeft' };

/** Whether somebody with this status is currently in the chat. */
export function isInside(status: Td.ChatMemberStatus): boolean {
  if (status._ === 'chatMemberStatusCreator' || status._ === 'chatMemberStatusRestricted')
    return status.is_member;
  return status._ === 'chatMemberStatusAdministrator' || status._ === 'chatMemberStatusMember';
}

export type Right = Exclude<keyof Td.chatAdministratorRights, '_'>;
export type Permission = Exclude<keyof Td.chatPermissions, '_'>;

/** Whether the status includes an administrator's right. */
export function hasRight(status: Td.ChatMemberStatus, right: Right): boolean {
  if (status._ === 'chatMemberStatusCreator') return right !== 'is_anonymous';
  return status._ === 'chatMemberStatusAdministrator' && status.rights[right];
}
