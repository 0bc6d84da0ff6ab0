import type * as Td from 'tdlib-types';
import { changeOver } from '../../../shared/concurrency';
import { fullName } from '../../foundation/format';
import { type ChatRef, invokeGetChatMember, invokeSetChatMemberStatus } from '../../telegram/data';

/** A restricted member is still a member. */
export type Standing = 'owner' | 'administrator' | 'member' | 'left' | 'banned';

export function standingOf(status: Td.ChatMemberStatus): Standing {
  switch (status._) {
    case 'chatMemberStatusCreator':
      return 'owner';
    case 'chatMemberStatusAdministrator':
      return 'administrator';
    case 'chatMemberStatusMember':
      return 'member';
    case 'chatMemberStatusRestricted':
      return status.is_member ? 'member' : 'left';
    case 'chatMemberStatusBanned':
      return 'banned';
    default:
      return 'left';
  }
}

const STANDING_TEXTS: Record<Standing, string> = {
  owner: 'is the owner',
  administrator: 'is an administrator',
  member: 'is an ordinary member',
  left: 'has left',
  banned: 'was banned',
};

/** A sentence such as "Ada Byron has left." */
export const describeStanding = (user: Td.user, standing: Standing): string =>
  `${fullName(user)} ${STANDING_TEXTS[standing]}.`;

/**
 * Changes somebody's status in a group. Telegram replaces it as a whole, adds whoever is not in the group, and lets the
 * banned in again. So `change` gets the member as they are now, and it fails when they are no longer in one of the
 * `expected` standings. Null leaves them as they are.
 */
export function changeMember(
  chat: ChatRef,
  user: Td.user,
  expected: readonly Standing[],
  change: (member: Td.chatMember) => Td.ChatMemberStatus$Input | null,
): Promise<void> {
  return changeOver(
    `member ${user.id} of ${chat.id}`,
    () => invokeGetChatMember(chat, user.id),
    async (member) => {
      const standing = standingOf(member.status);
      if (!expected.includes(standing)) throw new Error(describeStanding(user, standing));
      const status = change(member);
      if (status) await invokeSetChatMemberStatus(chat, user.id, status);
    },
  );
}

/** Removes a member, or lifts a ban. Does nothing if a colleague has already done so. */
const release = (chat: ChatRef, user: Td.user, expected: readonly Standing[]) =>
  changeMember(chat, user, [...expected, 'left'], ({ status }) =>
    standingOf(status) === 'left' ? null : { _: 'chatMemberStatusLeft' },
  );

export const removeMember = (chat: ChatRef, user: Td.user) =>
  release(chat, user, ['member', 'administrator']);
export const unbanUser = (chat: ChatRef, user: Td.user) => release(chat, user, ['banned']);
