/*
 * Answers the page's chat lists and searches from the mirror and picks the reader for each
 * request. Plain and category lists go through `readChatList`, workspace views through
 * `queryChatListItems`, and title searches and unnarrowed searches of all chats use the statements
 * at the end. Those statements yield just ids, which are then loaded as summaries in the same
 * order. Nothing is remembered between calls: a list continues solely by the cursor that the
 * caller sends back.
 */
import { clampLimit, type Db, prepared, readPage } from '../../services/sqlite';
import type {
  ChatListCursor,
  ChatListFilters,
  ChatListPage,
  ChatListRequest,
  ChatSummary,
  SubgroupCount,
  TelegramEntitySearchItem,
} from '../../shared/telegram-records';
import { parseChatListKey } from '../mirror/chat-lists';
import { readChatList } from './chat-list';
import { loadChatSummariesByIds } from './chat-summaries';
import { chatMatches, isAvailable, searchPatterns, titleMatches } from './list-conditions';
import { findFewNamedChats } from './named-chats';
import {
  countWorkspaceSubgroups,
  queryChatListItems,
  toChatListItems,
  type WorkspaceRow,
} from './workspace-view';

const listLimits = [50, 200] as const;
const searchLimits = [25, 100] as const;
const workspaceSearchLimits = [40, 100] as const;

/**
 * Has no cursor, as a search returns a single batch. Without a list key it covers all chats.
 */
export interface LocalSearchRequest extends Omit<ChatListRequest, 'listKey' | 'cursor'> {
  query: string;
  /** "all" searches every chat. */
  listKey?: ChatListRequest['listKey'] | 'all';
}

/** What the page's lists and searches read of the mirror. Hidden everywhere: chats that the account cannot open. */
export interface ChatListQueries {
  /**
   * A page may hold fewer items than its limit and still have a next cursor. `workspaceItems` is
   * set for a workspace's view alone.
   */
  listChats(request: ChatListRequest): ChatListPage;
  getChatSummaries(request: { chatIds: readonly (string | number)[] }): { items: ChatSummary[] };
  /** Finds chats by part of their title, in one list or in all. */
  searchChats(request: { query: string; scope?: string; limit?: number }): { items: ChatSummary[] };
  /** Finds chats by part of their title or username. */
  searchTelegramLocalChats(request: LocalSearchRequest): ChatSummary[];
  /** Finds chats and people of a workspace. */
  searchWorkspaceItems(request: ChatListRequest): TelegramEntitySearchItem[];
  /**
   * Throws without a workspace. A subgroup in the filters is ignored.
   */
  getWorkspaceSubgroupCounts(request: Pick<ChatListRequest, 'listKey' | 'filters'>): {
    items: SubgroupCount[];
  };
}

/** `viewerId` is the signed-in Telegram user: it selects the contacts of a workspace's view. */
export function createChatListQueries(db: Db, viewerId: string | null = null): ChatListQueries {
  const summariesOf = (rows: readonly { chat_id: string }[]) =>
    loadChatSummariesByIds(
      db,
      rows.map((row) => row.chat_id),
    );

  return {
    listChats(request) {
      const limit = clampLimit(request.limit, ...listLimits);
      // `readPage` decides how many rows to fetch, so its count has to replace the limit of the
      // request.
      const withLimit = (rowCount: number) => ({ ...request, limit: rowCount });
      if (!request.filters?.workspaceId) {
        // A kind or text narrows a category, never the whole list.
        const whole = isNarrowed(request.filters) ? {} : { kind: undefined, query: undefined };
        // Repetitions must go, since each id is joined to its place and would list the chat twice.
        // An empty array finds nothing, while an absent one sets no restriction.
        const among = request.among && [...new Set(request.among.map(String))];
        const { rows, hasMore } = readPage(limit, (rowCount) =>
          readChatList(db, { ...withLimit(rowCount), ...whole }, among),
        );
        const items = rows.flatMap((row) => row.chat ?? []);
        // Taken from the last place, not the last item. If a page of two ends with a place whose
        // chat is still to come, it returns one item, and the next page starts after that place.
        return { items, nextCursor: (hasMore && rows.at(-1)?.place) || null };
      }
      const { rows, hasMore } = readPage(limit, (rowCount) =>
        queryChatListItems(db, viewerId, withLimit(rowCount)),
      );
      const workspaceItems = toChatListItems(db, rows);
      // People of the workspace are dropped here but remain in `workspaceItems`.
      const items = workspaceItems.flatMap((item) => (item.entityType === 'chat' ? item.chat : []));
      return { items, nextCursor: hasMore ? cursorOf(rows.at(-1)) : null, workspaceItems };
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
      // Reads the chats themselves and not their places, so it also finds chats that are in no
      // list.
      if (listKey === 'all' && !isNarrowed(request.filters)) {
        return summariesOf(
          prepared<{ chat_id: string }>(db, searchAllChats).all({ ...searchPatterns(query), limit }),
        );
      }
      // The readers below need one particular list, so a narrowed search of "all" becomes a search
      // of the main list.
      const search = { ...request, query, listKey: listKey === 'all' ? ('main' as const) : listKey, limit };
      return request.filters?.workspaceId
        ? loadChatSummariesByIds(
            db,
            queryChatListItems(db, viewerId, search).map((row) => row.chatId),
          )
        : readChatList(db, search, findFewNamedChats(db, query)).flatMap((row) => row.chat ?? []);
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
      // The chosen subgroup is removed after the spread, so the counts are not confined to the one
      // that is open.
      return {
        items: countWorkspaceSubgroups(db, viewerId, {
          listKey,
          filters: { ...filters, subgroupId: undefined },
        }),
      };
    },
  };
}

/**
 * For workspace rows; the rows of `readChatList` carry their place ready-made. Without a last row
 * there is no cursor.
 */
function cursorOf(last: WorkspaceRow | undefined): ChatListCursor | null {
  return last ? { isPinned: last.isPinned, orderKey: last.orderKey, chatId: last.chatId } : null;
}

/** Whether the filters ask for more than one whole chat list. */
function isNarrowed(filters: ChatListFilters | undefined): boolean {
  return Boolean(filters?.workspaceId) || (filters?.category ?? 'all') !== 'all';
}

/**
 * Chats without a message date come last, as SQLite sorts NULL lowest. Ids are stored as text, so
 * the cast is what puts 10 before 9 on equal dates.
 */
const newestFirst = 'ORDER BY c.last_message_date DESC, CAST(c.chat_id AS INTEGER) DESC LIMIT @limit';

const searchAllTitles = `
  SELECT c.chat_id FROM td_chats c WHERE ${isAvailable} AND ${titleMatches} ${newestFirst}`;

/**
 * Joins from the places, so a chat without a place in the list is not found, and the order is the
 * list's own with pinned chats first.
 */
const searchListTitles = `
  SELECT c.chat_id FROM td_chat_positions p JOIN td_chats c ON c.chat_id = p.chat_id
  WHERE p.list_kind = @listKind AND p.folder_id = @folderId AND ${isAvailable} AND ${titleMatches}
  ORDER BY p.is_pinned DESC, p.sort_key DESC, p.chat_number DESC LIMIT @limit`;

/**
 * Differs from `searchAllTitles` in its condition alone, which matches usernames too.
 */
const searchAllChats = `
  SELECT c.chat_id FROM td_chats c WHERE ${isAvailable} AND ${chatMatches.sql} ${newestFirst}`;
