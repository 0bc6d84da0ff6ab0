import { type Db, prepared } from '../../services/sqlite';
import { anyOf, nameMatches, searchPatterns, usernameMatches } from './list-conditions';

/** With more finds than this, walking a list in its order soon meets a page of them. */
const fewChats = 300;

/**
 * Finds what `chatMatches` finds, for statements that look at every chat: the usernames are searched once before,
 * instead of looked up for each chat.
 */
export const isNamedChat = anyOf(
  nameMatches('c.title'),
  `c.peer_user_id IN (SELECT user_id FROM td_users WHERE ${usernameMatches('username')})`,
  `c.supergroup_id IN (SELECT supergroup_id FROM td_supergroups WHERE ${usernameMatches('username')})`,
);

const selectNamedChats = `SELECT c.chat_id AS chatId FROM td_chats c WHERE ${isNamedChat} LIMIT ${fewChats + 1}`;

/** The ids of the chats that the typed text finds by title or username, in no order; null where there are many. */
export function findFewNamedChats(db: Db, query: string): string[] | null {
  const rows = prepared<{ chatId: string }>(db, selectNamedChats).all(searchPatterns(query));
  return rows.length > fewChats ? null : rows.map(({ chatId }) => chatId);
}
