import { type Db, prepared } from '../services/sqlite';
import type { MembershipPeople } from '../shared/membership-jobs';

const NAMED_PEOPLE = 3;

/**
 * Columns with the names of a decision's subgroup and people, as far as this device knows them. Both
 * parameters are SQL expressions; `userIds` gives a JSON list of Telegram ids.
 */
export const decisionNames = (subgroupId: string, userIds: string) => `
  (SELECT name FROM subgroups WHERE id = ${subgroupId}) AS subgroupName,
  json_object('total', json_array_length(${userIds}), 'names', (
    SELECT json_group_array(name) FROM (
      SELECT COALESCE(NULLIF(trim(COALESCE(first_name, '') || ' ' || COALESCE(last_name, '')), ''), '@' || username) AS name
      FROM json_each(${userIds}) CROSS JOIN td_users ON user_id = CAST(value AS TEXT)
      WHERE name IS NOT NULL LIMIT ${NAMED_PEOPLE}))) AS people`;

/** What `decisionNames` selects. */
export interface DecisionNamesRow {
  subgroupName: string | null;
  people: string;
}

export function withPeople<Row extends DecisionNamesRow>(
  row: Row,
): Omit<Row, 'people'> & { people: MembershipPeople } {
  return { ...row, people: JSON.parse(row.people) };
}

export function describeDecision(db: Db, subgroupId: string | undefined, userIds: readonly string[]) {
  const row = prepared<DecisionNamesRow>(db, `SELECT ${decisionNames('@subgroupId', '@userIds')}`).get({
    subgroupId: subgroupId ?? null,
    userIds: JSON.stringify(userIds),
  });
  return withPeople(row as DecisionNamesRow);
}
