import { useEffect, useMemo, useSyncExternalStore } from 'react';
import type * as Td from 'tdlib-types';
import type { ChatCategory, ChatListKey, ChatSummary } from '../../../shared/telegram-records';
import { useAccountLifecycle } from '../../foundation/session';
import { ChatCatalog } from './chatCatalog';
import { chatOfSummary } from './chatOfSummary';

export interface ChatCatalogOptions {
  listKey: ChatListKey;
  category?: ChatCategory;
  enabled?: boolean;
  openChatId?: number | null;
}

interface CatalogChats {
  /** In list order; unchanged chats and an unchanged list keep their identity. */
  chats: readonly Td.chat[];
  /** Until the first page is there. It is read again after a failure, and once the account is active. */
  isLoadingInitial: boolean;
  /** Whether there is a next page and none is being loaded. */
  canLoadMore: boolean;
  loadMore(): Promise<void>;
  /** Sets the visible rows, which are reloaded as soon as their chats change. Does not cause a re-render. */
  setVisibleChatIds(chatIds: readonly number[]): void;
}

/** Follows one chat list while it is enabled and the account is active. */
export function useChatCatalog({
  listKey,
  category,
  enabled = true,
  openChatId,
}: ChatCatalogOptions): CatalogChats {
  const isLive = useAccountLifecycle().active && enabled;
  const { catalog, actions } = useMemo(() => {
    const catalog = new ChatCatalog(listKey, category);
    const actions = {
      loadMore: () => catalog.loadMore(),
      setVisibleChatIds: (chatIds: readonly number[]) => catalog.setInView(chatIds.map(String)),
    };
    return { catalog, actions };
  }, [listKey, category]);

  useEffect(() => (isLive ? catalog.follow() : undefined), [isLive, catalog]);
  useEffect(() => catalog.setOpenChat(openChatId ? String(openChatId) : undefined), [catalog, openChatId]);

  const { subscribe, getState } = catalog.list;
  const rows: readonly ChatSummary[] = useSyncExternalStore(subscribe, () => getState().rows);
  const isLoadingInitial = useSyncExternalStore(subscribe, () => !getState().loaded);
  const canLoadMore = useSyncExternalStore(subscribe, () => getState().hasMore && !getState().pending);
  const chats = useMemo(() => rows.map(chatOfSummary), [rows]);
  return useMemo(
    () => ({ chats, isLoadingInitial, canLoadMore, ...actions }),
    [chats, isLoadingInitial, canLoadMore, actions],
  );
}
