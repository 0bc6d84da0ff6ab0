import { containsPattern, type Db, prepared } from '../../services/sqlite';
import type {
  ChatListCursor,
  ChatListFilters,
  ChatListRequest,
  SubgroupCount,
} from '../../shared/telegram-records';
import { parseChatListKey } from '../mirror/chat-lists';
import { orderToInteger } from '../mirror/chat-positions-repository';
import { joinSupergroup, topicsUnreadCount } from './chat-summaries';

/** One row of a chat list: a chat, or in a workspace's view a person without one. */
export interface ChatListRow {
  /** The person's user id where there is no chat. */
  chat_id: string;
  person_id: string | null;
  /** How the contact directory names the person, as the JSON text of a `ContactDisplay`. */
  contact_json: string | null;
  is_pinned: number;
  /** A 64-bit integer as text. */
  sort_key: string;
}

export interface FilteredListRequest extends Omit<ChatListRequest, 'limit'> {
  /** The number of rows. */
  limit: number;
}

/** A condition on the chat `c`, with what it needs joined, and whether a person without a chat meets it. */
interface Condition {
  sql: string;
  joins?: readonly (keyof typeof chatJoins)[];
  admitsPeople?: boolean;
}

const chatJoins = {
  user: 'LEFT JOIN td_users u ON u.user_id = c.peer_user_id',
  supergroup: joinSupergroup,
} as const;

const privateChats: Condition = {
  sql: "c.type IN ('chatTypePrivate', 'chatTypeSecret')",
  admitsPeople: true,
};
const groupChats: Condition = {
  sql: "(c.type = 'chatTypeBasicGroup' OR (c.type = 'chatTypeSupergroup' AND COALESCE(c.is_channel, 0) = 0))",
};
const channels: Condition = { sql: "c.type = 'chatTypeSupergroup' AND c.is_channel = 1" };

/** Categories and kinds without an entry narrow nothing. */
const categoryConditions: Record<string, Condition | undefined> = {
  direct_messages: privateChats,
  group_chats: groupChats,
  channels,
  bots: { sql: "c.type = 'chatTypePrivate' AND u.is_bot = 1", joins: ['user'] },
  unread: {
    sql: `(c.is_marked_as_unread = 1 OR COALESCE(${topicsUnreadCount}, c.unread_count, 0) > 0)`,
    joins: ['supergroup'],
  },
};
const kindConditions: Record<string, Condition | undefined> = {
  private: privateChats,
  group: groupChats,
  channel: channels,
};

export const nameMatches = (name: string) => `fold(${name}) LIKE @pattern ESCAPE '\\'`;
/** Usernames are plain ASCII, whose letter case LIKE ignores by itself. */
const usernameMatches = (username: string) => `${username} LIKE @usernamePattern ESCAPE '\\'`;
const anyOf = (...conditions: string[]) => `(${conditions.join(' OR ')})`;

/** Finds the typed text in a chat's title, or in the username of its user or supergroup. */
export const chatMatches: Condition = {
  sql: anyOf(nameMatches('c.title'), usernameMatches('u.username'), usernameMatches('sg.username')),
  joins: ['user', 'supergroup'],
};
/** Finds it in the names of a workspace's person: the user `u`, and the contact that the row `w` carries. */
const personMatches = anyOf(
  usernameMatches('u.username'),
  nameMatches("trim(COALESCE(u.first_name, '') || ' ' || COALESCE(u.last_name, ''))"),
  nameMatches("w.contact_json ->> 'name'"),
  usernameMatches("w.contact_json ->> 'username'"),
);

/** The patterns of a typed text: anywhere in a name and, without its at signs, anywhere in a username. */
export function searchPatterns(query: string) {
  return { pattern: containsPattern(query), usernamePattern: containsPattern(query.replace(/^@+/, '')) };
}

export const isAvailable = "c.access_state IS NOT 'unavailable'";

/** Below any key that a chat can have: people without a chat come last. */
const personSortKey = '-1';

/** The rows of a narrowed chat list or of a workspace's view, pinned ones first, then in the list's order. */
export function queryChatListItems(
  db: Db,
  viewerId: string | null,
  request: FilteredListRequest,
): ChatListRow[] {
  const parameters = parametersOf(request, viewerId);
  if (!request.filters?.workspaceId) return prepared<ChatListRow>(db, chatListSql(request)).all(parameters);

  // People are only looked for when the chats do not fill the page.
  const chats =
    request.cursor?.orderKey === personSortKey
      ? []
      : prepared<ChatListRow>(db, workspaceChatsSql(request)).all(parameters);
  const limit = request.limit - chats.length;
  if (limit === 0 || !admitsPeople(request)) return chats;
  return [...chats, ...prepared<ChatListRow>(db, workspacePeopleSql(request)).all({ ...parameters, limit })];
}

