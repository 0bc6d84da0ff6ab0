import { type Db, prepared, transaction } from '../../services/sqlite';
import { parseRecord } from '../../shared/records';
import type { ForumTopicRow } from '../../shared/telegram-records';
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
  /** Stores what an info tells; the rest of a known topic stays. */
  upsertFromInfo(chatId: string, info: ForumTopicInfo | undefined, now: number): void;
  /** Stores a whole topic. */
  upsertFromForumTopic(chatId: string, topic: ForumTopic, now: number): void;
  /** Changes what a partial update tells of a known topic. */
  applyForumTopicUpdate(chatId: string, update: ForumTopicUpdate, now: number): void;
  replaceAllForChat(chatId: string, topics: readonly ForumTopic[], now: number): void;
  /** `date` is in seconds; an unknown topic stays unknown. */
  touchLastMessageDate(chatId: string, topicId: string, date: number, now: number): void;
  /** Pinned topics first in their own order, then the others by their last message. */
  listByChatId(chatId: string): ForumTopicRow[];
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
  const writeRaw = prepared(
    db,
    'UPDATE td_forum_topics SET raw_json = ?, updated_at = ? WHERE chat_id = ? AND message_thread_id = ?',
  );
  const writePinned = prepared(
    db,
    'UPDATE td_forum_topics SET is_pinned = ?, updated_at = ? WHERE chat_id = ? AND message_thread_id = ?',
  );
  const writeDate = prepared(
    db,
    'UPDATE td_forum_topics SET last_message_date = ?, updated_at = ? WHERE chat_id = ? AND message_thread_id = ?',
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
  const removeOne = prepared(db, 'DELETE FROM td_forum_topics WHERE chat_id = ? AND message_thread_id = ?');
  const removeChat = prepared(db, 'DELETE FROM td_forum_topics WHERE chat_id = ?');

  /** The stored topic, or the bare info where only that is known. */
  function readStored(chatId: string, topicId: string): Record<string, unknown> | null {
    return parseRecord(readRaw.get(chatId, topicId)?.raw_json);
  }

  const repository: ForumTopicsRepository = {
    upsertFromInfo(chatId, info, now) {
      const topicId = topicIdOfInfo(info);
      if (!info || !topicId) return;
      const stored = readStored(chatId, topicId);
      const raw = stored && 'info' in stored ? { ...stored, info } : info;
      writeInfo({
        chat_id: chatId,
        message_thread_id: topicId,
        ...infoValues(info),
        raw_json: JSON.stringify(raw),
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
      if (!topicId) return;
      if (update.is_pinned !== undefined) writePinned.run(update.is_pinned ? 1 : 0, now, chatId, topicId);
      const stored = readStored(chatId, topicId);
      const carried = forumTopicUpdateFields.filter((field) => update[field] !== undefined);
      if (!stored || carried.length === 0) return;
      const topic = 'info' in stored ? stored : { info: stored };
      const changes = Object.fromEntries(carried.map((field) => [field, update[field]]));
      writeRaw.run(JSON.stringify({ ...topic, ...changes }), now, chatId, topicId);
    },
    replaceAllForChat(chatId, topics, now) {
      transaction(db, () => {
        removeChat.run(chatId);
        for (const topic of topics) repository.upsertFromForumTopic(chatId, topic, now);
      });
    },
    touchLastMessageDate(chatId, topicId, date, now) {
      writeDate.run(date, now, chatId, topicId);
    },
    listByChatId: (chatId) => readChat.all(chatId),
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
