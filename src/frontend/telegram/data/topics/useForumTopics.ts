import { useEffect, useMemo, useState } from 'react';
import { sameFields, sameItems } from '../../../../shared/equality';
import type { ForumTopicRow } from '../../../../shared/telegram-records';
import { chatProjectionClient } from '../../../foundation/clients';
import { follow } from '../../../foundation/kit';
import { onProjectionChange } from '../updates/projectionChanges';
import { getCachedForumTopics, putCachedForumTopics } from './forumTopicsCache';
import { applyTopicStateOverrides, useTopicStateOverrides } from './topicStateOverrides';

const NO_TOPICS: ForumTopicRow[] = [];

/** The fields that a row displays. */
const SHOWN_FIELDS = [
  'chatId',
  'messageThreadId',
  'name',
  'iconCustomEmojiId',
  'iconColor',
  'isGeneral',
  'isClosed',
  'isHidden',
  'isPinned',
  'unreadCount',
  'lastMessageDate',
  'orderKey',
  'rawJson',
] as const;

/** Has the main process load a forum's topics and reports each new list; returns a function that stops. */
function followTopics(chatId: number, onTopics: (topics: ForumTopicRow[]) => void): () => void {
  const { lookup } = window.zulvo.chats;
  const subscriptionId = crypto.randomUUID();
  // If the watch fails, the mirror's topics are still shown. Signing out ends a watch as well.
  lookup.watchTopics({ subscriptionId, chatId }).catch(() => {});

  let topics: ForumTopicRow[] = getCachedForumTopics(chatId) ?? NO_TOPICS;
  const known = new Map(topics.map((row) => [row.messageThreadId, row.updatedAt]));
  let isFirstAnswer = true;
  const follower = follow(
    {
      subscribe: ({ refresh }) =>
        onProjectionChange({ forumTopicsChanged: chatId, chatsChanged: chatId }, refresh),
      read: () =>
        chatProjectionClient.listForumTopics({ chatId: String(chatId), known: Object.fromEntries(known) }),
    },
    ({ items, order = items.map((row) => row.messageThreadId) }) => {
      // An empty first result may only mean that the watch has not filled the mirror yet.
      const isPremature = isFirstAnswer && order.length === 0;
      isFirstAnswer = false;
      if (isPremature) return;

      const rows = new Map(topics.map((row) => [row.messageThreadId, row]));
      for (const row of items) {
        known.set(row.messageThreadId, row.updatedAt);
        // An unchanged row keeps its object, so that it does not re-render.
        if (!sameFields(rows.get(row.messageThreadId), row, SHOWN_FIELDS)) rows.set(row.messageThreadId, row);
      }
      const next = order.flatMap((threadId) => rows.get(threadId) ?? []);
      if (sameItems(next, topics)) return;
      topics = next;
      putCachedForumTopics(chatId, topics);
      onTopics(topics);
    },
  );
  return () => {
    follower.dispose();
    lookup.unwatchTopics(subscriptionId).catch(() => {}); // signing out ends a watch as well
  };
}

/** A forum's topics with the user's pending changes applied; none while not enabled. */
export function useForumTopics(
  chatId: number | null | undefined,
  enabled: boolean,
): { topics: ForumTopicRow[] } {
  const forumId = (enabled && chatId) || null;
  const readCache = () => ({ forumId, rows: (forumId && getCachedForumTopics(forumId)) || NO_TOPICS });
  const [shown, setShown] = useState(readCache);
  // Reset during render, so that no frame shows the topics of another chat.
  if (shown.forumId !== forumId) setShown(readCache);

  useEffect(() => {
    if (!forumId) return;
    return followTopics(forumId, (rows) =>
      setShown((last) => (last.forumId === forumId ? { forumId, rows } : last)),
    );
  }, [forumId]);

  const overrides = useTopicStateOverrides((state) => state.overrides);
  const rows = shown.forumId === forumId ? shown.rows : NO_TOPICS;
  return { topics: useMemo(() => applyTopicStateOverrides(rows, overrides), [rows, overrides]) };
}
