/** The state of one member list, and the pure functions that update it. */
import type * as Td from 'tdlib-types';
import { sameEntries, sameFields, sameItems, sameJson } from '../../../../shared/equality';
import { foldText } from '../../../../shared/fold';
import type {
  MemberListItem,
  MembershipEntityType,
  MembershipListCursor,
  MembershipListPage,
} from '../../../../shared/workspace-records';

const MAX_WORKSPACES_HELD = 3;

export type MembershipGridRow = MemberListItem;
export type MembershipGridPage = MembershipListPage;
export type MembershipCursor = MembershipListCursor;
type UndiscoveredMember = MembershipListPage['undiscoveredMembers'][number];
/** By user id; null records that Telegram does not know the user. */
export type GridUsers = Record<string, Td.user | null>;

export interface MembershipGridQuery {
  orgId: string;
  entityType: MembershipEntityType;
  /** The workspace's id, or the subgroup's. */
  entityId: string;
  /** The viewer, who is listed first within their role. */
  currentUserId: string | null;
  searchQuery: string;
  pageSize: number;
  /** Null or "without_subgroup". */
  filter: string | null;
  /** Leaves members unknown to Telegram out of the pages and lists them separately. */
  collapseUndiscovered: boolean;
}

export interface MembershipGridContext extends MembershipGridQuery {
  key: string;
  /** In list order, without removed members. */
  orderedUserIds: readonly string[];
  membershipsByUserId: Record<string, MembershipGridRow>;
  cursor: MembershipCursor | null;
  hasMore: boolean;
  undiscoveredCount: number;
  /** Empty while the list has more pages. */
  undiscoveredMembers: readonly UndiscoveredMember[];
  isDiscovering: boolean;
  loading: boolean;
  /** True once a page has been stored. */
  initialized: boolean;
  error: Error | null;
  /** The membership revision of the rows held. */
  revision: number;
  /** The latest revision announced by the main process; responses with an older one are stale. */
  desiredRevision: number;
  /** Milliseconds since the epoch. */
  lastAccessedAt: number;
  /** Members whom the viewer removed, hidden until the database has removed them too. */
  tombstones: Record<string, true>;
}

export type GridContexts = Record<string, MembershipGridContext>;
type GridRows = Pick<MembershipGridContext, 'orderedUserIds' | 'membershipsByUserId' | 'tombstones'>;

const noUndiscoveredMembers: readonly UndiscoveredMember[] = [];
const normalizeSearch = (text: string) => foldText(text.trim());

/** Queries with the same key share one list; the page size is not part of it. */
export function membershipScopeKey(query: Omit<MembershipGridQuery, 'pageSize'>): string {
  const { orgId, entityType, entityId, currentUserId, searchQuery, filter } = query;
  const key = [
    orgId,
    entityType,
    entityId,
    currentUserId ?? '',
    normalizeSearch(searchQuery),
    filter ?? '',
  ].join(':');
  return query.collapseUndiscovered ? `${key}:collapse-undiscovered` : key;
}

export function createGridContext(query: MembershipGridQuery): MembershipGridContext {
  return {
    ...query,
    searchQuery: normalizeSearch(query.searchQuery),
    key: membershipScopeKey(query),
    orderedUserIds: [],
    membershipsByUserId: {},
    cursor: null,
    hasMore: true,
    undiscoveredCount: 0,
    undiscoveredMembers: noUndiscoveredMembers,
    isDiscovering: false,
    loading: false,
    initialized: false,
    error: null,
    revision: 0,
    desiredRevision: 0,
    lastAccessedAt: Date.now(),
    tombstones: {},
  };
}

/** Whether two rows are equal apart from their cached user: users are stored separately. */
export function sameMembership(a: MembershipGridRow, b: MembershipGridRow): boolean {
  return sameEntries<unknown>({ ...a, cachedUser: null }, { ...b, cachedUser: null });
}

function sameGridSortKey(a: MembershipCursor | null, b: MembershipCursor | null): boolean {
  return sameFields(a, b, ['roleRank', 'selfRank', 'sortName', 'telegramUserId']);
}

function sameUndiscoveredMembers(
  a: readonly UndiscoveredMember[],
  b: readonly UndiscoveredMember[],
): boolean {
  return sameItems(a, b, (x, y) => sameFields(x, y, ['telegramUserId', 'role']));
}

function keepEqualUser(held: Td.user | null | undefined, user: Td.user | null): Td.user | null {
  return held && sameJson(held, user) ? held : user;
}

/** Returns the same record when no user is new or changed. */
export function mergeGridUsers(
  held: GridUsers,
  users: Iterable<readonly [string | number, Td.user | null]>,
): GridUsers {
  let merged = held;
  for (const [userId, user] of users) {
    if (keepEqualUser(held[userId], user) === held[userId]) continue;
    if (merged === held) merged = { ...held };
    merged[userId] = user;
  }
  return merged;
}

/** The members to show out of all rows read. Unchanged values keep their identity. */
export function withMembers(held: GridRows, rows: readonly MembershipGridRow[]): GridRows {
  const byUserId = Object.fromEntries(rows.map((row) => [String(row.telegramUserId), row]));
  const userIds = rows.map(({ telegramUserId }) => String(telegramUserId));
  const orderedUserIds = userIds.filter((userId) => !held.tombstones[userId]);
  // A removed member who is no longer listed has left the database, so the tombstone can go.
  const tombstones = Object.fromEntries(
    Object.entries(held.tombstones).filter(([userId]) => userId in byUserId),
  );
  return {
    orderedUserIds: sameItems(orderedUserIds, held.orderedUserIds) ? held.orderedUserIds : orderedUserIds,
    membershipsByUserId: sameEntries(byUserId, held.membershipsByUserId)
      ? held.membershipsByUserId
      : byUserId,
    tombstones: sameEntries(tombstones, held.tombstones) ? held.tombstones : tombstones,
  };
}

/** Applies the values of a page that describe the whole list. */
export function withPageFacts(
  held: MembershipGridContext,
  { nextCursor, undiscoveredCount, undiscoveredMembers, isDiscovering, revision }: MembershipGridPage,
): Partial<MembershipGridContext> {
  return {
    cursor: sameGridSortKey(held.cursor, nextCursor) ? held.cursor : nextCursor,
    undiscoveredCount,
    undiscoveredMembers: sameUndiscoveredMembers(held.undiscoveredMembers, undiscoveredMembers)
      ? held.undiscoveredMembers
      : undiscoveredMembers,
    isDiscovering,
    revision,
    desiredRevision: Math.max(held.desiredRevision, revision),
    lastAccessedAt: Date.now(),
  };
}

/** Keeps the lists of the current workspace and of the most recently used others. */
export function pruneGridContexts(contexts: GridContexts, currentOrgId: string): GridContexts {
  const newestFirst = Object.values(contexts).sort((a, b) => b.lastAccessedAt - a.lastAccessedAt);
  const orgIds = [...new Set([currentOrgId, ...newestFirst.map(({ orgId }) => orgId)])];
  if (orgIds.length <= MAX_WORKSPACES_HELD) return contexts;
  const kept = orgIds.slice(0, MAX_WORKSPACES_HELD);
  return Object.fromEntries(Object.entries(contexts).filter(([, { orgId }]) => kept.includes(orgId)));
}
