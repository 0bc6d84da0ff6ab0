/*
 * Reads a workspace's onboarded chats from SQLite, a page at a time, and counts its unread chats
 * by subgroup. A page takes two queries: the first picks places, which are record ids with their
 * sort values, and the second reads the full columns of just those ids. Places and counts start
 * from the same joins and filters. The sort order is written out in the ORDER BY, in the
 * comparisons with the cursor and in the cursor itself, so a change to one must be made in the
 * others.
 */
import { clampLimit, containsPattern, type Db, prepared } from '../../services/sqlite';
import type {
  ChatPosition,
  OrgChatCursor,
  OrgChatPage,
  OrgChatPageRequest,
  OrgChatSummary,
  SubgroupUnreadCount,
} from '../../shared/telegram-records';
import {
  type ChatColumns,
  chatColumns,
  chatFields,
  chatTypeMeta,
  creatorStatus,
  joinGroups,
  membershipStatus,
  positionsOf,
  storedDraft,
} from './chat-summaries';
import { cursorParameters } from './list-conditions';
import { type ColumnsOf, readRecords } from './read-records';

type OrgChatFilter = Pick<OrgChatPageRequest, 'orgId' | 'searchQuery' | 'membershipFilter'>;

const pageLimits = [50, 100] as const;

/** The chats that a workspace has onboarded, with their live state, for its dashboard. */
export interface OrgChatPageRepository {
  getOrgChatPage(request: OrgChatPageRequest): OrgChatPage;
  /** The subgroups with unread chats, and how many each has. */
  getOrgChatSubgroupUnreadCounts(request: OrgChatFilter): {
    items: SubgroupUnreadCount[];
  };
}

/** A row of the page before its chat is read: the record's id and the values that it is sorted by. */
interface PlaceRow {
  id: string;
  chatId: string;
  isPinned: 0 | 1;
  /**
   * Kept as text, so that a large integer key loses no digits as a JavaScript number.
   */
  orderKey: string;
  isCategorized: 0 | 1;
  subgroupName: string;
  subgroupId: string;
}

interface OrgChatRow extends ChatColumns {
  chatId: string;
  title: string | null;
  unreadCount: number | null;
  draftJson: string | null;
  membershipStatus: string | null;
  positionsJson: string;
  groupChatId: string;
  groupChatType: string | null;
  onboardedByUserId: string | null;
  subgroupAddedByUserId: string | null;
  subgroupId: string | null;
}

/** The workspace's records `gc` with their chats `c`, their places `p` in the main list, and their groups. */
const orgChats = `
  FROM group_chats gc
    LEFT JOIN td_chats c ON c.chat_id = gc.telegramChatId
    LEFT JOIN td_chat_positions p
      ON p.chat_id = gc.telegramChatId AND p.list_kind = 'main' AND p.folder_id = -1
    ${joinGroups}
    LEFT JOIN subgroups subgroup ON subgroup.id = gc.subgroupId
  WHERE gc.organizationId = @orgId AND gc.status IS NOT 'removed'`;

/**
 * A null subgroup and the literal 'uncategorized' both give 0 and other ids give 1, so chats
 * without a subgroup come first when grouped.
 */
const isCategorized = "COALESCE(gc.subgroupId, 'uncategorized') <> 'uncategorized'";
const matchesSearch = `(fold(c.title) LIKE @search ESCAPE '\\' OR gc.telegramChatId LIKE @search ESCAPE '\\')`;

const subgroupPlace = `(${isCategorized}, fold(COALESCE(subgroup.name, '')), COALESCE(gc.subgroupId, ''))`;
// A workspace may hold one chat in several records, which only their ids tell apart.
const listPlace = `
  (COALESCE(p.is_pinned, 0), COALESCE(p.sort_key, 0), CAST(gc.telegramChatId AS INTEGER), gc.id)`;
