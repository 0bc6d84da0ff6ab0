import { type Db, prepared, visibleContactsSql } from '../../services/sqlite';
import type {
  ChatListCursor,
  ChatListFilters,
  ChatListRequest,
  ChatSearchItem,
  ChatSummary,
  ContactDisplay,
  SubgroupCount,
  TelegramEntitySearchItem,
  UserSummary,
} from '../../shared/telegram-records';
import { parseChatListKey } from '../mirror/chat-lists';
import { createTdUsersRepository } from '../mirror/users-repository';
import { loadChatSummariesByIds, withPlaceholderTitles } from './chat-summaries';
import {
  anyOf,
  chatMatches,
  cursorParameters,
  isAvailable,
  joinsOf,
  nameMatches,
  narrowingConditions,
  type RowsRequest,
  searchPatterns,
  sqlOf,
  usernameMatches,
} from './list-conditions';

/** A chat of the workspace's view, or a person without one. */
export interface WorkspaceRow extends ChatListCursor {
  /** Of a person without a chat, whose user id then stands for the chat's; else null. */
  personId: string | null;
  /** How the contact directory names the person, as the JSON text of a `ContactDisplay`. */
  contactJson: string | null;
}

/** Below any key that a chat can have: people without a chat come last. */
const personOrderKey = '-1';

/**
 * The chats and people of one workspace: pinned chats first, then in the list's order. In the main list, chats
 * without a place there follow by their last message, and people without a chat come last.
 */
export function queryChatListItems(db: Db, viewerId: string | null, request: RowsRequest): WorkspaceRow[] {
  const parameters = parametersOf(request, viewerId);
  // People are only looked for when the chats do not fill the page.
  const chats =
    request.cursor?.orderKey === personOrderKey
      ? []
      : prepared<WorkspaceRow>(db, chatsSql(request)).all(parameters);
  const limit = request.limit - chats.length;
  if (limit === 0 || !admitsPeople(request)) return chats;
  return [...chats, ...prepared<WorkspaceRow>(db, peopleSql(request)).all({ ...parameters, limit })];
}

/** How many chats and contacts of the workspace are in each subgroup, under the request's other conditions. */
export function countWorkspaceSubgroups(
  db: Db,
  viewerId: string | null,
  request: Pick<ChatListRequest, 'listKey' | 'filters'>,
): SubgroupCount[] {
  const people = admitsPeople(request)
    ? `UNION ALL SELECT w.subgroup_id, w.user_id ${fromPeople(request)}`
    : '';
  return prepared<SubgroupCount>(
    db,
    `${workspaceTables('contacts')}
     SELECT subgroup_id AS subgroupId, COUNT(DISTINCT chat_id) AS count
     FROM (SELECT w.subgroup_id, w.chat_id ${fromChats(request)} ${people})
     GROUP BY subgroup_id`,
  ).all(parametersOf({ ...request, limit: 0 }, viewerId));
}

type Narrowing = Omit<RowsRequest, 'limit'>;

function parametersOf({ listKey, filters, query, cursor, limit }: RowsRequest, viewerId: string | null) {
  return {
    ...parseChatListKey(listKey),
    workspaceId: filters?.workspaceId,
    subgroupId: filters?.subgroupId ?? null,
    classification: filters?.classification,
    openChatId: filters?.openChatId,
    viewerId,
    ...searchPatterns(query ?? ''),
    ...cursorParameters(cursor),
    limit,
  };
}

/** People without a chat stand in the main list only, and meet few conditions. */
function admitsPeople(request: Narrowing): boolean {
  return (
    parseChatListKey(request.listKey).listKind === 'main' &&
    narrowingConditions(request).every((condition) => condition.admitsPeople)
  );
}

/** Finds it in the names of a workspace's person: the user `u`, and the contact that the row `w` carries. */
const personMatches = anyOf(
  usernameMatches('u.username'),
  nameMatches("trim(COALESCE(u.first_name, '') || ' ' || COALESCE(u.last_name, ''))"),
  nameMatches("w.contact_json ->> 'name'"),
  usernameMatches("w.contact_json ->> 'username'"),
);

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
    visible_contacts AS MATERIALIZED (${visibleContactsSql}),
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
function sharedConditions({ filters }: { filters?: ChatListFilters }): string[] {
  const { subgroupId, classification } = filters ?? {};
  return [
    ...(subgroupId === undefined ? [] : ['w.subgroup_id IS @subgroupId']),
    ...(classification ? ['w.classification = @classification'] : []),
  ];
}