/** How many chats and contacts of the workspace are in each subgroup, under the request's other conditions. */
export function countWorkspaceSubgroups(
  db: Db,
  viewerId: string | null,
  request: Pick<ChatListRequest, 'listKey' | 'filters'>,
): SubgroupCount[] {
  const people = admitsPeople(request)
    ? `UNION ALL SELECT w.subgroup_id, w.user_id ${fromWorkspacePeople(request)}`
    : '';
  return prepared<SubgroupCount>(
    db,
    `${workspaceTables('contacts')}
     SELECT subgroup_id AS subgroupId, COUNT(DISTINCT chat_id) AS count
     FROM (SELECT w.subgroup_id, w.chat_id ${fromWorkspaceChats(request)} ${people})
     GROUP BY subgroup_id`,
  ).all(parametersOf({ ...request, limit: 0 }, viewerId));
}

type Narrowing = Pick<FilteredListRequest, 'listKey' | 'filters' | 'kind' | 'query' | 'cursor'>;

function parametersOf(
  { listKey, filters, query, cursor, limit }: FilteredListRequest,
  viewerId: string | null,
) {
  return {
    ...parseChatListKey(listKey),
    workspaceId: filters?.workspaceId,
    subgroupId: filters?.subgroupId ?? null,
    classification: filters?.classification,
    viewerId,
    ...searchPatterns(query ?? ''),
    ...cursorParameters(cursor),
    limit,
  };
}

/** As integers, because only these reach all columns of the list's index. */
export function cursorParameters(cursor: ChatListCursor | null | undefined) {
  return {
    cursorPinned: cursor?.isPinned ?? 0,
    cursorKey: orderToInteger(cursor?.orderKey),
    cursorChat: orderToInteger(cursor?.chatId),
  };
}

function narrowingConditions({ filters, kind }: Narrowing): Condition[] {
  return [categoryConditions[filters?.category ?? ''], kindConditions[kind ?? '']].filter(
    (condition) => condition !== undefined,
  );
}

/** People without a chat stand in the main list only, and meet few conditions. */
function admitsPeople(request: Narrowing): boolean {
  return (
    parseChatListKey(request.listKey).listKind === 'main' &&
    narrowingConditions(request).every((condition) => condition.admitsPeople)
  );
}

export function joinsOf(conditions: readonly Condition[]): string {
  const needed = new Set(conditions.flatMap((condition) => condition.joins ?? []));
  return [...needed].map((join) => chatJoins[join]).join('\n');
}

const sqlOf = (conditions: readonly (Condition | string | null | undefined)[]) =>
  conditions
    .flatMap((condition) => (typeof condition === 'string' ? condition || [] : (condition?.sql ?? [])))
    .join(' AND ');

function chatListSql(request: Narrowing): string {
  const conditions = [...narrowingConditions(request), ...(request.query ? [chatMatches] : [])];
  return `
    SELECT c.chat_id, NULL AS person_id, NULL AS contact_json, p.is_pinned, CAST(p.sort_key AS TEXT) AS sort_key
    FROM td_chat_positions p JOIN td_chats c ON c.chat_id = p.chat_id ${joinsOf(conditions)}
    WHERE ${sqlOf([
      'p.list_kind = @listKind AND p.folder_id = @folderId',
      isAvailable,
      ...conditions,
      request.cursor && '(p.is_pinned, p.sort_key, p.chat_number) < (@cursorPinned, @cursorKey, @cursorChat)',
    ])}
    ORDER BY p.is_pinned DESC, p.sort_key DESC, p.chat_number DESC
    LIMIT @limit`;
}

// The workspace's view ---------------------------------------------------------------------------------------

/**
 * The tables that the view is put together from: `workspace_chats`, the chats that the workspace has onboarded and
 * the private chats of its people, and `person_sections`, its people. Everybody is a member or a contact that the
 * viewer may see; contacts alone are in subgroups, so a request about subgroups leaves the members out.
 */
function workspaceTables(people: 'everybody' | 'contacts'): string {
  return `
    WITH workspace_members AS MATERIALIZED (
      SELECT DISTINCT telegramUserId AS user_id FROM memberships
      WHERE organizationId = @workspaceId AND entityType = 'organization' AND entityId = @workspaceId
        AND status = 'active' AND invitationStatus IN ('accepted', 'pending') AND telegramUserId IS NOT NULL
    ),
    visible_contacts AS MATERIALIZED (
      SELECT contact_id, contact.telegram_user_id AS user_id, contact.name, contact.username, subgroup.id AS subgroup_id
      FROM workspace_contacts contact
        JOIN workspace_contact_lifecycle lifecycle USING (viewer_id, organization_id, contact_id)
        JOIN workspace_contact_access_paths access USING (viewer_id, organization_id, contact_id)
        LEFT JOIN workspace_contact_subgroups placed USING (viewer_id, organization_id, contact_id)
        LEFT JOIN subgroups subgroup
          ON subgroup.id = placed.subgroup_id AND subgroup.organizationId = @workspaceId AND subgroup.status = 'active'
      WHERE viewer_id = @viewerId AND organization_id = @workspaceId AND lifecycle.status = 'active'
        AND (access.workspace_granted = 1 OR access.viewer_granted = 1)
        AND CASE WHEN json_valid(capabilities_json) THEN json_extract(capabilities_json, '$.canView') END = 1
    ),
    contact_people AS MATERIALIZED (
      -- With MIN, SQLite takes the other columns from the row of the smallest id.
      SELECT user_id, subgroup_id, json_object('name', name, 'username', username) AS contact_json,
        MIN(contact_id)
      FROM visible_contacts
      WHERE user_id NOT IN (SELECT user_id FROM workspace_members)
      GROUP BY user_id
    ),
    person_sections AS (
      ${
        people === 'contacts'
          ? "SELECT user_id, subgroup_id, contact_json, 'external' AS classification FROM contact_people"
          : `SELECT user_id, NULL AS subgroup_id, NULL AS contact_json, 'internal' AS classification
             FROM workspace_members
             UNION ALL SELECT user_id, NULL, contact_json, 'external' FROM contact_people`
      }
    ),
    workspace_chats AS (
      SELECT gc.telegramChatId AS chat_id, subgroup.id AS subgroup_id, NULL AS contact_json, gc.type AS classification
      FROM group_chats gc
        LEFT JOIN subgroups subgroup
          ON subgroup.id = gc.subgroupId AND subgroup.organizationId = @workspaceId AND subgroup.status = 'active'
      WHERE gc.organizationId = @workspaceId AND gc.status = 'active'
      UNION ALL
      SELECT person.user_id, person.subgroup_id, person.contact_json, person.classification
      FROM person_sections person
        JOIN td_chats private ON private.chat_id = person.user_id AND private.type = 'chatTypePrivate'
      WHERE person.user_id IS NOT @viewerId
    )`;
}

