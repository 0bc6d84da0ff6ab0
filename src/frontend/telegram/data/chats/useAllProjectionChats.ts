import { useEffect, useState } from 'react';
import { errorMessageOr } from '../../../../shared/error-text';
import type { ChatListCursor, ChatListKey, ChatSummary } from '../../../../shared/telegram-records';
import { chatProjectionClient } from '../../../foundation/clients';
import { follow } from '../../../foundation/kit';
import { logFailure } from '../../../foundation/observability';
import { onProjectionChange } from '../updates/projectionChanges';

interface AllProjectionChats {
  /**
   * In the list's order at the beginning, so that no chat moves while the user chooses; new ones come last. Kept while
   * the list is reloaded, and when that fails.
   */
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

/** The new chats, with those that were shown in their places. */
function inPlace(shown: readonly ChatSummary[], chats: readonly ChatSummary[]): ChatSummary[] {
  const byId = new Map(chats.map((chat) => [chat.chatId, chat]));
  const order = new Set([...shown.map(({ chatId }) => chatId), ...byId.keys()]);
  return [...order].flatMap((chatId) => byId.get(chatId) ?? []);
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
      setHeld((last) => {
        const held = last.listKey === listKey ? last : LOADING;
        const summaries = change.summaries ?? held.summaries;
        return {
          ...held,
          listKey,
          ...change,
          summaries: held.isLoading ? summaries : inPlace(held.summaries, summaries),
        };
      });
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
