import { type Db, prepared } from '../../services/sqlite';
import { foldText } from '../../shared/fold';
import type { ChatAccessState } from '../../shared/telegram-records';
import { describeLastMessage } from './last-message';
import { idText, jsonOrNull, type Loose, smallPhoto, type Td, typeName } from './td';
import { type ColumnValue, upsertInto } from './writes';

/**
 * What an open conversation reads from the stored object. Every write makes a row pass for fresh, so these must
 * follow their updates there, whether or not they have a column too.
 */
const settingFields = [
  'title',
  'photo',
  'permissions',
  'notification_settings',
  'block_list',
  'has_protected_content',
  'message_auto_delete_time',
] as const;
type ChatSettingField = (typeof settingFields)[number];

/** One row a chat: what the lists show in columns, beside the chat as Telegram describes it. Times are milliseconds. */
export interface ChatsRepository {
  /** Stores a whole chat, which thereby counts as available. */
  upsertFromChat(chat: Loose<Td.chat>, now: number): void;
  /** Reserves a row for a chat not yet known. */
  ensureChatRow(chatId: string, now: number): void;
  markAccessAvailable(chatId: string, now: number): void;
  markAccessUnavailable(chatId: string, now: number): void;
  /** Makes the access state unknown again, so that the chat is asked for once more. */
  clearAccessUnavailable(chatId: string, now: number): void;
  getAccessState(chatId: string): { accessState: ChatAccessState };
  updateTitle(chatId: string, title: string, now: number): void;
  /** Null when the chat has no last message any more. */
  updateLastMessage(chatId: string, message: Loose<Td.message> | null, now: number): void;
  /** Replaces the last message while it still is the one that was sent; answers whether it was. */
  updateLastMessageSendState(
    chatId: string,
    oldMessageId: string,
    message: Loose<Td.message>,
    now: number,
  ): boolean;
  updateLastReadOutboxMessageId(chatId: string, messageId: string | number, now: number): void;
  updateUnreadCount(chatId: string, count: number, now: number): void;
  updateAvatar(chatId: string, fileId: string | null, localPath: string | null, now: number): void;
  updatePermissions(chatId: string, permissionsJson: string, now: number): void;
  updateMuted(chatId: string, isMuted: 0 | 1, now: number): void;
  updateBlockList(chatId: string, blockList: Td.BlockList | null, now: number): void;
  /** The five below change one field of the stored Telegram object, where there is one; null removes the field. */
  updateFieldInRawJson(chatId: string, field: ChatSettingField, value: unknown, now: number): void;
  updateDraftInRawJson(chatId: string, draftJson: string | null, now: number): void;
  updateAvailableReactionsInRawJson(chatId: string, reactionsJson: string | null, now: number): void;
  updateIsForumInRawJson(chatId: string, isForum: boolean, now: number): void;
  /** Answers whether the chat is stored at all. */
  updateIsMarkedAsUnreadInRawJson(chatId: string, isMarked: boolean, now: number): boolean;
  /** Tells every stored chat of the supergroup whether it is a forum, and answers their ids. */
  updateIsForumBySupergroupId(supergroupId: string, isForum: boolean, now: number): string[];
}

const lastMessageColumns = [
  'last_message_id',
  'last_message_text',
  'last_message_date',
  'last_message_is_outgoing',
  'last_message_sending_state_json',
] as const;

const chatColumns = [
  'title',
  'folded_title',
  'username',
  'type',
  'avatar_small_file_id',
  'avatar_small_local_path',
  ...lastMessageColumns,
  'unread_count',
  'last_read_outbox_message_id',
  'is_muted',
  'raw_json',
  'access_state',
  'permissions_json',
  'block_list',
  'can_be_deleted_for_all_users',
  'updated_at',
] as const;

// Spelled as in the partial index on the supergroup's id, which serves it only then.
const ofSupergroup = `raw_json IS NOT NULL AND json_extract(raw_json, '$.type._') = 'chatTypeSupergroup'
  AND CAST(json_extract(raw_json, '$.type.supergroup_id') AS TEXT) = ?`;

