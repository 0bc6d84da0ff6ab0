import type * as Td from 'tdlib-types';
import { sliceInto } from '../../../../shared/slices';
import type { UserSummary } from '../../../../shared/telegram-records';
import { chatProjectionClient, MAX_USERS_PER_READ } from '../../../foundation/clients';
import { lookupUser } from './lookups';
import { parseRawJson } from './parseRawJson';

type UserIds = ReadonlyArray<string | number>;

const distinct = (userIds: UserIds) => [...new Set(userIds.map(String))];

/** One user as the local mirror knows them; null when it does not. */
export async function readStoredUser(userId: number): Promise<Td.user | null> {
  const row = await chatProjectionClient.getUser({ userId: String(userId) });
  return parseRawJson<Td.user>(row?.rawJson);
}

/** From the mirror, else from Telegram, whose refusal is thrown. */
export async function findUser(userId: number): Promise<Td.user> {
  const stored = await readStoredUser(userId).catch(() => null); // only the quicker way
  return stored ?? lookupUser(userId);
}

export async function isStoredBot(userId: number): Promise<boolean> {
  return (await readStoredUser(userId))?.type?._ === 'userTypeBot';
}

/** Any number of users as the local mirror knows them. */
export function readUsers(userIds: UserIds): Promise<UserSummary[]> {
  return chatProjectionClient.getUsers({ userIds: distinct(userIds) });
}

/** Any number of users as Telegram's objects, asking Telegram for unknown ones; the unreadable are left out. */
export async function hydrateUsers(userIds: UserIds): Promise<Td.user[]> {
  const users: Td.user[] = [];
  // One slice after another, since each may become that many requests to Telegram.
  for (const slice of sliceInto(distinct(userIds), MAX_USERS_PER_READ)) {
    const rows = await window.zulvo.chats.lookup.hydrateUsers({ userIds: slice });
    users.push(...rows.flatMap(({ user }) => user ?? []));
  }
  return users;
}
