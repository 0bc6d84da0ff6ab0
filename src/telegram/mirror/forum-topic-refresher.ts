import { type Clock, systemClock } from '../../shared/concurrency';
import { logFailure } from '../../shared/log-record';
import { floodWaitDelayMs, telegramErrorText } from '../../shared/telegram-failures';
import type { ForumTopicActivity } from './forum-topic-activity';
import { type ForumTopic, topicIdOfInfo } from './forum-topics-repository';
import { idText, type Td } from './td';

/** From the last activity of a topic to its fetch, in milliseconds. */
const DEFAULT_DEBOUNCE_MS = 400;
/** The longest delay of a busy topic's fetch, in milliseconds. */
const MAX_DEBOUNCE_MS = 2_000;

/**
 * After a fetch, updates of the same topic mostly repeat what was fetched: for this time, in milliseconds,
 * they start no other.
 */
const HOLD_OFF_MS = 1_500;

/** Telegram's error for a deleted topic; it sends no update about the deletion. */
const deletedTopic = /^(TOPIC[ _])?(NOT FOUND|DELETED|ID_INVALID)$/i;

/** Fetches a forum topic again after activity in it, once for each burst. */
export interface ForumTopicRefresher {
  schedule(activity: ForumTopicActivity): void;
  /**
   * Holds back single fetches while all topics of the chat are loaded. The returned function must be called
   * in any case, with the topics if they were loaded.
   */
  beginChatSnapshot(chatId: string): (topics?: readonly ForumTopic[]) => void;
  stop(): void;
}

export interface ForumTopicRefresherOptions {
  /** Sends one request to Telegram. */
  invoke: (request: Td.getForumTopic) => Promise<unknown>;
  /** Stores a fetched topic; `now` is in milliseconds. */
  upsertForumTopic: (chatId: string, topic: ForumTopic, now: number) => void;
  deleteForumTopic: (chatId: string, topicId: string) => void;
  markForumTopicsChanged: (chatId: string) => void;
  debounceMs?: number;
  clock?: Clock;
}

export function createForumTopicRefresher({
  invoke,
  upsertForumTopic,
  deleteForumTopic,
  markForumTopicsChanged,
  debounceMs = DEFAULT_DEBOUNCE_MS,
  clock = systemClock,
}: ForumTopicRefresherOptions): ForumTopicRefresher {
  const pendingFetches = new Map<string, { cancel: () => void; latestAt: number }>();
  /** Telegram has asked for no requests before this time. */
  let pausedUntil = 0;
  /** By topic and by chat: the time until which their own updates start no fetch; without end while one runs. */
  const topicHeldUntil = new Map<string, number>();
  const chatHeldUntil = new Map<string, number>();
  /** How far the account had read when the topic was last fetched. */
  const knownReadMarkers = new Map<string, string>();
  /** The newest held-off activity of each topic that contained how far the account has read. */
  const heldActivities = new Map<string, ForumTopicActivity>();
  let stopped = false;

  const keyOf = (chatId: string, topicId: string) => `${chatId}:${topicId}`;

  function schedule(activity: ForumTopicActivity): void {
    if (stopped) return;
    const key = keyOf(activity.chatId, activity.topicId);
    const heldUntil = Math.max(topicHeldUntil.get(key) ?? 0, chatHeldUntil.get(activity.chatId) ?? 0);
    if (activity.source !== 'updateForumTopic' || heldUntil <= clock.now()) {
      debounce(activity);
      return;
    }
    if (activity.lastReadInboxMessageId === undefined) return;
    heldActivities.set(key, activity);
    const isFetching = heldUntil === Number.POSITIVE_INFINITY;
    if (!isFetching) release(key);
  }

  /** Fetches after all when the held activity has a read marker that the fetched topic did not show. */
  function release(key: string): void {
    const activity = heldActivities.get(key);
    heldActivities.delete(key);
    if (activity && activity.lastReadInboxMessageId !== knownReadMarkers.get(key)) debounce(activity);
  }

  function debounce({ chatId, topicId }: Pick<ForumTopicActivity, 'chatId' | 'topicId'>): void {
    if (stopped) return;
    const key = keyOf(chatId, topicId);
    const now = clock.now();
    const pending = pendingFetches.get(key);
    pending?.cancel();
    const latestAt = pending?.latestAt ?? now + MAX_DEBOUNCE_MS;
    const fetchAt = Math.max(Math.min(now + debounceMs, latestAt), pausedUntil);
    const cancel = clock.after(fetchAt - now, () => {
      pendingFetches.delete(key);
      void fetchTopic(chatId, topicId);
    });
    pendingFetches.set(key, { cancel, latestAt });
  }

  async function fetchTopic(chatId: string, topicId: string): Promise<void> {
    const key = keyOf(chatId, topicId);
    topicHeldUntil.set(key, Number.POSITIVE_INFINITY);
    try {
      const answer = await invoke({
        _: 'getForumTopic',
        chat_id: Number(chatId),
        forum_topic_id: Number(topicId),
      });
      if (stopped) return;
      const topic = answer as ForumTopic | null;
      if (topic?.info) {
        learnReadMarker(chatId, topic);
        upsertForumTopic(chatId, topic, clock.now());
        markForumTopicsChanged(chatId);
      }
    } catch (error) {
      if (stopped) return;
      if (deletedTopic.test(telegramErrorText(error))) {
        deleteForumTopic(chatId, topicId);
        markForumTopicsChanged(chatId);
        return;
      }
      const waitMs = floodWaitDelayMs(error);
      if (waitMs !== null) {
        pausedUntil = clock.now() + waitMs;
        debounce({ chatId, topicId });
        return;
      }
      console.error('[forumTopicRefresher] getForumTopic failed', chatId, topicId, error);
      logFailure('telegram.topic_refresh_failed', error);
    } finally {
      topicHeldUntil.set(key, clock.now() + HOLD_OFF_MS);
      if (!stopped) release(key);
    }
  }

  function learnReadMarker(chatId: string, topic: ForumTopic): void {
    const topicId = topicIdOfInfo(topic.info);
    const marker = idText(topic.last_read_inbox_message_id);
    if (topicId && marker) knownReadMarkers.set(keyOf(chatId, topicId), marker);
  }

  return {
    schedule,
    beginChatSnapshot(chatId) {
      chatHeldUntil.set(chatId, Number.POSITIVE_INFINITY);
      return (topics = []) => {
        for (const topic of topics) learnReadMarker(chatId, topic);
        chatHeldUntil.set(chatId, clock.now() + HOLD_OFF_MS);
        if (stopped) return;
        for (const [key, activity] of [...heldActivities]) if (activity.chatId === chatId) release(key);
      };
    },
    stop() {
      stopped = true;
      for (const { cancel } of pendingFetches.values()) cancel();
      pendingFetches.clear();
      heldActivities.clear();
      knownReadMarkers.clear();
    },
  };
}
