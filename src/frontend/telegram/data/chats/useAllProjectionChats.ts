import { useEffect, useState } from 'react';
import { errorMessageOr } from '../../../../shared/error-text';
import type { ChatListCursor, ChatListKey, ChatSummary } from '../../../../shared/telegram-records';
import { chatProjectionClient } from '../../../foundation/clients';
import { follow } from '../../../foundation/kit';
import { logFailure } from '../../../foundation/observability';
import { onProjectionChange } from '../updates/projectionChanges';

interface AllProjectionChats {
  /** In the list's order. Kept while the list is reloaded, and when that fails. */
  summaries: ChatSummary[];
  isLoading: boolean;
  error: string | null;
}

const CHATS_PER_PAGE = 200;
const LOADING: AllProjectionChats = { summaries: [], isLoading: true, error: null };

async function readWholeList(listKey: ChatListKey, signal: AbortSignal): Promise<ChatSummary[]> {
  // Keyed by id, since a chat that moves between two pages is returned twice.
  const chats = new Map<string, ChatSummary>();
  let cursor: ChatListCursor | null = null;
  do {
    const page = await chatProjectionClient.listChats({ listKey, limit: CHATS_PER_PAGE, cursor });
    for (const chat of page.items) chats.set(chat.chatId, chat);
    cursor = page.nextCursor;
  } while (cursor && !signal.aborted);
  return [...chats.values()];
}

/** A whole chat list, kept current while enabled. */
export function useAllProjectionChats(
  listKey: ChatListKey = 'main',
  { enabled = true }: { enabled?: boolean } = {},
): AllProjectionChats {
  const [held, setHeld] = useState({ listKey, ...LOADING });

  useEffect(() => {
    if (!enabled) return;
    const release = new AbortController();
    const show = (change: Partial<AllProjectionChats>) =>
      setHeld((last) => ({ ...(last.listKey === listKey ? last : LOADING), listKey, ...change }));
    const follower = follow(
      {
        subscribe: ({ refresh }) => onProjectionChange({ listsChanged: listKey }, refresh),
        read: () => readWholeList(listKey, release.signal),
      },
      (summaries) => show({ summaries, isLoading: false, error: null }),
      (error) => {
        logFailure('useAllProjectionChats failed:', error);
        show({
          isLoading: false,
          error: errorMessageOr(error, 'Failed to load chats'),
        });
      },
    );
    return () => {
      follower.dispose();
      release.abort();
      show({ isLoading: true, error: null }); // ready for the first render of the next load
    };
  }, [listKey, enabled]);

  const { summaries, isLoading, error } = held.listKey === listKey ? held : LOADING;
  return { summaries, isLoading: enabled && isLoading, error };
}
