import { useEffect, useMemo, useRef } from 'react';
import { CoalescingTimer, systemClock } from '../../../shared/concurrency';
import type {
  ChatListFilters,
  ChatSummary,
  TelegramEntitySearchItem,
  TelegramEntitySearchRequest,
} from '../../../shared/telegram-records';
import { chatProjectionClient } from '../../foundation/clients';
import { type FollowHandle, type FollowSource, useFollow } from '../../foundation/kit';
import { logFailureAs } from '../../foundation/observability';
import { onProjectionChange } from '../data';

export interface EntitySearchOptions
  extends Pick<TelegramEntitySearchRequest, 'query' | 'listKey' | 'kind' | 'limit'> {
  enabled?: boolean;
  filters?: Pick<ChatListFilters, 'category' | 'workspaceId' | 'classification'>;
  /** A changed value repeats the search. */
  refreshKey?: unknown;
}

interface EntitySearch {
  /**
   * Null until the current search has results, which are kept while it is repeated. After a failure, what
   * this device knows.
   */
  results: TelegramEntitySearchItem[] | null;
  /** The first complete result is still loading, so there may be more. */
  isLoading: boolean;
  error: Error | null;
}

const DEFAULT_LIMIT = 30; // results
/** Changes come in bursts, and each burst should cause only one search. */
const REFRESH_DELAY_MS = 100;
const NO_RESULTS: TelegramEntitySearchItem[] = [];

function requestOf(options: EntitySearchOptions): TelegramEntitySearchRequest | null {
  const { enabled = true, listKey, kind, limit = DEFAULT_LIMIT } = options;
  const query = options.query.trim();
  if (!enabled || !query) return null;

  const { category, workspaceId, classification } = options.filters ?? {};
  // Within a workspace, a category or a list other than the main one, only local chats can match.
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

type Found = TelegramEntitySearchItem[];

/** Calls back shortly after a change that may affect a local search's results; returns a function to stop. */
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
      forumTopicsChanged: true,
    },
    () => timer.schedule(),
  );
  return () => {
    unsubscribe();
    timer.cancel();
  };
}

/**
 * The found chats with newer summaries. A chat that was in the user's lists and is in none any more was
 * deleted or left.
 */
function withSummaries(found: Found, summaries: readonly ChatSummary[]): Found {
  const byId = new Map(summaries.map((summary) => [summary.chatId, summary]));
  return found.flatMap((item) => {
    const chat = item.entityType === 'chat' && byId.get(item.chatId);
    if (!chat) return item;
    const isGone = item.chat.positions.length > 0 && chat.positions.length === 0;
    return isGone ? [] : { ...item, chat };
  });
}

/** Keeps the found chats as the mirror has them without another search; returns a function that stops. */
function followFound(readFound: () => Found, { patch }: FollowHandle<Found>): () => void {
  const changed = new Set<string>();
  const timer = new CoalescingTimer(systemClock, REFRESH_DELAY_MS, () => {
    const chatIds = readFound().flatMap((item) =>
      item.entityType === 'chat' && changed.has(item.chatId) ? item.chatId : [],
    );
    changed.clear();
    if (chatIds.length === 0) return;
    chatProjectionClient
      .getChatSummaries({ chatIds })
      .then(
        ({ items }) => patch((found) => withSummaries(found, items)),
        logFailureAs('Found chats could not be read again'),
      );
  });
  const unsubscribe = onProjectionChange(
    { chatsChanged: true, forumTopicsChanged: true },
    ({ chatsChanged, forumTopicsChanged }) => {
      for (const chatId of [...chatsChanged, ...forumTopicsChanged]) changed.add(chatId);
      timer.schedule();
    },
  );
  return () => {
    unsubscribe();
    timer.cancel();
  };
}

function useSearch(request: TelegramEntitySearchRequest | null, isRepeated: boolean) {
  const held = useRef<Found>([]);
  const source: FollowSource<Found> = {
    subscribe: (handle) =>
      request && isRepeated
        ? onResultsOutdated(request, handle.refresh)
        : followFound(() => held.current, handle),
    read: async () => (request ? (await chatProjectionClient.searchTelegramEntities(request)).items : []),
  };
  const search = useFollow(request && JSON.stringify(request), source);
  useEffect(() => {
    held.current = search.value ?? [];
  }, [search.value]);
  return search;
}

const idOf = (item: TelegramEntitySearchItem) =>
  item.entityType === 'chat' ? `chat:${item.chatId}` : `user:${item.userId}`;

/** Results shown first stay before those that arrive later. */
function joinFinds(local: Found | undefined, all: Found | undefined): Found | null {
  if (!local || !all) return all ?? local ?? null;
  const isShown = new Set(local.map(idOf));
  return [
    ...all.filter((item) => isShown.has(idOf(item))),
    ...all.filter((item) => !isShown.has(idOf(item))),
  ];
}

/**
 * Searches people, groups and channels. What this device knows is answered at once, Telegram's finds follow.
 */
export function useEntitySearch(options: EntitySearchOptions): EntitySearch {
  const request = requestOf(options);
  const asksTelegram = request?.includeGlobal === true;
  const all = useSearch(request, !asksTelegram);
  const local = useSearch(
    asksTelegram ? { ...request, includeGlobal: false, includeRecentlyFound: false } : null,
    false,
  );

  const { refreshKey } = options;
  const searchedFor = useRef(refreshKey);
  const { refresh } = all;
  useEffect(() => {
    if (Object.is(searchedFor.current, refreshKey)) return;
    searchedFor.current = refreshKey;
    void refresh();
  }, [refreshKey, refresh]);

  const found = useMemo(() => joinFinds(local.value, all.value), [local.value, all.value]);
  if (all.error === undefined) return { results: found, isLoading: all.loading, error: null };
  return {
    results: local.value ?? NO_RESULTS,
    isLoading: false,
    error: all.error instanceof Error ? all.error : new Error('Search failed'),
  };
}
