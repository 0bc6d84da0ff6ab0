import { type Db, prepared } from '../../services/sqlite';
import { chatMatches, searchPatterns } from './list-conditions';

/** With more finds than this, walking a list in its order soon meets a page of them. */
const FEW_CHATS = 300;

const selectNamedChats = `SELECT c.chat_id AS chatId FROM td_chats c INDEXED BY td_chats_search
  WHERE ${chatMatches.sql} LIMIT ${FEW_CHATS + 1}`;

/** The ids of the chats that the typed text finds by title or username, in no order; null where there are many. */
export function findFewNamedChats(db: Db, query: string): string[] | null {
  const rows = prepared<{ chatId: string }>(db, selectNamedChats).all(searchPatterns(query));
  return rows.length > FEW_CHATS ? null : rows.map(({ chatId }) => chatId);
}
