import { type Db, prepared } from '../../services/sqlite';
import { foldText } from '../../shared/fold';
import { parseRecord } from '../../shared/records';
import type { ChatAccessState } from '../../shared/telegram-records';
import { avatarColumns } from './file-numbers';
import { describeLastMessage } from './last-message';
import {
  createNotificationScopesRepository,
  effectiveNotificationSettings,
  haveSameEffect,
  isMuted,
  type NotificationScope,
  notificationScopeOf,
  type ScopeSettings,
} from './notification-settings';
import { idText, jsonOrNull, type Loose, type Td, typeName } from './td';
import { type ColumnValue, upsertInto } from './writes';

/** A field of a chat that changes by an update of its own. */
export type ChatField = Exclude<keyof Td.chat, '_' | 'id' | 'type' | 'positions' | 'chat_lists'>;
export type ChatChanges = { [Field in ChatField]?: Td.chat[Field] | null };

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
  /**
   * Changes fields of the stored Telegram object together with the columns that repeat them; null removes a field.
   * A chat without a row gets one, unless no column repeats the fields: then nothing is written, and it returns false.
   */
  updateFields(chatId: string, changes: ChatChanges, now: number): boolean;
  /** Applies what the user has set for a whole kind of chat, and returns the ids of the chats that it changed. */
  updateNotificationScope(scope: NotificationScope, settings: ScopeSettings, now: number): string[];
  /** Replaces the last message if it still is the one that was sent; returns whether it was. */
  updateLastMessageSendState(
    chatId: string,
    oldMessageId: string,
    message: Loose<Td.message>,
    now: number,
  ): boolean;
  updateIsForumInRawJson(chatId: string, isForum: boolean, now: number): void;
  /** Tells every stored chat of the supergroup whether it is a forum, and returns their ids. */
  updateIsForumBySupergroupId(supergroupId: string, isForum: boolean, now: number): string[];
}

type Columns = Record<string, ColumnValue>;

/** The columns that repeat a field of the chat, for the lists. */
const fieldColumns: { [Field in ChatField]?: (value: Td.chat[Field] | null | undefined) => Columns } = {
  title: (title) => ({
    title: title ?? null,
    folded_title: typeof title === 'string' ? foldText(title) : null,
  }),
  photo: avatarColumns,
  last_message: lastMessageColumns,
  unread_count: (count) => ({ unread_count: count ?? null }),
  last_read_outbox_message_id: (messageId) => ({ last_read_outbox_message_id: idText(messageId) }),
  notification_settings: (settings) => ({ is_muted: isMuted(settings) }),
  permissions: (permissions) => ({ permissions_json: jsonOrNull(permissions) }),
  block_list: (blockList) => ({ block_list: jsonOrNull(blockList) }),
  can_be_deleted_for_all_users: (canBe) => ({ can_be_deleted_for_all_users: canBe ? 1 : 0 }),
};

function columnsOf(changes: ChatChanges, fields = Object.keys(changes)): Columns {
  const values = (fields as ChatField[]).map((field) => fieldColumns[field]?.(changes[field] as never));
  return Object.assign({}, ...values);
}

const nullsAsAbsent = (changes: ChatChanges) =>
  Object.fromEntries(Object.entries(changes).map(([field, value]) => [field, value ?? undefined]));

// Spelled as in the partial index on the supergroup's id, which serves it only then.
const ofSupergroup = `raw_json IS NOT NULL AND json_extract(raw_json, '$.type._') = 'chatTypeSupergroup'
  AND CAST(json_extract(raw_json, '$.type.supergroup_id') AS TEXT) = ?`;

