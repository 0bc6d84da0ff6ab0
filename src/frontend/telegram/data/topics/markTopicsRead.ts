import type * as Td from 'tdlib-types';
import { chatProjectionClient } from '../../../foundation/clients';
import { invokeOrThrow } from '../calls/invoke';
import { parseRawJson } from '../calls/parseRawJson';

/** Marks a whole forum as read: each of its topics is read by itself. */
export async function markTopicsRead(chatId: number): Promise<void> {
  const { lookup } = window.zulvo.chats;
  const subscriptionId = crypto.randomUUID();
  // Watching a forum again fetches its topics again.
  const fetchTopics = () => lookup.watchTopics({ subscriptionId, chatId });
  try {
    await fetchTopics();
    const { items } = await chatProjectionClient.listForumTopics({ chatId: String(chatId) });
    for (const { unreadCount, rawJson } of items) {
      const last = parseRawJson<Td.forumTopic>(rawJson)?.last_message;
      if (unreadCount > 0 && last)
        await invokeOrThrow('viewMessages', {
          chat_id: chatId,
          message_ids: [last.id],
          source: { _: 'messageSourceForumTopicHistory' },
          force_read: true,
        });
    }
    await fetchTopics();
  } finally {
    lookup.unwatchTopics(subscriptionId).catch(() => {}); // a watch also ends with its session
  }
}
