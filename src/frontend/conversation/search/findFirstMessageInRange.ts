import type * as Td from 'tdlib-types';
import { fetchHistoryPage, invokeRaw, isRefusal, messageForumTopicId } from '../../telegram/data';

export type JumpResult = { status: 'found'; message: Td.message } | { status: 'empty' | 'error' };

const PAGE_SIZE = 100; // messages
const MAX_MESSAGES = 500;

/**
 * The earliest message between two Unix times, both inclusive, in a chat or topic. Telegram can only find the
 * last message before a time, so this reads backwards from there, up to a limited number of messages.
 */
export async function findFirstMessageInRange(
  chatId: number,
  topicId: number | null,
  from: number,
  to: number,
): Promise<JumpResult> {
  const isInRange = ({ date }: Td.message) => from <= date && date <= to;
  const anchor = await invokeRaw('getChatMessageByDate', { chat_id: chatId, date: to });
  if (isRefusal(anchor)) return { status: /not found/i.test(anchor.error) ? 'empty' : 'error' };
  if (!isInRange(anchor)) return { status: 'empty' };

  // The found message may belong to another topic.
  let earliest = !topicId || messageForumTopicId(anchor) === topicId ? anchor : null;
  let cursor = anchor.id;
  for (let count = 0; count < MAX_MESSAGES; ) {
    const page = await fetchHistoryPage(chatId, cursor, 0, PAGE_SIZE, topicId).catch(() => null);
    if (!page && !earliest) return { status: 'error' };
    // Telegram may return fewer messages than requested: only a page without older messages is the end.
    const older = (page?.messages ?? []).filter((message) => message !== null && message.id < cursor);
    const oldest = older.at(-1);
    earliest = older.findLast((message) => message && isInRange(message)) ?? earliest;
    if (!oldest || oldest.date < from) break;
    cursor = oldest.id;
    count += older.length;
  }
  return earliest ? { status: 'found', message: earliest } : { status: 'empty' };
}
