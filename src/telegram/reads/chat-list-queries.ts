import { clampLimit, type Db, prepared, readPage } from '../../services/sqlite';
import type {
  ChatListFilters,
  ChatListPage,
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
  type ChatListRow,
  chatMatches,
  countWorkspaceSubgroups,
  cursorParameters,
  type FilteredListRequest,
  isAvailable,
  joinsOf,
  nameMatches,
  queryChatListItems,
  searchPatterns,
} from './filtered-chat-list';

const listLimits = [50, 200] as const;
const searchLimits = [25, 100] as const;
const workspaceSearchLimits = [40, 100] as const;

export interface LocalSearchRequest extends Omit<ChatListRequest, 'listKey' | 'cursor'> {
  query: string;
  /** "all" searches every chat. */
  listKey?: ChatListRequest['listKey'] | 'all';
}

/** What the page's lists and searches read of the mirror. Hidden everywhere: chats that the account cannot open. */
export interface ChatListQueries {
  listChats(request: ChatListRequest): ChatListPage;
  getChatSummaries(request: { chatIds: readonly (string | number)[] }): { items: ChatSummary[] };
  /** Finds chats by part of their title, in one list or in all. */
  searchChats(request: { query: string; scope?: string; limit?: number }): { items: ChatSummary[] };
  /** Finds chats by part of their title or username. */
  searchTelegramLocalChats(request: LocalSearchRequest): ChatSummary[];
  /** Finds chats and people of a workspace. */
  searchWorkspaceItems(request: ChatListRequest): TelegramEntitySearchItem[];
  getWorkspaceSubgroupCounts(request: Pick<ChatListRequest, 'listKey' | 'filters'>): {
    items: SubgroupCount[];
  };
}

/** `viewerId` is the signed-in Telegram user: it selects the contacts of a workspace's view. */
export function createChatListQueries(db: Db, viewerId: string | null = null): ChatListQueries {
  const idsOf = (rows: readonly { chat_id: string }[]) => rows.map((row) => row.chat_id);
  const summariesOf = (rows: readonly { chat_id: string }[]) => loadChatSummariesByIds(db, idsOf(rows));

  return {
    listChats(request) {
      const isWorkspace = Boolean(request.filters?.workspaceId);
      const { rows, hasMore } = readPage(clampLimit(request.limit, ...listLimits), (limit) =>
        isNarrowed(request.filters)
          ? queryChatListItems(db, viewerId, { ...request, limit })
          : readPlainList(db, { ...request, limit }),
      );
      const last = hasMore ? rows.at(-1) : undefined;
      const nextCursor = last
        ? {
            isPinned: last.is_pinned ? (1 as const) : (0 as const),
            orderKey: last.sort_key,
            chatId: last.chat_id,
          }
        : null;
      if (!isWorkspace) return { items: summariesOf(rows), nextCursor };
      const workspaceItems = toChatListItems(db, rows);
      const items = workspaceItems.flatMap((item) => (item.entityType === 'chat' ? item.chat : []));
      return { items, nextCursor, workspaceItems };
    },

    getChatSummaries: ({ chatIds }) => ({
      items: loadChatSummariesByIds(db, [...new Set(chatIds.map(String))]),
    }),

    searchChats(request) {
      const query = request.query.trim();
      if (!query) return { items: [] };
      const isEverywhere = !request.scope || request.scope === 'all';
      const search = prepared<{ chat_id: string }>(db, isEverywhere ? searchAllTitles : searchListTitles);
      return {
        items: summariesOf(
          search.all({
            ...parseChatListKey(request.scope),
            ...searchPatterns(query),
            limit: clampLimit(request.limit, ...searchLimits),
          }),
        ),
      };
    },

    searchTelegramLocalChats({ listKey = 'all', ...request }) {
      const query = request.query.trim();
      if (!query) return [];
      const limit = clampLimit(request.limit, ...searchLimits);
      if (listKey === 'all' && !isNarrowed(request.filters)) {
        return summariesOf(
          prepared<{ chat_id: string }>(db, searchAllChats).all({ ...searchPatterns(query), limit }),
        );
      }
      const list = listKey === 'all' ? 'main' : listKey;
      return summariesOf(queryChatListItems(db, viewerId, { ...request, query, listKey: list, limit }));
    },

    searchWorkspaceItems: ({ listKey, filters, kind, query, limit }) =>
      toChatListItems(
        db,
        queryChatListItems(db, viewerId, {
          listKey,
          filters,
          kind,
          query,
          limit: clampLimit(limit, ...workspaceSearchLimits),
        }),
      ),

    getWorkspaceSubgroupCounts({ listKey, filters }) {
      if (!filters?.workspaceId) throw new Error('Workspace is required');
      return {
        items: countWorkspaceSubgroups(db, viewerId, {
          listKey,
          filters: { ...filters, subgroupId: undefined },
        }),
      };
    },
  };
}

