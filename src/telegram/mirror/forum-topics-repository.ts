import { type Db, prepared, transaction } from '../../services/sqlite';
import { parseRecord } from '../../shared/records';
import type { ForumTopicRow } from '../../shared/telegram-records';
import type { StoredChatList } from './chat-lists';
import { orderToInteger } from './chat-positions-repository';
import { idText, type Loose, type Td } from './td';
import { type ColumnValue, upsertInto } from './writes';

/** A forum topic's info; earlier shapes name the topic by its thread and carry the icon's fields flat. */
export type ForumTopicInfo = Loose<Td.forumTopicInfo> & {
  message_thread_id?: number;
  icon_color?: number;
  icon_custom_emoji_id?: string;
};
export type ForumTopic = Omit<Loose<Td.forumTopic>, 'info'> & { info?: ForumTopicInfo };
/** A change of a topic, which may carry the whole topic. */
export type ForumTopicUpdate = Loose<Td.updateForumTopic> & { topic?: ForumTopic };

/** The topics of forums, one row a topic. Chat and topic ids are text, times milliseconds. */
export interface ForumTopicsRepository {
  /** Stores the fields of an info; the rest of a known topic stays. */
  upsertFromInfo(chatId: string, info: ForumTopicInfo | undefined, now: number): void;
  upsertFromForumTopic(chatId: string, topic: ForumTopic, now: number): void;
  /** Changes the fields of a known topic that a partial update contains. */
  applyForumTopicUpdate(chatId: string, update: ForumTopicUpdate, now: number): void;
  replaceAllForChat(chatId: string, topics: readonly ForumTopic[], now: number): void;
  /**
   * Updates the stored topic of a new message, unless the topic is unknown or newer. To be called before the chat takes
   * the message as its last: topics that lack an earlier one stay as they are, or they would seem complete.
   */
  addMessage(chatId: string, topicId: string, message: Loose<Td.message>, now: number): void;
  /** Pinned topics first in their own order, then the others by their last message. */
  listByChatId(chatId: string): ForumTopicRow[];
  /** The topics whose stored last message is one of these. */
  idsEndingWith(chatId: string, messageIds: readonly number[]): string[];
  /** How far a known topic was read when it was last stored. */
  lastReadMessageId(chatId: string, topicId: string): string | null;
  /** The forums of a chat list that have topics with unread messages. */
  unreadForumsOf(list: StoredChatList): string[];
  deleteByKey(chatId: string, topicId: string): void;
  deleteByChatId(chatId: string): void;
}

/** What a partial update may carry, and what is kept of it inside the stored topic. */
const forumTopicUpdateFields = [
  'is_pinned',
  'notification_settings',
  'last_read_inbox_message_id',
  'last_read_outbox_message_id',
  'unread_mention_count',
  'unread_reaction_count',
  'draft_message',
] as const satisfies readonly (keyof Td.updateForumTopic)[];

const key = ['chat_id', 'message_thread_id'] as const;

const infoColumns = [
  'name',
  'icon_custom_emoji_id',
  'icon_color',
  'is_general',
  'is_closed',
  'is_hidden',
  'raw_json',
  'updated_at',
] as const;

/** The topic's id as text; null when the info has none. */
export function topicIdOfInfo(info: ForumTopicInfo | undefined): string | null {
  return idText(info?.message_thread_id ?? info?.forum_topic_id);
}

