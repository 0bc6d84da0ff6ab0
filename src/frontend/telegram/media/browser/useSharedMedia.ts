/*
 * Pages through a chat's media of one kind and carries on into the basic group it was upgraded
 * from. The page reader turns a cursor into rows and the next cursor, usePagedList collects the
 * rows, and the hook sorts them and removes duplicates.
 */
import { useMemo } from 'react';
import type * as Td from 'tdlib-types';
import type { MessageSearchPage } from '../../../../shared/telegram-conversations';
import { usePagedList } from '../../../foundation/kit';
import { logFailure } from '../../../foundation/observability';
import { lookupMigratedFromChatId, messageKey } from '../../data';
import { mergeMessagesNewestFirst } from '../messageMedia';
import { SHARED_MEDIA_TABS, type SharedMediaKind } from './tabs';

const PAGE_SIZE = 50;

function fetchSharedMediaPage(
  chatId: number,
  filter: Td.SearchMessagesFilter$Input,
  fromMessageId = 0,
  limit = PAGE_SIZE,
): Promise<MessageSearchPage> {
  return window.zulvo.chats.history.searchPage({ chatId, filter, fromMessageId, limit });
}

interface Cursor {
  chatId: number;
  /** 0 starts at the chat's newest message. */
  fromMessageId: number;
}

/** Reads a chat's media, followed by those of the basic group that it was upgraded from. */
function createPageReader(ownChatId: number, kind: SharedMediaKind) {
  const { filter, title } = SHARED_MEDIA_TABS[kind];
  // Looked up alongside the first page and kept for the reader's later pages, but awaited only
  // when a chat has run out.
  let migratedFrom: Promise<number | null> | undefined;

  return async (cursor: Cursor | null) => {
    const { chatId, fromMessageId } = cursor ?? { chatId: ownChatId, fromMessageId: 0 };
    migratedFrom ??= lookupMigratedFromChatId(ownChatId);
    try {
      const { messages: rows, nextFromMessageId } = await fetchSharedMediaPage(chatId, filter, fromMessageId);
      // A next id of 0 means that this chat has no older matches.
      if (nextFromMessageId !== 0) return { rows, nextCursor: { chatId, fromMessageId: nextFromMessageId } };
      const olderChatId = await migratedFrom;
      // The second test ends the list after the old group: chat 1 leads to -7, and -7 leads to
      // null.
      const continues = olderChatId && olderChatId !== chatId;
      return { rows, nextCursor: continues ? { chatId: olderChatId, fromMessageId: 0 } : null };
    } catch (error) {
      logFailure(`Error loading ${title}:`, error);
      // Thrown on after logging, so that the list learns of the failure and hasFailed can be set.
      throw error;
    }
  };
}

/** The shared media of one kind, newest first. A failed page ends the list. */
export function useSharedMedia(chatId: number, kind: SharedMediaKind) {
  const { rows, loading, pending, hasMore, error, loadMore } = usePagedList<Td.message, Cursor>(
    `${chatId}:${kind}`,
    {
      readPage: createPageReader(chatId, kind),
      keyOf: messageKey,
      pageSize: PAGE_SIZE,
    },
  );
  // Merging with an empty list serves to drop messages that two pages share. While a page loads
  // hasMore holds, but an error clears it.
  return {
    items: useMemo(() => mergeMessagesNewestFirst([], rows), [rows]),
    isLoading: loading || pending !== null,
    hasMore: !error && (loading || hasMore),
    hasFailed: Boolean(error),
    loadMore,
  };
}
