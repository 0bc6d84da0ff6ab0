/*
 * Keeps Telegram's groups, their full infos and the unread counters of the chat lists in td_*
 * tables. The four group tables share one builder, which turns a description of a table into a
 * write statement and a read statement, so the factories differ in names and lifted values alone.
 * An object goes in with its id as text, a few columns lifted for queries and its whole JSON
 * beside them; it comes out as a record with camel-case names. The unread counters have no such
 * object and are written from plain numbers under a key of two columns.
 */
import { type Db, prepared } from '../../services/sqlite';
import type {
  BasicGroupFullInfoRecord,
  BasicGroupRecord,
  ListUnreadCounts,
  SupergroupFullInfoRecord,
  SupergroupRecord,
} from '../../shared/telegram-records';
import type { ChatListKind } from './chat-lists';
import { idText, jsonOrNull, type Loose, primaryUsername, type Td } from './td';
import { type ColumnValue, upsertInto } from './writes';

/** One table of Telegram objects, each stored whole beside a few lifted columns. */
export interface GroupRepository<TelegramGroup, GroupRecord> {
  /** Stores the object, or replaces the stored one; an object without its id is ignored. `now` is in milliseconds. */
  upsertFromUpdate(group: TelegramGroup, now: number): void;
  /**
   * Takes the id in the text form that the write stored. Flags come back as the numbers 0 and 1,
   * not as booleans.
   */
  getById(id: string): GroupRecord | undefined;
}

/** Telegram sends a full info's group id beside it; the writer puts it in. */
export type BasicGroupFullInfo = Loose<Td.basicGroupFullInfo> & { basic_group_id?: string | number };
export type SupergroupFullInfo = Loose<Td.supergroupFullInfo> & { supergroup_id?: string | number };

export function createBasicGroupsRepository(db: Db): GroupRepository<Loose<Td.basicGroup>, BasicGroupRecord> {
  return groupRepository(db, {
    table: 'td_basic_groups',
    key: 'basic_group_id',
    keyOf: (group) => group.id,
    columns: {
      member_count: ['memberCount', (group) => group.member_count ?? null],
      status_raw: ['statusRaw', (group) => jsonOrNull(group.status)],
    },
    keyName: 'basicGroupId',
  });
}

export function createBasicGroupFullInfoRepository(
  db: Db,
): GroupRepository<BasicGroupFullInfo, BasicGroupFullInfoRecord> {
  return groupRepository(db, {
    table: 'td_basic_group_full_info',
    key: 'basic_group_id',
    keyName: 'basicGroupId',
    // Without the id that the writer put in, the info has no key and its upsert does nothing.
    keyOf: (info) => info.basic_group_id,
    columns: {
      description: ['description', (info) => info.description ?? null],
      invite_link: ['inviteLink', (info) => inviteLinkText(info.invite_link)],
    },
  });
}

/**
 * A missing flag is stored as 0, but a missing member count as null, so an unknown size stays
 * distinct from zero.
 */
export function createSupergroupsRepository(db: Db): GroupRepository<Loose<Td.supergroup>, SupergroupRecord> {
  return groupRepository(db, {
    table: 'td_supergroups',
    key: 'supergroup_id',
    keyName: 'supergroupId',
    keyOf: (group) => group.id,
    columns: {
      username: ['username', (group) => primaryUsername(group)],
      member_count: ['memberCount', (group) => group.member_count ?? null],
      is_channel: ['isChannel', (group) => (group.is_channel ? 1 : 0)],
      has_linked_chat: ['hasLinkedChat', (group) => (group.has_linked_chat ? 1 : 0)],
      status_raw: ['statusRaw', (group) => jsonOrNull(group.status)],
    },
  });
}

/**
 * The member count here is separate from the one in td_supergroups: writing either table leaves
 * the other as it was, so the two can differ.
 */
export function createSupergroupFullInfoRepository(
  db: Db,
): GroupRepository<SupergroupFullInfo, SupergroupFullInfoRecord> {
  return groupRepository(db, {
    table: 'td_supergroup_full_info',
    key: 'supergroup_id',
    keyName: 'supergroupId',
    keyOf: (info) => info.supergroup_id,
    columns: {
      description: ['description', (info) => info.description ?? null],
      member_count: ['memberCount', (info) => info.member_count ?? null],
      can_get_members: ['canGetMembers', (info) => (info.can_get_members ? 1 : 0)],
      invite_link: ['inviteLink', (info) => inviteLinkText(info.invite_link)],
      slow_mode_delay: ['slowModeDelay', (info) => info.slow_mode_delay ?? null],
    },
  });
}

