import { containsPattern } from '../../services/sqlite';
import type { ChatListCursor, ChatListRequest } from '../../shared/telegram-records';
import { orderToInteger } from '../mirror/chat-positions-repository';
import { joinSupergroup, topicsUnreadCount } from './chat-summaries';

/** A request for so many rows. */
export interface RowsRequest extends Omit<ChatListRequest, 'limit'> {
  limit: number;
}

/** A condition on the chat `c`, with what it needs joined, and whether a person without a chat meets it. */
export interface Condition {
  sql: string;
  joins?: readonly JoinName[];
  admitsPeople?: boolean;
}

const chatJoins = {
  user: 'LEFT JOIN td_users u ON u.user_id = c.peer_user_id',
  supergroup: joinSupergroup,
} as const;
type JoinName = keyof typeof chatJoins;

const privateChats: Condition = {
  sql: "c.type IN ('chatTypePrivate', 'chatTypeSecret')",
  admitsPeople: true,
};
const groupChats: Condition = {
  sql: "(c.type = 'chatTypeBasicGroup' OR (c.type = 'chatTypeSupergroup' AND COALESCE(c.is_channel, 0) = 0))",
};
const channels: Condition = { sql: "c.type = 'chatTypeSupergroup' AND c.is_channel = 1" };

/** Categories and kinds without an entry narrow nothing. */
const categoryConditions = new Map<string | undefined, Condition>([
  ['direct_messages', privateChats],
  ['group_chats', groupChats],
  ['channels', channels],
  ['bots', { sql: "c.type = 'chatTypePrivate' AND u.is_bot = 1", joins: ['user'] }],
  [
    'unread',
    {
      sql: `(c.chat_id = @openChatId OR c.is_marked_as_unread = 1 OR COALESCE(${topicsUnreadCount}, c.unread_count, 0) > 0)`,
      joins: ['supergroup'],
    },
  ],
]);
const kindConditions = new Map<string | undefined, Condition>([
  ['private', privateChats],
  ['group', groupChats],
  ['channel', channels],
]);

export const nameMatches = (name: string) => `fold(${name}) LIKE @pattern ESCAPE '\\'`;
/** Usernames are plain ASCII, whose letter case LIKE ignores by itself. */
export const usernameMatches = (username: string) => `${username} LIKE @usernamePattern ESCAPE '\\'`;
export const anyOf = (...conditions: string[]) => `(${conditions.join(' OR ')})`;

export const titleMatches = "c.folded_title LIKE @pattern ESCAPE '\\'";

/** Finds the typed text in a chat's title, or in the username of its user or supergroup. */
export const chatMatches: Condition = { sql: anyOf(titleMatches, usernameMatches('c.username')) };

/** The patterns of a typed text: anywhere in a name and, without its at signs, anywhere in a username. */
export function searchPatterns(query: string) {
  return { pattern: containsPattern(query), usernamePattern: containsPattern(query.replace(/^@+/, '')) };
}

export const isAvailable = "c.access_state IS NOT 'unavailable'";

/** As integers, because only these reach all columns of the list's index. */
export function cursorParameters(cursor: ChatListCursor | null | undefined) {
  return {
    cursorPinned: cursor?.isPinned ?? 0,
    cursorKey: orderToInteger(cursor?.orderKey),
    cursorChat: orderToInteger(cursor?.chatId),
  };
}

/** What the request's category and kind ask of a chat. */
export function narrowingConditions({ filters, kind }: Pick<RowsRequest, 'filters' | 'kind'>): Condition[] {
  return [categoryConditions.get(filters?.category), kindConditions.get(kind)].filter(
    (condition) => condition !== undefined,
  );
}

/** The joins that the conditions need, except for those that the statement makes anyway. */
export function joinsOf(conditions: readonly Condition[], made: readonly JoinName[] = []): string {
  const needed = new Set(conditions.flatMap((condition) => condition.joins ?? []));
  return [...needed]
    .filter((join) => !made.includes(join))
    .map((join) => chatJoins[join])
    .join('\n');
}

export const sqlOf = (conditions: readonly (Condition | string | null | undefined)[]) =>
  conditions
    .flatMap((condition) => (typeof condition === 'string' ? condition || [] : (condition?.sql ?? [])))
    .join(' AND ');