export function createForumTopicsRepository(db: Db): ForumTopicsRepository {
  const writeInfo = upsertInto(db, 'td_forum_topics', key, infoColumns);
  const writeTopic = upsertInto(db, 'td_forum_topics', key, [
    ...infoColumns,
    'is_pinned',
    'unread_count',
    'last_message_date',
    'order_key',
  ]);
  const readRaw = prepared<{ raw_json: string | null }>(
    db,
    'SELECT raw_json FROM td_forum_topics WHERE chat_id = ? AND message_thread_id = ?',
  );
  const readChat = prepared<ForumTopicRow>(
    db,
    `SELECT chat_id AS chatId, message_thread_id AS messageThreadId, name,
       icon_custom_emoji_id AS iconCustomEmojiId, icon_color AS iconColor, is_general AS isGeneral,
       is_closed AS isClosed, is_hidden AS isHidden, is_pinned AS isPinned, unread_count AS unreadCount,
       last_message_date AS lastMessageDate, CAST(order_key AS REAL) AS orderKey, raw_json AS rawJson,
       updated_at AS updatedAt
     FROM td_forum_topics WHERE chat_id = ?
     ORDER BY is_pinned DESC,
       CASE WHEN is_pinned THEN order_key ELSE COALESCE(last_message_date, 0) END DESC,
       order_key DESC`,
  );
  const readEnding = prepared<{ topicId: string }>(
    db,
    `SELECT message_thread_id AS topicId FROM td_forum_topics
     WHERE chat_id = ? AND json_extract(raw_json, '$.last_message.id') IN (SELECT value FROM json_each(?))`,
  );
  const readUnreadForums = prepared<{ chatId: string }>(
    db,
    `SELECT DISTINCT t.chat_id AS chatId
     FROM td_forum_topics t JOIN td_chat_positions p ON p.chat_id = t.chat_id
     WHERE t.unread_count > 0 AND p.list_kind = @listKind AND p.folder_id = @folderId`,
  );
  const readGap = prepared(
    db,
    `SELECT 1 FROM td_chats c WHERE c.chat_id = ? AND c.last_message_date >
       (SELECT MAX(t.last_message_date) FROM td_forum_topics t WHERE t.chat_id = c.chat_id)`,
  );
  const removeOne = prepared(db, 'DELETE FROM td_forum_topics WHERE chat_id = ? AND message_thread_id = ?');
  const removeChat = prepared(db, 'DELETE FROM td_forum_topics WHERE chat_id = ?');

  const readStored = (chatId: string, topicId: string): ForumTopic | null =>
    parseRecord(readRaw.get(chatId, topicId)?.raw_json);

  const repository: ForumTopicsRepository = {
    upsertFromInfo(chatId, info, now) {
      const topicId = topicIdOfInfo(info);
      if (!info || !topicId) return;
      writeInfo({
        chat_id: chatId,
        message_thread_id: topicId,
        ...infoValues(info),
        raw_json: JSON.stringify({ ...readStored(chatId, topicId), info }),
        updated_at: now,
      });
    },
    upsertFromForumTopic(chatId, topic, now) {
      const topicId = topicIdOfInfo(topic.info);
      if (!topic.info || !topicId) return;
      writeTopic({
        chat_id: chatId,
        message_thread_id: topicId,
        ...infoValues(topic.info),
        is_pinned: topic.is_pinned ? 1 : 0,
        unread_count: Number(topic.unread_count ?? 0),
        last_message_date: topic.last_message?.date ?? null,
        order_key: orderToInteger(topic.order),
        raw_json: JSON.stringify(topic),
        updated_at: now,
      });
    },
    applyForumTopicUpdate(chatId, update, now) {
      const topicId = idText(update.forum_topic_id);
      const topic = topicId && readStored(chatId, topicId);
      if (!topic) return;
      // Telegram leaves out the draft that was deleted; any other field that is missing stays as it was.
      const carried = forumTopicUpdateFields.filter(
        (field) => update[field] !== undefined || field === 'draft_message',
      );
      const changes: ForumTopic = Object.fromEntries(carried.map((field) => [field, update[field]]));
      const lastMessageId = topic.last_message?.id ?? Number.POSITIVE_INFINITY;
      if ((update.last_read_inbox_message_id ?? 0) >= lastMessageId) changes.unread_count = 0;
      repository.upsertFromForumTopic(chatId, { ...topic, ...changes }, now);
    },
    replaceAllForChat(chatId, topics, now) {
      transaction(db, () => {
        removeChat.run(chatId);
        for (const topic of topics) repository.upsertFromForumTopic(chatId, topic, now);
      });
    },
    addMessage(chatId, topicId, message, now) {
      const topic = readStored(chatId, topicId);
      const last = topic?.last_message;
      if (!last || last.id >= (message.id ?? 0) || readGap.get(chatId)) return;
      const unread_count = (topic.unread_count ?? 0) + (message.is_outgoing ? 0 : 1);
      const last_message = message as Td.message;
      repository.upsertFromForumTopic(chatId, { ...topic, last_message, unread_count }, now);
    },
    listByChatId: (chatId) => readChat.all(chatId),
    idsEndingWith: (chatId, messageIds) =>
      readEnding.all(chatId, JSON.stringify(messageIds)).map(({ topicId }) => topicId),
    lastReadMessageId: (chatId, topicId) => idText(readStored(chatId, topicId)?.last_read_inbox_message_id),
    unreadForumsOf: (list) => readUnreadForums.all(list).map(({ chatId }) => chatId),
    deleteByKey(chatId, topicId) {
      removeOne.run(chatId, topicId);
    },
    deleteByChatId(chatId) {
      removeChat.run(chatId);
    },
  };
  return repository;
}

type InfoColumn = Exclude<(typeof infoColumns)[number], 'raw_json' | 'updated_at'>;

function infoValues(info: ForumTopicInfo): Record<InfoColumn, ColumnValue> {
  const emojiId = idText(info.icon?.custom_emoji_id ?? info.icon_custom_emoji_id);
  return {
    name: info.name ?? null,
    icon_custom_emoji_id: emojiId && emojiId !== '0' ? emojiId : null, // Telegram's 0 stands for none
    icon_color: info.icon?.color ?? info.icon_color ?? null,
    is_general: info.is_general ? 1 : 0,
    is_closed: info.is_closed ? 1 : 0,
    is_hidden: info.is_hidden ? 1 : 0,
  };
}
