/*
 * Builds two ways to walk Telegram's search with a cursor: an answer names the message to go on
 * from, and 0 means the end. One way stops at the first page with messages and returns the cursor
 * with it, the other goes on and gathers. Nothing is kept between calls, so whoever reads page by
 * page must hand the cursor back.
 */
import type {
  MessageCollectionOptions,
  MessageSearchPage,
  MessageSearchRequest,
} from '../../shared/telegram-conversations';
import type { Td } from '../mirror';
import type { SendRequest } from '../requests';
import { pageSize } from './page-size';

/**
 * For a part of a chat without matches Telegram may return an empty page; this many in a row count as the
 * end.
 */
const MAX_EMPTY_PAGES = 5;

type SearchFilter = MessageSearchRequest['filter'];

/** Searches the messages of one chat, newest first. */
export interface MessageSearchPager {
  /** One page with finds, or the end. */
  page(
    chatId: number,
    filter: SearchFilter,
    fromMessageId?: number,
    limit?: number,
  ): Promise<MessageSearchPage>;
  /** Many pages at once. */
  all(chatId: number, filter: SearchFilter, options?: MessageCollectionOptions): Promise<Td.message[]>;
}

export function createMessageSearchPager(invoke: SendRequest): MessageSearchPager {
  const search = async (
    chat_id: number,
    filter: SearchFilter,
    query: string,
    from_message_id: number,
    limit: number,
  ) => {
    const { messages, next_from_message_id } = await invoke('searchChatMessages', {
      chat_id,
      query,
      sender_id: null,
      from_message_id,
      offset: 0,
      limit,
      filter,
    });
    return {
      messages: messages ?? [],
      // A response that points back to the same message is the end.
      next: next_from_message_id === from_message_id ? 0 : (next_from_message_id ?? 0),
    };
  };

  return {
    async page(chatId, filter, fromMessageId = 0, limit) {
      let cursor = fromMessageId;
      for (let count = 0; count < MAX_EMPTY_PAGES; count++) {
        const { messages, next } = await search(chatId, filter, '', cursor, pageSize(limit));
        // An empty list goes out only together with 0. An empty page with a further cursor is
        // skipped, for at most five requests in one call.
        if (messages.length > 0 || next === 0) return { messages, nextFromMessageId: next };
        cursor = next;
      }
      return { messages: [], nextFromMessageId: 0 };
    },

    async all(chatId, filter, options = {}) {
      const { query = '', onlyContentKinds = [] } = options;
      const { maxPages = Number.POSITIVE_INFINITY, maxTotal = Number.POSITIVE_INFINITY } = options;
      // Infinity is clamped to 100, the largest page, whereas page() without a limit gets the
      // default of 50.
      const limit = pageSize(options.limitPerPage ?? Number.POSITIVE_INFINITY);
      const kinds = onlyContentKinds.length > 0 ? new Set(onlyContentKinds) : null;
      const collected: Td.message[] = [];
      let cursor = options.fromMessageId ?? 0;
      let emptyPages = 0;
      for (let pages = 0; pages < maxPages && collected.length < maxTotal; pages++) {
        const { messages, next } = await search(chatId, filter, query, cursor, limit);
        const kept = kinds ? messages.filter((message) => kinds.has(message.content._)) : messages;
        // Cuts the last page to fit: with maxTotal 120 and pages of 100, the second adds at most
        // 20.
        collected.push(...kept.slice(0, maxTotal - collected.length));
        // Counts what Telegram returned, not what the filter kept: a full page of other kinds is
        // no sign of the end.
        emptyPages = messages.length === 0 ? emptyPages + 1 : 0;
        if (next === 0 || emptyPages === MAX_EMPTY_PAGES) break;
        cursor = next;
      }
      return collected;
    },
  };
}
