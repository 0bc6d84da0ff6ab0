import type * as Td from 'tdlib-types';
import { fetchHistoryPage, invokeRaw, isRefusal } from '../../telegram/data';

export type JumpResult = { status: 'found'; message: Td.message } | { status: 'empty' | 'error' };

const PAGE_SIZE = 100; // messages
const MAX_PAGES = 5;

/**
 * The earliest message between two Unix times, both inclusive, in a chat or one of its topics. Telegram only finds
 * the last message before a moment, so this reads back from there, a limited number of pages.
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

  // The anchor may belong to another topic.
  let best = topicId ? null : anchor;
  let cursor = anchor.id;
  for (let pageIndex = 0; pageIndex < MAX_PAGES; pageIndex += 1) {
    const offset = pageIndex === 0 ? -1 : 0;
    const page = await fetchHistoryPage(chatId, cursor, offset, PAGE_SIZE, topicId).catch(() => null);
    if (!page && !best) return { status: 'error' };
    const oldestFirst = (page?.messages ?? [])
      .filter((message) => message !== null)
      .sort((a, b) => a.id - b.id);
    const earliest = oldestFirst.find(isInRange);
    if (earliest && (!best || earliest.id < best.id)) best = earliest;
    const [oldest] = oldestFirst;
    if (!oldest || oldest.date < from || oldest.id >= cursor) break;
    cursor = oldest.id;
  }
  return best ? { status: 'found', message: best } : { status: 'empty' };
}
