/*
 * Builds plain TDLib objects with defaults, feeds them to the projector against a given database,
 * and reads the mirror's tables back as text that can be compared. The chat and message builders
 * spread `fields` last, so a caller states only what matters to it and can replace any default.
 * `dumpMirror` gives equal results for equal rows, whatever order they were written in.
 */
import type { Db } from '../../services/sqlite';
import { createProjectionRepositories } from './gateway';
import { type ProjectionContext, projectTdlibUpdate } from './projector';
import type { Td } from './td';

type Fields = Record<string, unknown>;

export const mainList: Td.ChatList = { _: 'chatListMain' };
export const archiveList: Td.ChatList = { _: 'chatListArchive' };
export const folderList = (id: number): Td.ChatList => ({ _: 'chatListFolder', chat_folder_id: id });

export const position = (list: Td.ChatList, order: string, isPinned = false): Td.chatPosition => ({
  _: 'chatPosition',
  list,
  order,
  is_pinned: isPinned,
});

export const privateChat = (id: number, fields: Fields = {}) => ({
  _: 'chat',
  id,
  type: { _: 'chatTypePrivate', user_id: id },
  title: `Person ${id}`,
  positions: [],
  unread_count: 0,
  ...fields,
});

export const supergroupChat = (supergroupId: number, fields: Fields = {}) => ({
  _: 'chat',
  id: supergroupChatId(supergroupId),
  type: { _: 'chatTypeSupergroup', supergroup_id: supergroupId, is_channel: false },
  title: `Group ${supergroupId}`,
  positions: [],
  unread_count: 0,
  ...fields,
});

/**
 * Chat ids of supergroups are negative and lie beyond a fixed offset: supergroup 5 has the chat id
 * -1000000000005.
 */
export const supergroupChatId = (supergroupId: number) => -1_000_000_000_000 - supergroupId;

/**
 * The date grows with the id, so a message with a higher id is also the later one: id 7 is dated
 * 1700000007.
 */
export const textMessage = (chatId: number, id: number, text: string, fields: Fields = {}) => ({
  _: 'message',
  id,
  chat_id: chatId,
  date: 1_700_000_000 + id,
  is_outgoing: false,
  content: { _: 'messageText', text: { _: 'formattedText', text, entities: [] } },
  ...fields,
});

/** Applies updates plainly, one by one, as if each had come alone. */
export function project(db: Db, updates: readonly object[], context: Partial<ProjectionContext> = {}): void {
  const repositories = createProjectionRepositories(db);
  // The fixed `now` keeps stored times equal between runs. `context` is spread last, so a caller
  // can replace the time or a repository.
  for (const update of updates) projectTdlibUpdate(update, { ...repositories, now: 1_000, ...context });
}

const mirrorTables = [
  'td_chats',
  'td_chat_positions',
  'td_folders',
  'td_forum_topics',
  'td_users',
  'td_basic_groups',
  'td_basic_group_full_info',
  'td_supergroups',
  'td_supergroup_full_info',
  'td_unread_counts',
  'td_notification_scopes',
];

/** Everything that the mirror holds, in a fixed order. */
export function dumpMirror(db: Db): Record<string, unknown[]> {
  // Integers are read as bigint because ids beyond 2^53 would lose digits as plain numbers. The
  // query names no order, so the rows are sorted by their JSON text.
  return Object.fromEntries(
    mirrorTables.map((table) => [
      table,
      db
        .prepare(`SELECT * FROM ${table}`)
        .safeIntegers()
        .all()
        .map((row) => JSON.stringify(row, bigintAsText))
        .sort(),
    ]),
  );
}

/**
 * `JSON.stringify` throws on a bigint. As a result, the integer 5 and the text '5' look the same
 * in a dump.
 */
const bigintAsText = (_key: string, value: unknown) => (typeof value === 'bigint' ? String(value) : value);