const tablesFor = ({ filters }: Narrowing) =>
  workspaceTables(filters?.subgroupId === undefined ? 'everybody' : 'contacts');

/** What a workspace's view asks of chats and people alike. */
function workspaceConditions({ filters }: { filters?: ChatListFilters }): string[] {
  const { subgroupId, classification } = filters ?? {};
  return [
    ...(subgroupId === undefined ? [] : ['w.subgroup_id IS @subgroupId']),
    ...(classification ? ['w.classification = @classification'] : []),
  ];
}

function fromWorkspaceChats(request: Narrowing): string {
  const isMainList = parseChatListKey(request.listKey).listKind === 'main';
  const search = request.query ? { ...chatMatches, sql: anyOf(chatMatches.sql, personMatches) } : null;
  const conditions = [...narrowingConditions(request), ...(search ? [search] : [])];
  return `
    FROM workspace_chats w
      LEFT JOIN td_chats c ON c.chat_id = w.chat_id
      ${isMainList ? 'LEFT JOIN' : 'JOIN'} td_chat_positions p
        ON p.chat_id = w.chat_id AND p.list_kind = @listKind AND p.folder_id = @folderId
      ${joinsOf(conditions)}
    WHERE ${sqlOf([isAvailable, ...workspaceConditions(request), ...conditions])}`;
}

/** A chat that the workspace holds twice is one row. */
function workspaceChatsSql(request: Narrowing): string {
  const rows = `
    SELECT w.chat_id, CAST(w.chat_id AS INTEGER) AS chat_number, MAX(w.contact_json) AS contact_json,
      COALESCE(p.is_pinned, 0) AS is_pinned, COALESCE(p.sort_key, c.last_message_date, 0) AS sort_key
    ${fromWorkspaceChats(request)}
    GROUP BY w.chat_id`;
  return `${tablesFor(request)}
    SELECT chat_id, NULL AS person_id, contact_json, is_pinned, CAST(sort_key AS TEXT) AS sort_key
    FROM (${rows}) list
    ${request.cursor ? 'WHERE (is_pinned, list.sort_key, chat_number) < (@cursorPinned, @cursorKey, @cursorChat)' : ''}
    ORDER BY is_pinned DESC, list.sort_key DESC, chat_number DESC
    LIMIT @limit`;
}

/** People whom the workspace view can name and who have no private chat with the viewer. */
function fromWorkspacePeople(request: Narrowing): string {
  return `
    FROM person_sections w JOIN td_users u ON u.user_id = w.user_id
    WHERE ${sqlOf([
      'w.user_id IS NOT @viewerId',
      "NOT EXISTS (SELECT 1 FROM td_chats c WHERE c.chat_id = w.user_id AND c.type = 'chatTypePrivate')",
      `trim(COALESCE(u.first_name, '') || COALESCE(u.last_name, '') || COALESCE(u.username, '')
        || COALESCE(w.contact_json ->> 'name', '') || COALESCE(w.contact_json ->> 'username', '')) <> ''`,
      ...workspaceConditions(request),
      request.query && personMatches,
    ])}`;
}

function workspacePeopleSql(request: Narrowing): string {
  return `${tablesFor(request)}
    SELECT w.user_id AS chat_id, w.user_id AS person_id, w.contact_json, 0 AS is_pinned,
      '${personSortKey}' AS sort_key
    ${fromWorkspacePeople(request)}
      ${request.cursor ? `AND (0, ${personSortKey}, CAST(w.user_id AS INTEGER)) < (@cursorPinned, @cursorKey, @cursorChat)` : ''}
    ORDER BY CAST(w.user_id AS INTEGER) DESC
    LIMIT @limit`;
}
