import { isRecord } from '../../shared/records';
import { type ForumTopic, topicIdOfInfo } from './forum-topics-repository';
import type { Td } from './td';

/** A chat with more pages than this is left partly loaded. */
const MAX_PAGES = 100;

const DEFAULT_PAGE_SIZE = 100;

interface TopicsOffset {
  offset_date: number;
  offset_message_id: number;
  offset_forum_topic_id: number;
}

export interface LoadedForumTopics {
  /** In the order of loading, each topic once. */
  topics: ForumTopic[];
  /** Whether the last page was reached. */
  fullyLoaded: boolean;
}

/** Loads every topic of a chat, page by page. A page that fails fails the whole. */
export async function loadAllForumTopics(
  invoke: (request: Td.getForumTopics) => Promise<unknown>,
  chatId: number,
  pageSize = DEFAULT_PAGE_SIZE,
): Promise<LoadedForumTopics> {
  const topics: ForumTopic[] = [];
  const seenTopicIds = new Set<string>();
  const seenOffsets = new Set<string>();
  let offset: TopicsOffset = { offset_date: 0, offset_message_id: 0, offset_forum_topic_id: 0 };

  for (let pageCount = 0; pageCount < MAX_PAGES; pageCount++) {
    const answer = await invoke({
      _: 'getForumTopics',
      chat_id: chatId,
      query: '',
      ...offset,
      limit: pageSize,
    });
    const page = isRecord(answer) ? answer : {};
    const pageTopics = Array.isArray(page.topics) ? (page.topics as ForumTopic[]) : [];
    if (pageTopics.length === 0) return { topics, fullyLoaded: true };
    for (const topic of pageTopics) {
      const topicId = topicIdOfInfo(topic.info);
      if (topicId && seenTopicIds.has(topicId)) continue;
      if (topicId) seenTopicIds.add(topicId);
      topics.push(topic);
    }
    offset = {
      offset_date: Number(page.next_offset_date ?? 0),
      offset_message_id: Number(page.next_offset_message_id ?? 0),
      offset_forum_topic_id: Number(
        page.next_offset_forum_topic_id ?? page.next_offset_message_thread_id ?? 0,
      ),
    };
    if (Object.values(offset).every((value) => value === 0)) return { topics, fullyLoaded: true };
    // Telegram may return the same page for ever.
    const offsetKey = forumTopicsOffsetKey(offset);
    if (seenOffsets.has(offsetKey)) return { topics, fullyLoaded: false };
    seenOffsets.add(offsetKey);
  }
  return { topics, fullyLoaded: false };
}

function forumTopicsOffsetKey(offset: TopicsOffset): string {
  return `${offset.offset_date}:${offset.offset_message_id}:${offset.offset_forum_topic_id}`;
}
