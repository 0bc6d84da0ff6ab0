import { type Db, flag } from '../../services/sqlite';
import { isRecord, parseRecord } from '../../shared/records';
import type {
  ChatAccessState,
  ChatPosition,
  ChatSummary,
  ChatTypeMeta,
  MessageSendingState,
} from '../../shared/telegram-records';
import { toFileId } from '../mirror/file-numbers';
import { type ColumnsOf, readRecords } from './read-records';

/** Joins the supergroup `sg` of a chat `c`. */
export const joinSupergroup =
  "LEFT JOIN td_supergroups sg ON c.type = 'chatTypeSupergroup' AND sg.supergroup_id = c.supergroup_id";

/** Joins the supergroup or the basic group `bg`. */
export const joinGroups = `${joinSupergroup}
  LEFT JOIN td_basic_groups bg ON c.type = 'chatTypeBasicGroup' AND bg.basic_group_id = c.basic_group_id`;

const tagOf = (json: string) => `CASE WHEN json_valid(${json}) THEN json_extract(${json}, '$._') END`;

/** The name of the account's status in that group; null when none is known. */
export const membershipStatus = `COALESCE(${tagOf('sg.status_raw')}, ${tagOf('bg.status_raw')})`;

/**
 * The unread messages of a forum whose topics are known; null for any other chat, and while the topics lack the forum's
 * newest message: after a start they are those of the last session until they are loaded again.
 */
export const topicsUnreadCount = `
  CASE WHEN sg.is_forum = 1 THEN (
    SELECT SUM(t.unread_count) FROM td_forum_topics t WHERE t.chat_id = c.chat_id
    HAVING COALESCE(MAX(t.last_message_date), 0) >= COALESCE(c.last_message_date, 0)) END`;

/** Every place of a chat, as the JSON text of a `ChatPosition` list. */
export const positionsOf = (chatId: string) => `(
  SELECT json_group_array(json_object(
    'listKey', CASE list_kind WHEN 'folder' THEN 'folder:' || folder_id ELSE list_kind END,
    'isPinned', is_pinned,
    'orderKey', CAST(COALESCE(order_key, 0) AS TEXT),
    'pinOrderKey', CAST(pin_order_key AS TEXT)))
  FROM td_chat_positions WHERE chat_id = ${chatId})`;

/** What every summary takes from a stored chat. */
export interface ChatColumns {
  chatType: string | null;
  peerUserId: string | null;
  basicGroupId: string | null;
  supergroupId: string | null;
  isChannel: unknown;
  isForum: unknown;
  avatarSmallFileId: string | null;
  avatarSmallLocalPath: string | null;
  lastMessageId: string | null;
  lastMessageText: string | null;
  lastMessageDate: number | null;
  lastMessageIsOutgoing: unknown;
  sendingStateJson: string | null;
  isMarkedAsUnread: unknown;
  lastReadOutboxMessageId: string | null;
  isMuted: unknown;
  accessState: ChatAccessState;
  permissionsJson: string | null;
}

/**
 * Where each of these is read from; all are null where the chat `c` is not stored, except for the access
 * state.
 */
export const chatColumns: ColumnsOf<ChatColumns> = {
  chatType: 'c.type',
  peerUserId: 'c.peer_user_id',
  basicGroupId: 'c.basic_group_id',
  supergroupId: 'c.supergroup_id',
  isChannel: 'c.is_channel',
  isForum: 'c.is_forum',
  avatarSmallFileId: 'c.avatar_small_file_id',
  avatarSmallLocalPath: 'c.avatar_small_local_path',
  lastMessageId: 'c.last_message_id',
  lastMessageText: 'c.last_message_text',
  lastMessageDate: 'c.last_message_date',
  lastMessageIsOutgoing: 'c.last_message_is_outgoing',
  sendingStateJson: 'c.last_message_sending_state_json',
  isMarkedAsUnread: 'c.is_marked_as_unread',
  lastReadOutboxMessageId: 'c.last_read_outbox_message_id',
  isMuted: 'c.is_muted',
  accessState: "COALESCE(c.access_state, 'unknown')",
  permissionsJson: 'c.permissions_json',
};

export interface SummaryRow extends ChatColumns {
  chatId: string;
  title: string | null;
  unreadCount: number | null;
  blockListJson: string | null;
  canBeDeletedForAllUsers: unknown;
  draftJson: string | null;
  membershipStatus: string | null;
  positionsJson: string;
}

export const storedDraft = "NULLIF(c.draft_json, 'null')";

export const summaryColumns: ColumnsOf<SummaryRow> = {
  chatId: 'c.chat_id',
  title: 'c.title',
  ...chatColumns,
  unreadCount: `COALESCE(${topicsUnreadCount}, c.unread_count)`,
  blockListJson: 'c.block_list',
  canBeDeletedForAllUsers: 'c.can_be_deleted_for_all_users',
  draftJson: storedDraft,
  membershipStatus,
  positionsJson: positionsOf('c.chat_id'),
};