function fromChats(request: Narrowing): string {
  const isMainList = parseChatListKey(request.listKey).listKind === 'main';
  const search = request.query
    ? { sql: anyOf(chatMatches.sql, personMatches), joins: ['user' as const] }
    : null;
  const conditions = [...narrowingConditions(request), ...(search ? [search] : [])];
  return `
    FROM workspace_chats w
      LEFT JOIN td_chats c ON c.chat_id = w.chat_id
      ${isMainList ? 'LEFT JOIN' : 'JOIN'} td_chat_positions p
        ON p.chat_id = w.chat_id AND p.list_kind = @listKind AND p.folder_id = @folderId
      ${joinsOf(conditions)}
    WHERE ${sqlOf([isAvailable, ...sharedConditions(request), ...conditions])}`;
}

/** A chat that the workspace holds twice is one row. */
function chatsSql(request: Narrowing): string {
  const rows = `
    SELECT w.chat_id, CAST(w.chat_id AS INTEGER) AS chat_number, MAX(w.contact_json) AS contact_json,
      COALESCE(p.is_pinned, 0) AS is_pinned, COALESCE(p.sort_key, c.last_message_date, 0) AS sort_key
    ${fromChats(request)}
    GROUP BY w.chat_id`;
  return `${tablesFor(request)}
    SELECT chat_id AS chatId, NULL AS personId, contact_json AS contactJson, is_pinned AS isPinned,
      CAST(sort_key AS TEXT) AS orderKey
    FROM (${rows})
    ${request.cursor ? 'WHERE (is_pinned, sort_key, chat_number) < (@cursorPinned, @cursorKey, @cursorChat)' : ''}
    ORDER BY is_pinned DESC, sort_key DESC, chat_number DESC
    LIMIT @limit`;
}

/** People whom the workspace view can name and who have no private chat with the viewer. */
function fromPeople(request: Narrowing): string {
  return `
    FROM person_sections w JOIN td_users u ON u.user_id = w.user_id
    WHERE ${sqlOf([
      'w.user_id IS NOT @viewerId',
      "NOT EXISTS (SELECT 1 FROM td_chats c WHERE c.chat_id = w.user_id AND c.type = 'chatTypePrivate')",
      `trim(COALESCE(u.first_name, '') || COALESCE(u.last_name, '') || COALESCE(u.username, '')
        || COALESCE(w.contact_json ->> 'name', '') || COALESCE(w.contact_json ->> 'username', '')) <> ''`,
      ...sharedConditions(request),
      request.query && personMatches,
    ])}`;
}

function peopleSql(request: Narrowing): string {
  return `${tablesFor(request)}
    SELECT w.user_id AS chatId, w.user_id AS personId, w.contact_json AS contactJson, 0 AS isPinned,
      '${personOrderKey}' AS orderKey
    ${fromPeople(request)}
      ${request.cursor ? `AND (0, ${personOrderKey}, CAST(w.user_id AS INTEGER)) < (@cursorPinned, @cursorKey, @cursorChat)` : ''}
    ORDER BY CAST(w.user_id AS INTEGER) DESC
    LIMIT @limit`;
}

/** Every row as an item: a chat with its summary, or a person with what is known of them. */
export function toChatListItems(db: Db, rows: readonly WorkspaceRow[]): TelegramEntitySearchItem[] {
  const chatIds = rows.filter((row) => !row.personId).map((row) => row.chatId);
  const chats = new Map(
    withPlaceholderTitles(chatIds, loadChatSummariesByIds(db, chatIds)).map((chat) => [chat.chatId, chat]),
  );
  const userIds = rows.flatMap((row) => row.personId ?? []);
  const users = new Map(
    createTdUsersRepository(db)
      .listByIds(userIds)
      .map((user) => [user.userId, user]),
  );
  const found = { source: 'local_projection', matchReason: 'title', rank: 0 } as const;

  return rows.map((row): TelegramEntitySearchItem => {
    const chat = chats.get(row.chatId);
    if (chat) {
      return { entityType: 'chat', chatSubtype: subtypeOf(chat), chatId: row.chatId, chat, ...found };
    }
    return {
      entityType: 'user',
      userId: row.chatId,
      user: users.get(row.chatId) ?? unknownUser(row.chatId),
      ...(row.contactJson && { contactDisplay: JSON.parse(row.contactJson) as ContactDisplay }),
      ...found,
    };
  });
}

function subtypeOf({ chatType, chatTypeMeta }: ChatSummary): ChatSearchItem['chatSubtype'] {
  if (chatType === 'chatTypePrivate' || chatType === 'chatTypeSecret') return 'private';
  return chatTypeMeta?.isChannel ? 'channel' : 'group';
}

function unknownUser(userId: string): UserSummary {
  return {
    userId,
    firstName: null,
    lastName: null,
    username: null,
    phoneNumber: null,
    avatarSmallFileId: null,
    avatarSmallLocalPath: null,
    isContact: null,
    rawJson: null,
    updatedAt: 0,
  };
}
