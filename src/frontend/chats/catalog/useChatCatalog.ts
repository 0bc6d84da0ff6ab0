import { useCallback, useEffect, useMemo, useState } from 'react';
import type * as Td from 'tdlib-types';
import { useShallow } from 'zustand/shallow';
import { CoalescingTimer, systemClock } from '../../../shared/concurrency';
import { sameItems } from '../../../shared/equality';
import type { TdChangeSet } from '../../../shared/events';
import type { ChatListFilters, ChatListKey } from '../../../shared/telegram-records';
import { chatProjectionClient } from '../../foundation/clients';
import { useAccountLifecycle } from '../../foundation/session';
import { mergeChangeSets } from './changes';
import { type ChatCatalogState, useChatCatalogStore } from './chatCatalogStore';
import { chatOfSummary } from './chatOfSummary';

const CHANGE_BATCH_MS = 50;

export interface ChatCatalogOptions {
  listKey: ChatListKey;
  enabled?: boolean;
  filters?: Pick<ChatListFilters, 'category' | 'workspaceId'>;
}

export interface ChatCatalog {
  /** In list order; an unchanged chat, and an unchanged list, keep their objects. */
  chats: Td.chat[];
  isLoadingInitial: boolean;
  isLoadingMore: boolean;
  hasMore: boolean;
  loadMore(): Promise<void>;
  /** The rows in view, which are read again when their chats change. Causes no redraw. */
  setVisibleChatIds(chatIds: readonly (string | number)[]): void;
}

interface RowsInView {
  chatIds: readonly string[];
  /** Loaded chats that changed outside the view; they are read again when they enter it. */
  changedUnseen: Set<string>;
}

function logFailure(error: unknown): void {
  console.warn('[td:catalog] projection read failed', error);
}

/**
 * Hands the mirror's changes to the store, gathered into batches. Returns a function that ends it.
 * A batch waits for the one before it: in a busy account each would otherwise supersede the last one's
 * read, and a long list would never be brought up to date.
 */
function feedChanges(view: RowsInView): () => void {
  let batch: TdChangeSet | undefined;
  let isApplying = false;
  const timer = new CoalescingTimer(systemClock, CHANGE_BATCH_MS, () => {
    if (!batch || isApplying) return;
    const change = batch;
    batch = undefined;
    isApplying = true;
    const { chatSummaryById } = useChatCatalogStore.getState();
    for (const chatId of change.chatsChanged)
      if (chatSummaryById[chatId] && !view.chatIds.includes(chatId)) view.changedUnseen.add(chatId);
    void useChatCatalogStore
      .getState()
      .applyChangedEvent(change, view.chatIds)
      .catch(logFailure)
      .then(() => {
        isApplying = false;
        if (batch) timer.schedule();
      });
  });
  const unsubscribe = chatProjectionClient.onChanged((change) => {
    batch = batch ? mergeChangeSets(batch, change) : change;
    timer.schedule();
  });
  return () => {
    unsubscribe();
    timer.cancel();
    batch = undefined;
  };
}

/** A selector runs at every write and every redraw; this one walks the rows only when they or their chats are others. */
function createChatsSelector(): (state: ChatCatalogState) => Td.chat[] {
  let source: ChatCatalogState | undefined;
  let chats: Td.chat[] = [];
  return (state) => {
    const { chatIds, chatSummaryById } = state;
    if (chatIds === source?.chatIds && chatSummaryById === source.chatSummaryById) return chats;
    source = state;
    const next = chatIds
      .map((chatId) => chatSummaryById[chatId])
      .filter((summary) => summary !== undefined)
      .map(chatOfSummary);
    if (!sameItems(next, chats)) chats = next;
    return chats;
  };
}

/** Binds the catalog to one list for as long as it is enabled and the account is active. */
export function useChatCatalog({ listKey, enabled = true, filters }: ChatCatalogOptions): ChatCatalog {
  const isLive = useAccountLifecycle().active && enabled;
  const { category, workspaceId } = filters ?? {};
  const [view] = useState<RowsInView>(() => ({ chatIds: [], changedUnseen: new Set() }));

  useEffect(() => {
    if (!isLive) return;
    const narrowing = category || workspaceId ? { category, workspaceId } : {};
    useChatCatalogStore.getState().loadInitial(listKey, narrowing).catch(logFailure);
  }, [isLive, listKey, category, workspaceId]);

  useEffect(() => (isLive ? feedChanges(view) : undefined), [isLive, view]);

  const [selectChats] = useState(createChatsSelector);
  const chats = useChatCatalogStore(selectChats);
  const paging = useChatCatalogStore(
    useShallow(({ isLoadingInitial, isLoadingMore, nextCursor, loadMore }) => ({
      isLoadingInitial,
      isLoadingMore,
      hasMore: nextCursor !== null,
      loadMore,
    })),
  );
  const setVisibleChatIds = useCallback(
    (chatIds: readonly (string | number)[]) => {
      view.chatIds = chatIds.map(String);
      const outdated = view.chatIds.filter((chatId) => view.changedUnseen.delete(chatId));
      if (outdated.length > 0) useChatCatalogStore.getState().refreshVisible(outdated).catch(logFailure);
    },
    [view],
  );

  return useMemo(() => ({ chats, ...paging, setVisibleChatIds }), [chats, paging, setVisibleChatIds]);
}