/** The summaries of the chats that are stored, in the order of the ids. */
export function loadChatSummariesByIds(db: Db, chatIds: readonly string[]): ChatSummary[] {
  if (chatIds.length === 0) return [];
  const rows = readRecords(
    db,
    summaryColumns,
    `FROM td_chats c ${joinGroups} WHERE c.chat_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(chatIds)],
  );
  const byId = new Map(rows.map((row) => [row.chatId, toSummary(row)]));
  return chatIds.flatMap((chatId) => byId.get(chatId) ?? []);
}

export function toSummary(row: SummaryRow): ChatSummary {
  return {
    chatId: row.chatId,
    title: row.title ?? '',
    ...chatFields(row),
    chatTypeMeta: chatTypeMeta(row),
    unreadCount: row.unreadCount,
    blockListJson: row.blockListJson,
    canBeDeletedForAllUsers: row.canBeDeletedForAllUsers === null ? null : bit(row.canBeDeletedForAllUsers),
    draftJson: row.draftJson,
    membershipStatus: row.membershipStatus,
    isCreator: row.membershipStatus === creatorStatus,
    positions: JSON.parse(row.positionsJson) as ChatPosition[],
  };
}

export const creatorStatus = 'chatMemberStatusCreator';

/** The fields that a chat's summary and a workspace's summary of it share. */
export function chatFields(row: ChatColumns) {
  return {
    chatType: row.chatType,
    avatarSmallFileId: toFileId(row.avatarSmallFileId),
    avatarSmallLocalPath: row.avatarSmallLocalPath,
    lastMessageId: row.lastMessageId,
    lastMessageText: row.lastMessageText,
    lastMessageDate: row.lastMessageDate,
    lastMessageIsOutgoing: bit(row.lastMessageIsOutgoing),
    lastMessageSendingState: parseSendingState(row.sendingStateJson),
    isMarkedAsUnread: bit(row.isMarkedAsUnread),
    lastReadOutboxMessageId: row.lastReadOutboxMessageId,
    isMuted: bit(row.isMuted),
    accessState: row.accessState,
    permissionsJson: row.permissionsJson,
  };
}

/** Whom or what the chat is with; only what its type has. */
export function chatTypeMeta(row: ChatColumns): ChatTypeMeta | null {
  if (row.chatType === null) return null;
  const meta: ChatTypeMeta = {};
  if (row.peerUserId !== null) meta.userId = Number(row.peerUserId);
  if (row.basicGroupId !== null) meta.basicGroupId = Number(row.basicGroupId);
  if (row.supergroupId !== null) meta.supergroupId = Number(row.supergroupId);
  if (row.isChannel !== null) meta.isChannel = flag(row.isChannel);
  if (row.isForum !== null) meta.isForum = flag(row.isForum);
  return meta;
}

const bit = (value: unknown): 0 | 1 => (flag(value) ? 1 : 0);

/** The stored sending state when it is whole; null for a message that was sent. */
export function parseSendingState(json: string | null): MessageSendingState | null {
  const state = parseRecord(json);
  if (!state) return null;
  const isWhole =
    state._ === 'messageSendingStatePending'
      ? typeof state.sending_id === 'number'
      : state._ === 'messageSendingStateFailed' &&
        typeof state.can_retry === 'boolean' &&
        typeof state.retry_after === 'number' &&
        typeof state.need_another_sender === 'boolean' &&
        typeof state.need_another_reply_quote === 'boolean' &&
        isRecord(state.error) &&
        typeof state.error.message === 'string';
  return isWhole ? (state as unknown as MessageSendingState) : null;
}

/** A summary for every id, so that each row of a list has something to show. */
export function withPlaceholderTitles(
  chatIds: readonly string[],
  summaries: readonly ChatSummary[],
): ChatSummary[] {
  const byId = new Map(summaries.map((summary) => [summary.chatId, summary]));
  return chatIds.map((chatId) => {
    const summary = byId.get(chatId) ?? unknownChat(chatId);
    if (summary.title) return summary;
    const title = summary.accessState === 'unavailable' ? 'Unavailable chat' : 'Loading chat…';
    return { ...summary, title };
  });
}

function unknownChat(chatId: string): ChatSummary {
  return {
    chatId,
    title: '',
    chatType: null,
    chatTypeMeta: null,
    avatarSmallFileId: null,
    avatarSmallLocalPath: null,
    lastMessageId: null,
    lastMessageText: null,
    lastMessageDate: null,
    lastMessageIsOutgoing: null,
    unreadCount: null,
    isMarkedAsUnread: 0,
    lastReadOutboxMessageId: null,
    isMuted: 0,
    accessState: 'unknown',
    permissionsJson: null,
    blockListJson: null,
    canBeDeletedForAllUsers: null,
    draftJson: null,
    positions: [],
  };
}