/**
 * The table, key, column and record names are put into the SQL text itself, so they must be fixed
 * identifiers from code and not values out of an update.
 */
interface GroupTable<TelegramGroup, GroupRecord> {
  table: string;
  /** The key column, and its name in the record. */
  key: string;
  keyName: keyof GroupRecord & string;
  keyOf: (group: TelegramGroup) => unknown;
  /** By column: its name in the record, and its value in the Telegram object. */
  columns: Record<string, [keyof GroupRecord & string, (group: TelegramGroup) => ColumnValue]>;
}

function groupRepository<TelegramGroup, GroupRecord>(
  db: Db,
  { table, key, keyName, keyOf, columns }: GroupTable<TelegramGroup, GroupRecord>,
): GroupRepository<TelegramGroup, GroupRecord> {
  // One list serves the insert, the select and the filling of a row, so a column added to a
  // description reaches all three.
  const lifted = Object.entries(columns);
  const write = upsertInto(db, table, [key], [...lifted.map(([column]) => column), 'raw_json', 'updated_at']);
  const read = prepared<GroupRecord>(
    db,
    `SELECT ${key} AS ${keyName}, ${lifted.map(([column, [name]]) => `${column} AS ${name}`).join(', ')},
       raw_json AS rawJson, updated_at AS updatedAt
     FROM ${table} WHERE ${key} = ?`,
  );
  return {
    upsertFromUpdate(group, now) {
      // The id becomes the text key. The row is then built anew from this object: a basic group
      // that arrives as { id: 9 } sets member_count to null, even if a count was stored before.
      const id = idText(keyOf(group));
      if (!id) return;
      const row: Record<string, ColumnValue> = {
        [key]: id,
        raw_json: JSON.stringify(group),
        updated_at: now,
      };
      for (const [column, [, columnOf]] of lifted) row[column] = columnOf(group);
      write(row);
    },
    getById: (id) => read.get(id),
  };
}

/**
 * Accepts the link as an object with an invite_link field or as a bare string. Everything else,
 * such as a missing link or an object without that text, gives null.
 */
function inviteLinkText(link: unknown): string | null {
  const text =
    typeof link === 'object' && link !== null ? (link as Loose<Td.chatInviteLink>).invite_link : link;
  return typeof text === 'string' ? text : null;
}

/** The unread counters of the chat lists; folder id -1 stands for the main list and the archive. */
export interface UnreadCountsRepository {
  upsert(
    listKind: ChatListKind,
    folderId: number,
    unreadCount: number,
    unreadUnmutedCount: number,
    markedAsUnreadCount: number,
    now: number,
  ): void;
  /**
   * The rows come in no promised order, as the query does not sort.
   */
  listAll(): ListUnreadCounts[];
}

export function createUnreadCountsRepository(db: Db): UnreadCountsRepository {
  const write = upsertInto(
    db,
    'td_unread_counts',
    ['list_kind', 'folder_id'],
    ['unread_count', 'unread_unmuted_count', 'marked_as_unread_count', 'updated_at'],
  );
  const readAll = prepared<ListUnreadCounts>(
    db,
    `SELECT list_kind AS listKind, folder_id AS folderId, unread_count AS unreadCount,
       unread_unmuted_count AS unreadUnmutedCount, marked_as_unread_count AS markedAsUnreadCount
     FROM td_unread_counts`,
  );
  return {
    // The three counts are all plain numbers, so two of them swapped by a caller would still
    // compile. The list kind belongs to the key because the main list and the archive share folder
    // id -1.
    upsert: (listKind, folderId, unreadCount, unreadUnmutedCount, markedAsUnreadCount, now) =>
      write({
        list_kind: listKind,
        folder_id: folderId,
        unread_count: unreadCount,
        unread_unmuted_count: unreadUnmutedCount,
        marked_as_unread_count: markedAsUnreadCount,
        updated_at: now,
      }),
    listAll: () => readAll.all(),
  };
}
