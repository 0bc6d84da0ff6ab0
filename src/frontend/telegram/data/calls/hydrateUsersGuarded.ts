import type * as Td from 'tdlib-types';
import { guardSession } from '../../../foundation/stores';
import { parseRawJson } from './parseRawJson';
import { hydrateUsers, readUsers } from './users';

interface HydrationListeners {
  /** Called with the users found in the local mirror, before Telegram is asked. */
  onCached?(users: Map<string, Td.user>): void;
  /** Called with each user of the final result; null for one that cannot be read. */
  onResolved?(userId: string, user: Td.user | null): void;
}

/** Looks users up by id. Never fails: a failed read returns fewer users, and a sign-out returns none. */
export async function hydrateUsersGuarded(
  userIds: ReadonlyArray<number | string>,
  { onCached, onResolved }: HydrationListeners = {},
): Promise<Map<string, Td.user | null>> {
  const isCurrent = guardSession();
  const ids = [...new Set(userIds.map(String))].filter(Boolean);
  const byId = (users: Td.user[]) => new Map(users.map((user) => [String(user.id), user]));

  if (onCached) {
    const rows = await readUsers(ids).catch(() => []);
    const cached = byId(rows.flatMap(({ rawJson }) => parseRawJson<Td.user>(rawJson) ?? []));
    if (isCurrent() && cached.size > 0) onCached(cached);
  }

  const found = await hydrateUsers(ids).then(byId, () => null);
  if (!found || !isCurrent()) return new Map();
  const users = new Map(ids.map((id) => [id, found.get(id) ?? null]));
  for (const [id, user] of users) onResolved?.(id, user);
  return users;
}