export function createChatsRepository(db: Db): ChatsRepository {
  const columnWriter = <Column extends string>(...columns: Column[]) => {
    const write = upsertInto(db, 'td_chats', ['chat_id'], [...columns, 'updated_at']);
    return (chatId: string, values: Record<Column, ColumnValue>, now: number) =>
      write({ ...values, chat_id: chatId, updated_at: now } as Parameters<typeof write>[0]);
  };
  /** Sets the field to the given JSON, or removes it. Rows without raw JSON only take the time. */
  const rawFieldWriter = (path: string) => {
    const statement = prepared(
      db,
      `UPDATE td_chats SET updated_at = @now, raw_json = CASE WHEN @json IS NULL
         THEN json_remove(raw_json, '${path}') ELSE json_set(raw_json, '${path}', json(@json)) END
       WHERE chat_id = @chatId`,
    );
    return (chatId: string, json: string | null, now: number) =>
      statement.run({ chatId, json, now }).changes > 0;
  };

  const writeChat = upsertInto(db, 'td_chats', ['chat_id'], chatColumns);
  const writeTitle = columnWriter('title', 'folded_title');
  const writeLastMessage = columnWriter(...lastMessageColumns);
  const writeLastReadOutbox = columnWriter('last_read_outbox_message_id');
  const writeUnreadCount = columnWriter('unread_count');
  const writeAvatar = columnWriter('avatar_small_file_id', 'avatar_small_local_path');
  const writePermissions = columnWriter('permissions_json');
  const writeMuted = columnWriter('is_muted');
  const writeBlockList = columnWriter('block_list');
  const writeAccessState = columnWriter('access_state');
  const settingWriters = new Map(settingFields.map((field) => [field, rawFieldWriter(`$.${field}`)]));
  const writeDraft = rawFieldWriter('$.draft_message');
  const writeAvailableReactions = rawFieldWriter('$.available_reactions');
  const writeIsForum = rawFieldWriter('$.type.is_forum');
  const writeIsMarkedAsUnread = rawFieldWriter('$.is_marked_as_unread');

  const reserveRow = prepared(
    db,
    "INSERT OR IGNORE INTO td_chats (chat_id, access_state, updated_at) VALUES (?, 'unknown', ?)",
  );
  const readAccessState = prepared<{ access_state: ChatAccessState | null }>(
    db,
    'SELECT access_state FROM td_chats WHERE chat_id = ?',
  );
  const replaceSentMessage = prepared(
    db,
    `UPDATE td_chats SET ${lastMessageColumns.map((column) => `${column} = @${column}`).join(', ')},
       updated_at = @now
     WHERE chat_id = @chatId AND last_message_id = @oldMessageId`,
  );
  const chatsOfSupergroup = prepared<{ chat_id: string; is_forum: unknown }>(
    db,
    `SELECT chat_id, json_extract(raw_json, '$.type.is_forum') AS is_forum FROM td_chats WHERE ${ofSupergroup}`,
  );

  const readUsername = prepared<{ username: string | null }>(
    db,
    `SELECT username FROM td_users WHERE user_id = @userId
     UNION ALL SELECT username FROM td_supergroups WHERE supergroup_id = @supergroupId`,
  );
  /** As it stands now; the schema's triggers carry later changes over to the chat. */
  const usernameOf = ({ type }: Loose<Td.chat>) => {
    const { user_id, supergroup_id } = (type ?? {}) as { user_id?: number; supergroup_id?: number };
    return (
      readUsername.get({ userId: idText(user_id), supergroupId: idText(supergroup_id) })?.username ?? null
    );
  };

  const setAccessState = (state: ChatAccessState) => (chatId: string, now: number) => {
    if (chatId) writeAccessState(chatId, { access_state: state }, now);
  };

  return {
    upsertFromChat(chat, now) {
      const chatId = idText(chat.id);
      if (!chatId) return;
      writeChat({
        chat_id: chatId,
        ...titleValues(chat.title),
        username: usernameOf(chat),
        type: typeName(chat.type),
        ...smallPhoto(chat.photo),
        ...lastMessageValues(chat.last_message ?? null),
        unread_count: chat.unread_count ?? null,
        last_read_outbox_message_id: idText(chat.last_read_outbox_message_id),
        is_muted: isMuted(chat.notification_settings),
        raw_json: JSON.stringify(chat),
        access_state: 'available',
        permissions_json: jsonOrNull(chat.permissions),
        block_list: jsonOrNull(chat.block_list),
        can_be_deleted_for_all_users: chat.can_be_deleted_for_all_users ? 1 : 0,
        updated_at: now,
      });
    },
    ensureChatRow(chatId, now) {
      if (chatId) reserveRow.run(chatId, now);
    },
    markAccessAvailable: setAccessState('available'),
    markAccessUnavailable: setAccessState('unavailable'),
    clearAccessUnavailable: setAccessState('unknown'),
    getAccessState: (chatId) => ({ accessState: readAccessState.get(chatId)?.access_state ?? 'unknown' }),
    updateTitle: (chatId, title, now) => writeTitle(chatId, titleValues(title), now),
    updateLastMessage: (chatId, message, now) => writeLastMessage(chatId, lastMessageValues(message), now),
    updateLastMessageSendState: (chatId, oldMessageId, message, now) =>
      replaceSentMessage.run({ ...lastMessageValues(message), chatId, oldMessageId, now }).changes > 0,
    updateLastReadOutboxMessageId: (chatId, messageId, now) =>
      writeLastReadOutbox(chatId, { last_read_outbox_message_id: String(messageId) }, now),
    updateUnreadCount: (chatId, count, now) => writeUnreadCount(chatId, { unread_count: count }, now),
    updateAvatar: (chatId, fileId, localPath, now) =>
      writeAvatar(chatId, { avatar_small_file_id: fileId, avatar_small_local_path: localPath }, now),
    updatePermissions: (chatId, json, now) => writePermissions(chatId, { permissions_json: json }, now),
    updateMuted: (chatId, muted, now) => writeMuted(chatId, { is_muted: muted }, now),
    updateBlockList(chatId, blockList, now) {
      if (chatId) writeBlockList(chatId, { block_list: jsonOrNull(blockList) }, now);
    },
    updateFieldInRawJson(chatId, field, value, now) {
      settingWriters.get(field)?.(chatId, value == null ? null : JSON.stringify(value), now);
    },
    updateDraftInRawJson: writeDraft,
    updateAvailableReactionsInRawJson: writeAvailableReactions,
    updateIsForumInRawJson: (chatId, isForum, now) => writeIsForum(chatId, isForum ? '1' : '0', now),
    updateIsMarkedAsUnreadInRawJson: (chatId, isMarked, now) =>
      writeIsMarkedAsUnread(chatId, isMarked ? '1' : '0', now),
    updateIsForumBySupergroupId(supergroupId, isForum, now) {
      const chats = chatsOfSupergroup.all(supergroupId);
      for (const chat of chats) {
        if (chat.is_forum !== Number(isForum)) writeIsForum(chat.chat_id, isForum ? '1' : '0', now);
      }
      return chats.map((chat) => chat.chat_id);
    },
  };
}

/** Muted for any time still to come. */
export function isMuted(settings: Loose<Td.chatNotificationSettings> | undefined): 0 | 1 {
  return (settings?.mute_for ?? 0) > 0 ? 1 : 0;
}

function titleValues(title: string | undefined) {
  return { title: title ?? null, folded_title: typeof title === 'string' ? foldText(title) : null };
}

function lastMessageValues(
  message: Loose<Td.message> | null,
): Record<(typeof lastMessageColumns)[number], ColumnValue> {
  return {
    last_message_id: idText(message?.id),
    last_message_text: describeLastMessage(message),
    last_message_date: message?.date ?? null,
    last_message_is_outgoing: message?.is_outgoing ? 1 : 0,
    last_message_sending_state_json: jsonOrNull(message?.sending_state),
  };
}
