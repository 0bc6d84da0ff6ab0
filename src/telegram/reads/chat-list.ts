import type { Db } from '../../services/sqlite';
import type { ChatListCursor, ChatSummary } from '../../shared/telegram-records';
import { parseChatListKey } from '../mirror/chat-lists';
import { joinGroups, type SummaryRow, summaryColumns, toSummary } from './chat-summaries';
import {
  chatMatches,
  cursorParameters,
  isAvailable,
  joinsOf,
  narrowingConditions,
  type RowsRequest,
  searchPatterns,
  sqlOf,
} from './list-conditions';
import { type ColumnsOf, readRecords } from './read-records';

/** One place in a list. */
export interface ListedChat {
  place: ChatListCursor;
  /** Null while Telegram has sent the place but not yet the chat. */
  chat: ChatSummary | null;
}

interface ListedRow extends Omit<SummaryRow, 'chatId'> {
  /** Null where the chat is not stored. */
  chatId: string | null;
  placeChatId: string;
  placeIsPinned: 0 | 1;
  placeOrderKey: string;
}

const listedColumns: ColumnsOf<ListedRow> = {
  ...summaryColumns,
  placeChatId: 'p.chat_id',
  placeIsPinned: 'p.is_pinned',
  placeOrderKey: 'CAST(COALESCE(p.sort_key, 0) AS TEXT)',
};

/**
 * Reads chats of one list, whole or narrowed: pinned ones first, then in the list's order. One statement walks the
 * list's index from the cursor on and stops at the last row asked for. Of a few known chats it looks up the places.
 */
export function readChatList(
  db: Db,
  request: RowsRequest,
  among: readonly string[] | null = null,
): ListedChat[] {
  const conditions = [...narrowingConditions(request), ...(request.query ? [chatMatches] : [])];
  const rows = readRecords(
    db,
    listedColumns,
    `FROM ${among ? 'json_each(@among) known CROSS JOIN' : ''} td_chat_positions p
       LEFT JOIN td_chats c ON c.chat_id = p.chat_id
       ${joinGroups} ${joinsOf(conditions, ['supergroup'])}
     WHERE ${sqlOf([
       among && 'p.chat_id = known.value',
       'p.list_kind = @listKind AND p.folder_id = @folderId',
       isAvailable,
       ...conditions,
       request.cursor &&
         '(p.is_pinned, p.sort_key, p.chat_number) < (@cursorPinned, @cursorKey, @cursorChat)',
     ])}
     ORDER BY p.is_pinned DESC, p.sort_key DESC, p.chat_number DESC
     LIMIT @limit`,
    [
      {
        ...parseChatListKey(request.listKey),
        ...searchPatterns(request.query ?? ''),
        ...cursorParameters(request.cursor),
        openChatId: request.filters?.openChatId,
        among: among && JSON.stringify(among),
        limit: request.limit,
      },
    ],
  );
  return rows.map((row) => ({
    place: { isPinned: row.placeIsPinned, orderKey: row.placeOrderKey, chatId: row.placeChatId },
    chat: row.chatId === null ? null : toSummary(row as SummaryRow),
  }));
}
