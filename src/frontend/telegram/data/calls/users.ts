import type * as Td from 'tdlib-types';
import { sliceInto } from '../../../../shared/slices';
import type { UserSummary } from '../../../../shared/telegram-records';
import { chatProjectionClient, MAX_USERS_PER_READ } from '../../../foundation/clients';
import { lookupUser } from './lookups';
import { parseRawJson } from './parseRawJson';

type UserIds = ReadonlyArray<string | number>;

const distinct = (userIds: UserIds) => [...new Set(userIds.map(String))];

/** A user from the local mirror; null if it is not there. */
export async function readStoredUser(userId: number): Promise<Td.user | null> {
  const row = await chatProjectionClient.getUser({ userId: String(userId) });
  return parseRawJson<Td.user>(row?.rawJson);
}

/** From the mirror, else from Telegram; throws Telegram's refusal. */
export async function findUser(userId: number): Promise<Td.user> {
  const stored = await readStoredUser(userId).catch(() => null); // the mirror is only a shortcut
  return stored ?? lookupUser(userId);
}

export async function isStoredBot(userId: number): Promise<boolean> {
  return (await readStoredUser(userId))?.type?._ === 'userTypeBot';
}

/** Users from the local mirror, however many. */
export function readUsers(userIds: UserIds): Promise<UserSummary[]> {
  return chatProjectionClient.getUsers({ userIds: distinct(userIds) });
}

/**
 * Users as Telegram objects, however many. Telegram is asked for unknown ones; unreadable ones are left out.
 */
export async function hydrateUsers(userIds: UserIds): Promise<Td.user[]> {
  const users: Td.user[] = [];
  // Sequential, since each slice may cause a request to Telegram for every user.
  for (const slice of sliceInto(distinct(userIds), MAX_USERS_PER_READ)) {
    const rows = await window.zulvo.chats.lookup.hydrateUsers({ userIds: slice });
    users.push(...rows.flatMap(({ user }) => user ?? []));
  }
  return users;
}
