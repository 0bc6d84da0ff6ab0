// Caches topics, so that a reopened forum shows them at once.
import { LruMap } from '../../../../shared/lru-map';
import type { ForumTopicRow } from '../../../../shared/telegram-records';
import { registerReset } from '../../../foundation/stores';

const MAX_FORUMS = 48;

const topicsByChat = new LruMap<string, ForumTopicRow[]>(MAX_FORUMS);

export function getCachedForumTopics(chatId: string | number): ForumTopicRow[] | undefined {
  // Keys are strings, so 1 and '1' reach the same entry.
  return topicsByChat.get(String(chatId));
}

export function putCachedForumTopics(chatId: string | number, topics: ForumTopicRow[]): void {
  topicsByChat.set(String(chatId), topics);
}

function clearForumTopicsCache(): void {
  topicsByChat.clear();
}

// After this reset a lookup gives undefined until a new list is put, so a forum starts without
// topics rather than with those of the ended session.
registerReset('cache', clearForumTopicsCache);
