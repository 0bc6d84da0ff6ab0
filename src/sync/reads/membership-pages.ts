/*
 * Serves member lists page by page, by cursor or by offset, and finds somebody's position in the
 * same order. All of these walk one generator, which takes the sorted members of the directory and
 * moves the reader to the front of their own role, so results fit together only for the same
 * reader id. Order, filter and search work on the light directory entries; full rows are read by
 * rowid for the chosen members alone. The cursor path also reports members who are not known yet,
 * depending on the state of the search for them.
 */
import { clampLimit, type Db, readPage } from '../../services/sqlite';
import { foldText } from '../../shared/fold';
import { parseRecord } from '../../shared/records';
import type {
  MemberListItem,
  Membership,
  MembershipListCursor,
  MembershipListPage,
  MembershipPageRequest,
} from '../../shared/workspace-records';
import { createTdUsersRepository } from '../../telegram/mirror';
import type { WorkspacePeople } from '../../telegram/runtime';
import { recordTables } from '../projection/tables';
import { directoryOf, indexAfter, indexOfRank, type ListScope, type Member } from './member-directory';

const DEFAULT_PAGE_SIZE = 60;
const MAX_PAGE_SIZE = 50_000;

/**
 * Missing limits, NaN and infinite numbers give the default of 60. Zero and negative numbers are
 * raised to 1 before the clamp, so -5 asks for one member.
 */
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
  searchOf: WorkspacePeople['searchOf'],
): MembershipListPage {
  const { cursor, filter } = request;
  const limit = normalizeLimit(request.limit);
  const currentUserId = String(request.currentUserId ?? '');
  const query = foldText(
    String(request.query ?? '')
      .trim()
      .replace(/^@/, ''),
  );
  // A search also shows members who are not known yet, so they are only collapsed while there is
  // no query.
  const collapses = request.collapseUndiscovered === true && !query;
  const matches = query ? likePattern(query) : null;

  const isListed = (member: Member) => filter !== 'without_subgroup' || !member.isInSubgroup;
  const isOnPage = (member: Member) =>
    isListed(member) &&
    (!collapses || member.isKnown) &&
    (!matches || matches(member.sortName) || matches(member.username));
  const members = membersInOrder(db, request, currentUserId, cursor);
  // The generator can be walked only once, because leaving the loop in takeWhere closes it. A
  // second call of this callback would find no members.
  const { rows, hasMore } = readPage(limit, (count) => takeWhere(members, isOnPage, count));
  const last = rows.at(-1);
  // Taken from the whole list and not from the page, so the count does not depend on the cursor.
  // The filter applies here, but the query does not.
  const unknown =
    collapses || query
      ? directoryOf(db)
          .list(request)
          .filter((member) => !member.isKnown && isListed(member))
      : [];
  // With nobody unknown there is nothing to search for, and searchOf is not called.
  const search =
    unknown.length > 0
      ? searchOf(
          request.orgId,
          unknown.map(({ telegramUserId }) => telegramUserId),
        )
      : 'complete';
  const undiscovered = collapses && search !== 'running' ? unknown : [];
  // The members themselves are handed over only after a complete search, and, if the request asks
  // for it, only on the last page. Until then undiscoveredCount can be above 0 while the list is
  // empty.
  const areRemovable = search === 'complete' && !(hasMore && request.undiscoveredOnLastPage);
  return {
    items: readItems(db, rows),
    nextCursor: hasMore && last ? cursorOf(last, currentUserId) : null,
    undiscoveredCount: undiscovered.length,
    undiscoveredMembers: (areRemovable ? undiscovered : [])
      .map(({ telegramUserId, role }) => ({ telegramUserId, role }))
      .sort((a, b) => Number(a.telegramUserId) - Number(b.telegramUserId)),
    isDiscovering: search === 'running',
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
  // Fractions are rounded down and negative numbers become 0: 7.9 starts at 7, and -3 at 0.
  const start = typeof offset === 'number' && Number.isFinite(offset) ? Math.max(0, Math.floor(offset)) : 0;
  const members = [...membersInOrder(db, workspaceList(orgId), String(currentUserId ?? ''))].slice(
    start,
    start + normalizeLimit(limit),
  );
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
  // Counts in the order that listMembersAt uses, so with the same currentUserId the result fits as
  // its offset.
  let index = 0;
  for (const member of membersInOrder(db, workspaceList(orgId), String(currentUserId ?? ''))) {
    if (member.telegramUserId === String(telegramUserId)) return index;
    index += 1;
  }
  return null;
}

export const workspaceList = (orgId: string): ListScope => ({
  orgId,
  entityType: 'organization',
  entityId: orgId,
});

/** The members as the reader sees them: among those of their own role they come first. */
function* membersInOrder(
  db: Db,
  scope: ListScope,
  readerId: string,
  after: MembershipListCursor | null = null,
): Generator<Member> {
  const directory = directoryOf(db);
  const members = directory.list(scope);
  const reader = readerId ? directory.find(scope, readerId) : undefined;
  const readerIndex = reader ? indexOfRank(members, reader.roleRank) : -1;
  // The reader leads their role, so a cursor in that role or a later one has already passed them.
  // With the reader in rank 2, a cursor in rank 2 means shown, and one in rank 1 means still to
  // come.
  const wasShown = reader !== undefined && after !== null && reader.roleRank <= after.roleRank;
  let start = 0;
  // A selfRank of 0 marks the reader, who was shown ahead of their sorted place. If C reads the
  // role A, B, C, the order is C, A, B; after C the walk must go back to A, as continuing behind
  // C's sorted place would skip A and B.
  if (after) start = after.selfRank === 0 ? indexOfRank(members, after.roleRank) : indexAfter(members, after);
  for (let index = start; index < members.length; index++) {
    const member = members[index] as Member;
    if (reader && index === readerIndex && !wasShown) yield reader;
    // The reader is left out at their sorted place, having been yielded at the start of the role.
    // Otherwise they would appear twice.
    if (member.rowid !== reader?.rowid) yield member;
  }
}

/**
 * Stops at the last item needed, so the rest of a lazy list is never produced. The count must be
 * at least 1, as it is compared only after an item was added.
 */
function takeWhere<T>(items: Iterable<T>, accepts: (item: T) => boolean, count: number): T[] {
  const taken: T[] = [];
  for (const item of items) {
    if (!accepts(item)) continue;
    taken.push(item);
    if (taken.length === count) break;
  }
  return taken;
}

function cursorOf({ roleRank, sortName, telegramUserId }: Member, readerId: string): MembershipListCursor {
  return { roleRank, selfRank: telegramUserId === readerId ? 0 : 1, sortName, telegramUserId };
}

/** A test for texts that hold the query, in which "%" stands for any text and "_" for any character. */
function likePattern(query: string): (text: string) => boolean {
  if (!/[%_]/.test(query)) return (text) => text.includes(query);
  // Each piece is looked for behind the one before: a single expression may try all combinations, for hours.
  const pieces = query
    .split('%')
    .filter(Boolean)
    .map((piece) => piece.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&').replaceAll('_', '.'))
    .map((source) => new RegExp(source, 'gsu'));
  // For "a%b_" the pieces are "a" and "b.": "xaxbz" passes, because "a" ends at 2 and "b." is
  // found from there, while "bza" fails. A query of "%" alone leaves no pieces and accepts every
  // text.
  return (text) => {
    let position = 0;
    return pieces.every((piece) => {
      // The expressions are shared by all texts, so the start is set anew before each test. The
      // "g" flag makes the test begin there and then move lastIndex behind the match.
      piece.lastIndex = position;
      const isFound = piece.test(text);
      position = piece.lastIndex;
      return isFound;
    });
  };
}

function readItems(db: Db, members: readonly Member[]): MemberListItem[] {
  const membership = db.prepare(membershipByRowid);
  const users = createTdUsersRepository(db);
  return members.map(({ rowid, telegramUserId, elevatedRole }) => ({
    ...(membership.get(rowid) as Membership),
    cachedUser: parseRecord(users.getById(telegramUserId)?.rawJson),
    effectiveOrganizationRole: elevatedRole,
  }));
}