/**
 * The list runs downwards, so a later row is a smaller one. SQLite compares row values from left
 * to right: after a cursor at (0, 50, 7, 'b') come (0, 50, 7, 'a') and (0, 40, 9, 'z'), but not
 * (0, 50, 8, 'a').
 */
const afterInList = `${listPlace} < (@cursorPinned, @cursorKey, @cursorChat, @cursorRecord)`;
const cursorSubgroup = '(@cursorCategorized, @cursorName, @cursorSubgroup)';
/**
 * Subgroups ascend while the chats within them descend, so one row comparison cannot cover both: a
 * row follows if its subgroup is later, or if the subgroup is the same and the row is later in the
 * list.
 */
const afterInSubgroups = `(${subgroupPlace} > ${cursorSubgroup}
  OR (${subgroupPlace} = ${cursorSubgroup} AND ${afterInList}))`;

export function createOrgChatPageRepository(db: Db): OrgChatPageRepository {
  return {
    getOrgChatPage(request) {
      const isGrouped = request.subgroupId === undefined && request.sortBy === 'subgroup';
      const limit = clampLimit(request.limit, ...pageLimits);
      // Asks for one row more than the page holds: with a limit of 50, a 51st row proves that
      // another page exists and is not returned.
      const places = prepared<PlaceRow>(db, placesSql(request, isGrouped)).all({
        ...parametersOf(request),
        limit: limit + 1,
      });
      const page = places.slice(0, limit);
      return { items: readItems(db, page), nextCursor: cursorOf(page.at(-1), places[limit], isGrouped) };
    },

    // Counts records, so a chat held by two records counts twice. A subgroup with no unread chat
    // has no item.
    getOrgChatSubgroupUnreadCounts: (request) => ({
      items: prepared<SubgroupUnreadCount>(
        db,
        `SELECT COALESCE(gc.subgroupId, 'uncategorized') AS subgroupKey, COUNT(*) AS unreadChatCount
         ${orgChats} AND (c.unread_count > 0 OR c.is_marked_as_unread <> 0)
           ${filterOf(request)
             .map((condition) => `AND ${condition}`)
             .join(' ')}
         GROUP BY subgroupKey`,
      ).all(parametersOf(request)),
    }),
  };
}

const searchOf = ({ searchQuery }: Pick<OrgChatPageRequest, 'searchQuery'>) => searchQuery?.trim() ?? '';

/** The conditions that narrow the chats whatever their subgroup. */
function filterOf(request: OrgChatFilter): string[] {
  // A null membership status must pass as non-admin; without COALESCE, NOT IN would yield null and
  // drop the row.
  return [
    searchOf(request) && matchesSearch,
    request.membershipFilter === 'non_admin' &&
      `COALESCE(${membershipStatus}, '') NOT IN ('${creatorStatus}', 'chatMemberStatusAdministrator')`,
  ].filter((condition) => typeof condition === 'string' && condition !== '') as string[];
}

function parametersOf(request: OrgChatPageRequest) {
  const { cursor } = request;
  return {
    orgId: request.orgId ?? '',
    subgroupId: request.subgroupId,
    search: containsPattern(searchOf(request)),
    ...cursorParameters(cursor),
    cursorCategorized: cursor?.isCategorized ?? 0,
    cursorName: cursor?.subgroupName ?? '',
    cursorSubgroup: cursor?.subgroupId ?? '',
    cursorRecord: cursor?.groupChatId ?? '',
  };
}

