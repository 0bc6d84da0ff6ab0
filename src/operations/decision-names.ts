import { type Db, prepared } from '../services/sqlite';
import type { MembershipPeople } from '../shared/membership-jobs';

const NAMED_PEOPLE = 3;

/** Names the subgroup and the first people of a membership decision, as far as this device knows them. */
export function describeDecision(
  db: Db,
  subgroupId: string | undefined,
  userIds: readonly string[],
): { subgroupName: string | null; people: MembershipPeople } {
  const subgroup = prepared<{ name: string }>(db, 'SELECT name FROM subgroups WHERE id = ?').get(
    subgroupId ?? '',
  );
  const findName = prepared<{ name: string }>(
    db,
    `SELECT COALESCE(NULLIF(trim(COALESCE(first_name, '') || ' ' || COALESCE(last_name, '')), ''), '@' || username)
       AS name FROM td_users WHERE user_id = ?`,
  );
  const names = userIds.slice(0, NAMED_PEOPLE).map((userId) => findName.get(userId)?.name);
  return {
    subgroupName: subgroup?.name ?? null,
    people: { names: names.filter((name) => name !== undefined && name !== null), total: userIds.length },
  };
}
