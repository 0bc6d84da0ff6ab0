import type * as Td from 'tdlib-types';
import type { MemberListItem } from '../../../shared/workspace-records';
import { localDbClient } from '../../foundation/clients';
import { useOrganizationsStore } from '../../foundation/stores';

const MAX_FOUND = 40; // people

/** The Telegram users of those members whom Telegram has described, without those who have declined to join. */
export const usersOf = (members: readonly MemberListItem[]): Td.user[] =>
  members.flatMap(({ invitationStatus, cachedUser }) =>
    cachedUser && invitationStatus !== 'ignored' ? (cachedUser as Td.user) : [],
  );

/** Finds members of the workspaces by a part of their names. */
export async function searchColleagues(orgIds: readonly string[], text: string): Promise<Td.user[]> {
  const pages = await Promise.all(
    orgIds.map((orgId) =>
      localDbClient.memberships.searchEntityCursor(orgId, 'organization', orgId, text, null, MAX_FOUND),
    ),
  );
  return usersOf(pages.flatMap(({ items }) => items));
}

/** Returns the ids of the user's workspaces that have the chat. */
export async function findWorkspacesOf(chatId: string): Promise<string[]> {
  const { organizations } = useOrganizationsStore.getState();
  const chats = await Promise.all(organizations.map(({ id }) => localDbClient.groupChats.list(id)));
  const records = chats
    .flat()
    .filter(({ telegramChatId, status }) => telegramChatId === chatId && status === 'active');
  return [...new Set(records.map(({ organizationId }) => organizationId))];
}