function placesSql(request: OrgChatPageRequest, isGrouped: boolean): string {
  const { subgroupId, cursor } = request;
  const conditions = [
    subgroupId === 'uncategorized' && `NOT ${isCategorized}`,
    subgroupId !== undefined && subgroupId !== 'uncategorized' && 'gc.subgroupId = @subgroupId',
    ...filterOf(request),
    cursor && (isGrouped ? afterInSubgroups : afterInList),
  ].filter(Boolean);
  // The key is cast to text only for the result. The sorting uses the uncast value, since as text
  // '9' would stand above '10'.
  return `
    SELECT gc.id, gc.telegramChatId AS chatId, COALESCE(p.is_pinned, 0) AS isPinned,
      CAST(COALESCE(p.sort_key, 0) AS TEXT) AS orderKey, ${isCategorized} AS isCategorized,
      fold(COALESCE(subgroup.name, '')) AS subgroupName, COALESCE(gc.subgroupId, '') AS subgroupId
    ${orgChats} ${conditions.map((condition) => `AND ${condition}`).join(' ')}
    ORDER BY ${isGrouped ? 'isCategorized, subgroupName, gc.subgroupId,' : ''}
      COALESCE(p.is_pinned, 0) DESC, COALESCE(p.sort_key, 0) DESC, CAST(gc.telegramChatId AS INTEGER) DESC,
      gc.id DESC
    LIMIT @limit`;
}

/** The place between the last row of a page and the row that follows it. */
function cursorOf(
  last: PlaceRow | undefined,
  next: PlaceRow | undefined,
  isGrouped: boolean,
): OrgChatCursor | null {
  if (!last || !next) return null;
  const { isPinned, orderKey, chatId, isCategorized, subgroupName, subgroupId } = last;
  // The place is that of the last row shown, because the comparison with it is strict. The record
  // is named only if the next row holds the same chat, when the chat id cannot tell the two apart.
  return {
    isPinned,
    orderKey,
    chatId,
    ...(isGrouped && { isCategorized, subgroupName, subgroupId }),
    ...(next.chatId === chatId && { groupChatId: last.id }),
  };
}

const itemColumns: ColumnsOf<OrgChatRow> = {
  chatId: 'gc.telegramChatId',
  title: 'c.title',
  ...chatColumns,
  unreadCount: 'c.unread_count',
  draftJson: storedDraft,
  membershipStatus,
  positionsJson: positionsOf('gc.telegramChatId'),
  groupChatId: 'gc.id',
  groupChatType: 'gc.type',
  onboardedByUserId: 'gc.onboardedByUserId',
  subgroupAddedByUserId: 'gc.subgroupAddedByUserId',
  subgroupId: 'gc.subgroupId',
};

/**
 * The IN clause promises no order, so the rows are looked up by id in the order of the places. An
 * id that yields no row is left out instead of failing the page.
 */
function readItems(db: Db, places: readonly PlaceRow[]): OrgChatSummary[] {
  const rows = readRecords(
    db,
    itemColumns,
    `FROM group_chats gc LEFT JOIN td_chats c ON c.chat_id = gc.telegramChatId ${joinGroups}
     WHERE gc.id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(places.map(({ id }) => id))],
  );
  const byId = new Map(rows.map((row) => [row.groupChatId, mapOrgChatRow(row)]));
  return places.flatMap(({ id }) => byId.get(id) ?? []);
}

function mapOrgChatRow(row: OrgChatRow): OrgChatSummary {
  // Takes isForum out of what becomes chatTypeMeta. A null chatType gives null below, not the
  // empty object that the fallback here leaves.
  const { isForum: _forum, ...meta } = chatTypeMeta(row) ?? {};
  return {
    chatId: row.chatId,
    title: row.title ?? '',
    ...chatFields(row),
    chatTypeMeta: row.chatType === null ? null : meta,
    unreadCount: row.unreadCount,
    draftJson: row.draftJson,
    blockListJson: null,
    canBeDeletedForAllUsers: null,
    positions: JSON.parse(row.positionsJson) as ChatPosition[],
    groupChatId: row.groupChatId,
    groupChatType: row.groupChatType,
    onboardedByUserId: row.onboardedByUserId,
    subgroupAddedByUserId: row.subgroupAddedByUserId,
    subgroupId: row.subgroupId,
    membershipStatus: row.membershipStatus,
    isCreator: row.membershipStatus === creatorStatus,
  };
}