export function createChatsRepository(db: Db): ChatsRepository {
  const writeRow = (row: Columns & { chat_id: string }) => {
    const columns = Object.keys(row).filter((column) => column !== 'chat_id');
    upsertInto(db, 'td_chats', ['chat_id'], columns)(row);
  };

  const reserveRow = prepared(
    db,
    "INSERT OR IGNORE INTO td_chats (chat_id, access_state, updated_at) VALUES (?, 'unknown', ?)",
  );
  const readAccessState = prepared<{ access_state: ChatAccessState | null }>(
    db,
    'SELECT access_state FROM td_chats WHERE chat_id = ?',
  );
  const readLastMessageId = prepared<{ last_message_id: string | null }>(
    db,
    'SELECT last_message_id FROM td_chats WHERE chat_id = ?',
  );
  const readRaw = prepared<{ raw_json: string | null }>(
    db,
    'SELECT raw_json FROM td_chats WHERE chat_id = ?',
  );
  const writeIsForum = prepared(
    db,
    "UPDATE td_chats SET raw_json = json_set(raw_json, '$.type.is_forum', ?), updated_at = ? WHERE chat_id = ?",
  );
  const chatsOfSupergroup = prepared<{ chat_id: string; is_forum: unknown }>(
    db,
    `SELECT chat_id, json_extract(raw_json, '$.type.is_forum') AS is_forum FROM td_chats WHERE ${ofSupergroup}`,
  );

  const chatSettings = prepared<{
    chat_id: string;
    type: string;
    is_channel: number | null;
    settings_json: string | null;
  }>(
    db,
    `SELECT chat_id, type, is_channel, raw_json -> '$.notification_settings' AS settings_json
     FROM td_chats WHERE raw_json IS NOT NULL`,
  );
  const scopes = createNotificationScopesRepository(db);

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
    if (chatId) writeRow({ chat_id: chatId, access_state: state, updated_at: now });
  };

  /** What the chat leaves to the default of its kind is stored with the value in force, for every reader. */
  const withSettingsInForce = <Chat extends ChatChanges>(chat: Chat, type: Td.ChatType | undefined): Chat => {
    const own = chat.notification_settings;
    if (!own) return chat;
    const defaults = scopes.get(notificationScopeOf(type));
    return { ...chat, notification_settings: effectiveNotificationSettings(own, defaults) };
  };

  const updateFields = (chatId: string, given: ChatChanges, now: number): boolean => {
    const stored = readRaw.get(chatId);
    const chat = parseRecord(stored?.raw_json) as Loose<Td.chat> | null;
    const changes = withSettingsInForce(given, chat?.type);
    const columns = columnsOf(changes);
    if (!stored && Object.keys(columns).length === 0) return false;
    const rawJson = chat && { raw_json: JSON.stringify({ ...chat, ...nullsAsAbsent(changes) }) };
    writeRow({ chat_id: chatId, ...columns, ...rawJson, updated_at: now });
    return true;
  };

  return {
    upsertFromChat(given, now) {
      const chatId = idText(given.id);
      if (!chatId) return;
      const chat = withSettingsInForce(given, given.type);
      writeRow({
        chat_id: chatId,
        ...columnsOf(chat, Object.keys(fieldColumns)),
        username: usernameOf(chat),
        type: typeName(chat.type),
        raw_json: JSON.stringify(chat),
        access_state: 'available',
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
    updateFields,
    updateNotificationScope(scope, settings, now) {
      const hasChanged = !haveSameEffect(scopes.get(scope), settings);
      scopes.set(scope, settings);
      if (!hasChanged) return [];
      return chatSettings.all().flatMap(({ chat_id, type, is_channel, settings_json }) => {
        if (notificationScopeOf({ _: type, is_channel: is_channel === 1 } as Td.ChatType) !== scope)
          return [];
        const own = parseRecord(settings_json) as Td.chatNotificationSettings | null;
        const isAffected = !haveSameEffect(own, effectiveNotificationSettings(own, settings));
        return isAffected && updateFields(chat_id, { notification_settings: own }, now) ? [chat_id] : [];
      });
    },
    updateLastMessageSendState(chatId, oldMessageId, message, now) {
      if (readLastMessageId.get(chatId)?.last_message_id !== oldMessageId) return false;
      return updateFields(chatId, { last_message: message as Td.message }, now);
    },
    updateIsForumInRawJson(chatId, isForum, now) {
      writeIsForum.run(Number(isForum), now, chatId);
    },
    updateIsForumBySupergroupId(supergroupId, isForum, now) {
      const chats = chatsOfSupergroup.all(supergroupId);
      for (const chat of chats) {
        if (chat.is_forum !== Number(isForum)) writeIsForum.run(Number(isForum), now, chat.chat_id);
      }
      return chats.map((chat) => chat.chat_id);
    },
  };
}

function lastMessageColumns(message: Loose<Td.message> | null | undefined): Columns {
  return {
    last_message_id: idText(message?.id),
    last_message_text: describeLastMessage(message),
    last_message_date: message?.date ?? null,
    last_message_is_outgoing: message?.is_outgoing ? 1 : 0,
    last_message_sending_state_json: jsonOrNull(message?.sending_state),
  };
}
