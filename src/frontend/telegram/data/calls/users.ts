import type * as Td from 'tdlib-types';
import type { UserSummary } from '../../../../shared/telegram-records';

/** The main process reads no more users than this in one request. */
const USERS_PER_REQUEST = 600;

type UserId = string | number;

async function readInSlices<Row>(userIds: readonly UserId[], read: (slice: string[]) => Promise<Row[]>) {
  const distinctIds = [...new Set(userIds.map(String))];
  const rows: Row[] = [];
  for (let start = 0; start < distinctIds.length; start += USERS_PER_REQUEST) {
    rows.push(...(await read(distinctIds.slice(start, start + USERS_PER_REQUEST))));
  }
  return rows;
}

/** Any number of users as the local mirror knows them. */
export function readUsers(userIds: readonly UserId[]): Promise<UserSummary[]> {
  return readInSlices(userIds, (slice) => window.zulvo.chats.projection.getUsers({ userIds: slice }));
}

/** Any number of users as Telegram's objects, asking Telegram for unknown ones; the unreadable are left out. */
export async function hydrateUsers(userIds: readonly UserId[]): Promise<Td.user[]> {
  const rows = await readInSlices(userIds, (slice) =>
    window.zulvo.chats.lookup.hydrateUsers({ userIds: slice }),
  );
  return rows.flatMap(({ user }) => user ?? []);
}
