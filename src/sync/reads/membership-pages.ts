import { clampLimit, type Db, readPage } from '../../services/sqlite';
import { foldText } from '../../shared/fold';
import type {
  MemberListItem,
  Membership,
  MembershipListCursor,
  MembershipListPage,
  MembershipPageRequest,
} from '../../shared/workspace-records';
import { recordTables } from '../projection/tables';
import { comparePlaces, directoryOf, type ListScope, type Member } from './member-directory';

const DEFAULT_PAGE_SIZE = 60;
const MAX_PAGE_SIZE = 50_000;

const normalizeLimit = (limit: unknown) =>
  typeof limit === 'number' && Number.isFinite(limit)
    ? clampLimit(Math.max(1, limit), DEFAULT_PAGE_SIZE, MAX_PAGE_SIZE)
    : DEFAULT_PAGE_SIZE;

const membershipByRowid = `SELECT ${recordTables.membership.columns.join(', ')} FROM memberships WHERE rowid = ?`;

/** One page of a member list: those after the cursor that the filter and the search leave. */
export function queryMembershipPage(
  db: Db,
  request: MembershipPageRequest,
  revision: number,
): MembershipListPage {
  const { cursor, filter } = request;
  const limit = normalizeLimit(request.limit);
  const currentUserId = String(request.currentUserId ?? '');
  const query = foldText(String(request.query ?? '').trim());
  const collapses = request.collapseUndiscovered === true && !query;
  const matches = query ? likePattern(query) : null;

  const members = directoryOf(db)
    .list(request, currentUserId)
    .filter((member) => filter !== 'without_subgroup' || !member.isInSubgroup);
  const isOnPage = (member: Member) =>
    (!collapses || member.isKnown) &&
    (!matches || matches(member.sortName) || matches(member.username)) &&
    (!cursor || isAfter(member, cursor, currentUserId));
  const { rows, hasMore } = readPage(limit, (count) => takeWhere(members, isOnPage, count));
  const last = rows.at(-1);
  const undiscovered = collapses ? members.filter(({ isKnown }) => !isKnown) : [];
  return {
    items: readItems(db, rows),
    nextCursor: hasMore && last ? cursorOf(last, currentUserId) : null,
    undiscoveredCount: undiscovered.length,
    undiscoveredMembers: undiscovered
      .map(({ telegramUserId, role }) => ({ telegramUserId, role }))
      .sort((a, b) => Number(a.telegramUserId) - Number(b.telegramUserId)),
    revision,
  };
}

/** The members of a workspace at an offset of its list. */
export function listMembersAt(
  db: Db,
  {
    orgId,
    currentUserId,
    limit,
    offset,
  }: { orgId: string; currentUserId?: string | null; limit?: number; offset?: number },
): Membership[] {
  const start = typeof offset === 'number' && Number.isFinite(offset) ? Math.max(0, Math.floor(offset)) : 0;
  const members = directoryOf(db)
    .list(workspaceList(orgId), String(currentUserId ?? ''))
    .slice(start, start + normalizeLimit(limit));
  const membership = db.prepare(membershipByRowid);
  return members.map(({ rowid }) => membership.get(rowid) as Membership);
}

/** Where somebody stands in the list of a workspace's members, counted from 0; null when they are not in it. */
export function memberIndex(
  db: Db,
  {
    orgId,
    telegramUserId,
    currentUserId,
  }: { orgId: string; telegramUserId: string; currentUserId?: string | null },
): number | null {
  const index = directoryOf(db)
    .list(workspaceList(orgId), String(currentUserId ?? ''))
    .findIndex((member) => member.telegramUserId === String(telegramUserId));
  return index < 0 ? null : index;
}

export const workspaceList = (orgId: string): ListScope => ({
  orgId,
  entityType: 'organization',
  entityId: orgId,
});

function takeWhere<T>(items: readonly T[], accepts: (item: T) => boolean, count: number): T[] {
  const taken: T[] = [];
  for (const item of items) {
    if (!accepts(item)) continue;
    taken.push(item);
    if (taken.length === count) break;
  }
  return taken;
}

const selfRankOf = (member: Member, currentUserId: string) =>
  member.telegramUserId === currentUserId ? 0 : 1;

function cursorOf(member: Member, currentUserId: string): MembershipListCursor {
  const { roleRank, sortName, telegramUserId } = member;
  return { roleRank, selfRank: selfRankOf(member, currentUserId), sortName, telegramUserId };
}

function isAfter(member: Member, cursor: MembershipListCursor, currentUserId: string): boolean {
  return (
    (member.roleRank - cursor.roleRank ||
      selfRankOf(member, currentUserId) - cursor.selfRank ||
      comparePlaces(member, cursor)) > 0
  );
}

/** A test for texts that hold the query, in which "%" stands for any text and "_" for any character. */
function likePattern(query: string): (text: string) => boolean {
  if (!/[%_]/.test(query)) return (text) => text.includes(query);
  const source = query
    .replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
    .replaceAll('%', '.*')
    .replaceAll('_', '.');
  const pattern = new RegExp(source, 'su');
  return (text) => pattern.test(text);
}

function readItems(db: Db, members: readonly Member[]): MemberListItem[] {
  const membership = db.prepare(membershipByRowid);
  const user = db.prepare('SELECT raw_json FROM td_users WHERE user_id = ?').pluck();
  return members.map(({ rowid, telegramUserId, elevatedRole }) => ({
    ...(membership.get(rowid) as Membership),
    cachedUser: parseUser(user.get(telegramUserId)),
    effectiveOrganizationRole: elevatedRole,
  }));
}

function parseUser(text: unknown): Record<string, unknown> | null {
  if (typeof text !== 'string') return null;
  try {
    return JSON.parse(text);
  } catch {
    return null; // shown like somebody whom the client has not seen
  }
}
