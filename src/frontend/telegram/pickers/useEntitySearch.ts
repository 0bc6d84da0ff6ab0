import { useEffect, useRef } from 'react';
import { CoalescingTimer, systemClock } from '../../../shared/concurrency';
import type {
  ChatListFilters,
  TelegramEntitySearchItem,
  TelegramEntitySearchRequest,
} from '../../../shared/telegram-records';
import { chatProjectionClient } from '../../foundation/clients';
import { useFollow } from '../../foundation/kit';
import { onProjectionChange } from '../data';

export interface EntitySearchOptions
  extends Pick<TelegramEntitySearchRequest, 'query' | 'listKey' | 'kind' | 'limit'> {
  enabled?: boolean;
  filters?: Pick<ChatListFilters, 'category' | 'workspaceId' | 'classification'>;
  /** Another value searches again. */
  refreshKey?: unknown;
}

export interface EntitySearch {
  /** Null until this very search has an answer; they stay while it is repeated. Empty after a failure. */
  results: TelegramEntitySearchItem[] | null;
  /** The first answer to this search is on its way. */
  isLoading: boolean;
  error: Error | null;
}

const DEFAULT_LIMIT = 30; // results
/** Changes come in bursts; one search follows each. */
const REFRESH_DELAY_MS = 100;
const NO_RESULTS: TelegramEntitySearchItem[] = [];

function requestOf(options: EntitySearchOptions): TelegramEntitySearchRequest | null {
  const { enabled = true, listKey, kind, limit = DEFAULT_LIMIT } = options;
  const query = options.query.trim();
  if (!enabled || !query) return null;

  const { category, workspaceId, classification } = options.filters ?? {};
  // Within a workspace, a category or another list only local chats can match.
  const asksTelegram = !workspaceId && (category ?? 'all') === 'all' && (listKey ?? 'main') === 'main';
  return {
    query,
    listKey,
    kind,
    limit,
    ...((category || workspaceId) && {
      filters: { category, workspaceId, ...(classification && { classification }) },
    }),
    includeGlobal: asksTelegram,
    includeRecentlyFound: asksTelegram,
  };
}

/** Calls back soon after a change that may alter the answer of a local search; returns a function that stops. */
function onResultsOutdated({ listKey = 'main', filters }: TelegramEntitySearchRequest, refresh: () => void) {
  const category = filters?.category ?? 'all';
  const listsPeople = Boolean(filters?.workspaceId) && (category === 'all' || category === 'direct_messages');
  const timer = new CoalescingTimer(systemClock, REFRESH_DELAY_MS, refresh);
  const unsubscribe = onProjectionChange(
    {
      listsChanged: listKey,
      chatsChanged: true,
      usersChanged: category === 'bots' || listsPeople,
      unreadCountsChanged: category === 'unread',
      forumTopicsChanged: category === 'unread',
    },
    () => timer.schedule(),
  );
  return () => {
    unsubscribe();
    timer.cancel();
  };
}

/** Searches people, groups and channels. A search among local chats only is kept current. */
export function useEntitySearch(options: EntitySearchOptions): EntitySearch {
  const request = requestOf(options);
  const { value, loading, error, refresh } = useFollow(request && JSON.stringify(request), {
    subscribe:
      request?.includeGlobal === false ? (handle) => onResultsOutdated(request, handle.refresh) : undefined,
    read: async () => (request ? (await chatProjectionClient.searchTelegramEntities(request)).items : []),
  });

  const { refreshKey } = options;
  const searchedFor = useRef(refreshKey);
  useEffect(() => {
    if (Object.is(searchedFor.current, refreshKey)) return;
    searchedFor.current = refreshKey;
    void refresh();
  }, [refreshKey, refresh]);

  if (error === undefined) return { results: value ?? null, isLoading: loading, error: null };
  return {
    results: NO_RESULTS,
    isLoading: false,
    error: error instanceof Error ? error : new Error('Search failed'),
  };
}
