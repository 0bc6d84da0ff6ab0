/*
 * Answers questions about who belongs to a workspace or its subgroups, with one SQL statement per
 * call on the memberships table. Nothing is written and nothing is kept between calls. Where a
 * caller passes user ids, they are cleaned first and then handed to SQLite as one JSON text, and
 * an empty result ends the call before any query. Reads of subgroup places alone demand status
 * 'active', while the others only leave out 'removed'.
 */
import type { Db } from '../../services/sqlite';
import type { Membership } from '../../shared/workspace-records';
import { recordTables } from '../projection/tables';

const MAX_PAIR_USERS = 500;

const membershipColumns = recordTables.membership.columns.join(', ');
/**
 * Holds one placeholder, so the workspace id must be bound at the position where this text is put
 * in. The test entityId = organizationId picks the row for the workspace itself.
 */
const workspaceMembers =
  "organizationId = ? AND entityType = 'organization' AND entityId = organizationId AND status <> 'removed'";

/** Ids as the database keeps them: texts, each once, none empty. */
function normalizeIds(userIds: unknown): string[] {
  // Anything but an array counts as no ids at all.
  const ids = Array.isArray(userIds) ? userIds : [];
  // Converting to text comes before removing duplicates, so that 42 and '42' become one id. For
  // example, [42, '42', null, 0] gives ['42', '0']: null turns into an empty text and is dropped,
  // while '0' is not empty and stays.
  return [...new Set(ids.map((id) => String(id ?? '')).filter(Boolean))];
}

/** A list of any length goes in as one value: SQLite bounds the number of values. */
const isListed = 'telegramUserId IN (SELECT value FROM json_each(?))';

/** Everybody in the workspace, in no particular order. */
export function listWorkspaceMembers(db: Db, orgId: string): Membership[] {
  return db
    .prepare(
      `SELECT ${membershipColumns} FROM memberships
       WHERE organizationId = ? AND entityType = 'organization' AND status <> 'removed'`,
    )
    .all(orgId) as Membership[];
}

export function countWorkspaceMembers(
  db: Db,
  orgId: string,
): { count: number; roleCounts: Record<string, number> } {
  const rows = db
    .prepare(`SELECT role, count(*) AS count FROM memberships WHERE ${workspaceMembers} GROUP BY role`)
    .all(orgId) as Array<{ role: string; count: number }>;
  // The total is added up from the groups of the same query, so it cannot disagree with the counts
  // by role: 4 rows of one role and 1 of another give 5. A workspace without rows gives 0 and an
  // empty object.
  return {
    count: rows.reduce((sum, { count }) => sum + count, 0),
    roleCounts: Object.fromEntries(rows.map(({ role, count }) => [role, count])),
  };
}

/** Those of the given users who belong to the workspace. */
export function findWorkspaceMembers(db: Db, orgId: string, userIds: unknown): string[] {
  const ids = normalizeIds(userIds);
  if (ids.length === 0) return [];
  // The cast makes the ids come back as texts, and pluck returns them bare instead of as row
  // objects. The workspace id is bound first because its condition stands first in the statement.
  return db
    .prepare(
      `SELECT DISTINCT CAST(telegramUserId AS TEXT) FROM memberships
       WHERE ${workspaceMembers} AND ${isListed}`,
    )
    .pluck()
    .all(orgId, JSON.stringify(ids)) as string[];
}

/** Somebody's places in a workspace, or in all of them. */
export function listMembershipsOfUser(db: Db, telegramUserId: string, orgId: string | null): Membership[] {
  // The condition and its bound value depend on the same test of orgId, so placeholders and values
  // stay equal in number. An empty id works like null and searches all workspaces.
  const inWorkspace = orgId ? 'AND organizationId = ?' : '';
  return db
    .prepare(
      `SELECT ${membershipColumns} FROM memberships
       WHERE telegramUserId = ? AND status <> 'removed' ${inWorkspace}`,
    )
    .all(telegramUserId, ...(orgId ? [orgId] : [])) as Membership[];
}

/** The subgroups that the given users lead. */
export function listTeamsLed(
  db: Db,
  orgId: string,
  userIds: unknown,
): Array<{ telegramUserId: string; entityId: string }> {
  const ids = normalizeIds(userIds);
  if (!orgId || ids.length === 0) return [];
  // One row for each subgroup led, so a user who leads two subgroups appears twice.
  return db
    .prepare(
      `SELECT telegramUserId, entityId FROM memberships
       WHERE organizationId = ? AND entityType = 'subgroup' AND status = 'active' AND role = 'team_lead'
         AND ${isListed}`,
    )
    .all(orgId, JSON.stringify(ids)) as Array<{ telegramUserId: string; entityId: string }>;
}

/** The subgroups that the given users are in, of those who have joined the workspace; for at most 500 users. */
export function listSubgroupPairs(
  db: Db,
  orgId: string,
  userIds: unknown,
): Array<{ telegramUserId: string; entityId: string; role: string }> {
  // The cut comes after the clean-up, so repeated ids take up no room: 600 ids with 150 repeats
  // leave 450, and all are used. Of 700 different ids the last 200 are dropped without notice.
  const ids = normalizeIds(userIds).slice(0, MAX_PAIR_USERS);
  if (!orgId || ids.length === 0) return [];
  // A place counts only if its subgroup is active in the same workspace and the user also has an
  // active, accepted place in the workspace itself. The prefix "place." attaches to the column
  // name with which the isListed condition begins, so that text must go on starting with it.
  return db
    .prepare(
      `SELECT place.telegramUserId, place.entityId, place.role FROM memberships AS place
       JOIN subgroups AS team
         ON team.id = place.entityId AND team.organizationId = place.organizationId AND team.status = 'active'
       WHERE place.organizationId = ? AND place.entityType = 'subgroup' AND place.status = 'active'
         AND place.${isListed}
         AND EXISTS (
           SELECT 1 FROM memberships AS member
           WHERE member.telegramUserId = place.telegramUserId AND member.organizationId = place.organizationId
             AND member.entityType = 'organization' AND member.entityId = member.organizationId
             AND member.status = 'active' AND member.invitationStatus = 'accepted')
       ORDER BY place.telegramUserId, place.entityId`,
    )
    .all(orgId, JSON.stringify(ids)) as Array<{ telegramUserId: string; entityId: string; role: string }>;
}

/**
 * A subgroup without active places has no row here, so a missing entry means 0. Neither the
 * subgroup's own status nor the users' places in the workspace are looked at.
 */
export function countSubgroupMembers(db: Db, orgId: string): Array<{ entityId: string; count: number }> {
  if (!orgId) return [];
  return db
    .prepare(
      `SELECT entityId, count(*) AS count FROM memberships
       WHERE organizationId = ? AND entityType = 'subgroup' AND status = 'active' GROUP BY entityId`,
    )
    .all(orgId) as Array<{ entityId: string; count: number }>;
}

export type SubgroupMember = Omit<
  Membership,
  'invitationStatus' | 'invitedByTelegramId' | 'invitedAt' | 'invitationNote'
>;

/**
 * The columns are named by hand and the cast is not checked, so this list and the SubgroupMember
 * type have to change together.
 */
export function listSubgroupMembers(db: Db, orgId: string, subgroupId: string): SubgroupMember[] {
  if (!orgId || !subgroupId) return [];
  return db
    .prepare(
      `SELECT id, organizationId, entityId, entityType, telegramUserId, role, joinedAt, rev, status
       FROM memberships
       WHERE organizationId = ? AND entityType = 'subgroup' AND entityId = ? AND status = 'active'`,
    )
    .all(orgId, subgroupId) as SubgroupMember[];
}