/** Whether the filters ask for more than one whole chat list. */
function isNarrowed(filters: ChatListFilters | undefined): boolean {
  return Boolean(filters?.workspaceId) || (filters?.category ?? 'all') !== 'all';
}

/** One page of a whole list; it runs on the list's index alone, wherever the page begins. */
const plainListSql = (continues: boolean) => `
  SELECT p.chat_id, NULL AS person_id, NULL AS contact_json, p.is_pinned,
    CAST(COALESCE(p.sort_key, 0) AS TEXT) AS sort_key
  FROM td_chat_positions p LEFT JOIN td_chats c ON c.chat_id = p.chat_id
  WHERE p.list_kind = @listKind AND p.folder_id = @folderId AND ${isAvailable}
    ${continues ? 'AND (p.is_pinned, p.sort_key, p.chat_number) < (@cursorPinned, @cursorKey, @cursorChat)' : ''}
  ORDER BY p.is_pinned DESC, p.sort_key DESC, p.chat_number DESC
  LIMIT @limit`;
const firstPage = plainListSql(false);
const laterPage = plainListSql(true);

function readPlainList(db: Db, { listKey, cursor, limit }: FilteredListRequest): ChatListRow[] {
  return prepared<ChatListRow>(db, cursor ? laterPage : firstPage).all({
    ...parseChatListKey(listKey),
    ...cursorParameters(cursor),
    limit,
  });
}

const newestFirst = 'ORDER BY c.last_message_date DESC, CAST(c.chat_id AS INTEGER) DESC LIMIT @limit';

const searchAllTitles = `
  SELECT c.chat_id FROM td_chats c WHERE ${isAvailable} AND ${nameMatches('c.title')} ${newestFirst}`;

const searchListTitles = `
  SELECT c.chat_id FROM td_chat_positions p JOIN td_chats c ON c.chat_id = p.chat_id
  WHERE p.list_kind = @listKind AND p.folder_id = @folderId AND ${isAvailable} AND ${nameMatches('c.title')}
  ORDER BY p.is_pinned DESC, p.sort_key DESC, p.chat_number DESC LIMIT @limit`;

const searchAllChats = `
  SELECT c.chat_id FROM td_chats c ${joinsOf([chatMatches])}
  WHERE ${isAvailable} AND ${chatMatches.sql} ${newestFirst}`;

/** Every row as an item: a chat with its summary, or a person with what is known of them. */
function toChatListItems(db: Db, rows: readonly ChatListRow[]): TelegramEntitySearchItem[] {
  const chatIds = rows.filter((row) => !row.person_id).map((row) => row.chat_id);
  const chats = new Map(
    withPlaceholderTitles(chatIds, loadChatSummariesByIds(db, chatIds)).map((chat) => [chat.chatId, chat]),
  );
  const userIds = rows.flatMap((row) => row.person_id ?? []);
  const users = new Map(
    createTdUsersRepository(db)
      .listByIds(userIds)
      .map((user) => [user.userId, user]),
  );
  const found = { source: 'local_projection', matchReason: 'title', rank: 0 } as const;

  return rows.map((row): TelegramEntitySearchItem => {
    const chat = chats.get(row.chat_id);
    if (chat) {
      return { entityType: 'chat', chatSubtype: subtypeOf(chat), chatId: row.chat_id, chat, ...found };
    }
    return {
      entityType: 'user',
      userId: row.chat_id,
      user: users.get(row.chat_id) ?? unknownUser(row.chat_id),
      ...(row.contact_json && { contactDisplay: JSON.parse(row.contact_json) as ContactDisplay }),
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
