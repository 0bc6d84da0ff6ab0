import type * as Td from 'tdlib-types';
import { sameJson } from '../../../../shared/equality';
import { invokeSetChatMemberStatus, invokeSetChatMemberTag } from '../../../telegram/data';

export type Rights = Partial<Omit<Td.chatAdministratorRights, '_'>>;

export interface AdminDraft {
  rights: Rights;
  title: string;
}

/** What a newly promoted member is offered. */
const USUAL_RIGHTS: Rights = {
  can_manage_chat: true,
  can_change_info: true,
  can_post_messages: true,
  can_edit_messages: true,
  can_delete_messages: true,
  can_invite_users: true,
  can_restrict_members: true,
  can_pin_messages: true,
  can_manage_topics: true,
  can_manage_video_chats: true,
  can_post_stories: true,
  can_edit_stories: true,
  can_delete_stories: true,
  can_promote_members: false,
  is_anonymous: false,
};

/** Where the editing of a member's rights starts. An administrator's title is the member's tag. */
export function adminDraftOf({ status, tag = '' }: Td.chatMember): AdminDraft {
  switch (status._) {
    case 'chatMemberStatusAdministrator':
      return { rights: status.rights, title: tag };
    case 'chatMemberStatusCreator':
      return {
        rights: {
          ...USUAL_RIGHTS,
          can_promote_members: true,
          can_manage_tags: true,
          is_anonymous: status.is_anonymous,
        },
        title: tag,
      };
    case 'chatMemberStatusMember':
      return { rights: USUAL_RIGHTS, title: tag };
    default:
      return { rights: {}, title: tag || 'admin' };
  }
}

function statusFor({ status }: Td.chatMember, rights: Rights): Td.ChatMemberStatus$Input {
  if (status._ === 'chatMemberStatusCreator')
    return { _: status._, is_anonymous: rights.is_anonymous, is_member: true };
  return {
    _: 'chatMemberStatusAdministrator',
    can_be_edited: status._ === 'chatMemberStatusAdministrator' && status.can_be_edited,
    rights: { ...rights, _: 'chatAdministratorRights' },
  };
}

/** A promotion is a change even with the rights that were offered. */
function changesStatus(member: Td.chatMember, rights: Rights): boolean {
  const { _: status } = member.status;
  const isPromoted = status === 'chatMemberStatusAdministrator' || status === 'chatMemberStatusCreator';
  return !isPromoted || !sameJson(rights, adminDraftOf(member).rights);
}

/** Sends changed rights, and a changed title only once they were accepted. */
export async function saveAdminDraft(
  chat: Td.chat,
  userId: number,
  member: Td.chatMember,
  { rights, title }: AdminDraft,
): Promise<void> {
  try {
    if (changesStatus(member, rights))
      await invokeSetChatMemberStatus(chat, userId, statusFor(member, rights));
    if (title !== (member.tag ?? '')) await invokeSetChatMemberTag(chat.id, userId, title);
  } catch (error) {
    console.error('[AdminRights] save error:', error);
    throw error;
  }
}
