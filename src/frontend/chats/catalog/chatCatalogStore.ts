import { create } from 'zustand';
import type { TdChangeSet } from '../../../shared/events';
import type {
  ChatListCursor,
  ChatListFilters,
  ChatListKey,
  ChatSummary,
} from '../../../shared/telegram-records';
import {
  chatListPageSize,
  chatProjectionClient,
  fetchChatListWindow,
  isAccountIdentityPending,
  mergeChatSummaries,
  readChatListPage,
  sameChatOrderEntry,
  sameIdList,
} from '../../foundation/clients';
import { registerReset } from '../../foundation/stores';
import { changesRows, chatsNamedBy } from './changes';
import { appendRows, placeOf, type RowPlace, readListedChats, replaceRows } from './rowPlaces';

/** One for each kind of request: an answer is written only while the counter is still what its request made it. */
interface RequestCounters {
  catalogRequestId: number;
  paginationRequestId: number;
  refreshRequestId: number;
  summaryRequestId: number;
}

export interface ChatCatalogState extends RequestCounters {
  currentListKey: ChatListKey;
  filters: ChatListFilters;
  /** The rows, in list order. */
  chatIds: readonly string[];
  nextCursor: ChatListCursor | null;
  /** Every summary read in this session, whichever list it came with. */
  chatSummaryById: Record<string, ChatSummary>;
  isLoadingInitial: boolean;
  isLoadingMore: boolean;
  /** A refresh was asked for during the first page's load, and follows it. */
  refreshPending: boolean;
  /** Loads a list's first page and supersedes every other request. The same list keeps its rows meanwhile. */
  loadInitial(listKey?: ChatListKey, filters?: ChatListFilters): Promise<void>;
  loadMore(): Promise<void>;
  /** Reads the loaded rows again. */
  refreshList(): Promise<void>;
  /** Reads the summaries of some chats again. */
  refreshVisible(chatIds: readonly (string | number)[]): Promise<void>;
  /** Reads the least that a change requires. One change at a time: the next waits for this one's end. */
  applyChangedEvent(changeSet: TdChangeSet, visibleChatIds: readonly string[]): Promise<void>;
}

function supersedeAll(counters: RequestCounters): RequestCounters {
  return {
    catalogRequestId: counters.catalogRequestId + 1,
    paginationRequestId: counters.paginationRequestId + 1,
    refreshRequestId: counters.refreshRequestId + 1,
    summaryRequestId: counters.summaryRequestId + 1,
  };
}

/** Null while the account is not active; the list is loaded again when it is. */
function unlessPending<Answer>(request: Promise<Answer>): Promise<Answer | null> {
  return request.catch((error) => {
    if (isAccountIdentityPending(error)) return null;
    throw error;
  });
}

export const useChatCatalogStore = create<ChatCatalogState>((set, get) => {
  /** The chats of the summary read that is in flight, with that read's counter. */
  let summaryRead = { requestId: -1, chatIds: [] as string[] };

  /** Where each row stood when it was placed. Its summary may since have been read again, and say otherwise. */
  let places: readonly RowPlace[] = [];
  /** The chats that have changed since the rows were last placed. */
  let unplaced = new Set<string>();
  /** Resolves when the next page that was last asked for has been written, or has failed. */
  let pageEnd: Promise<unknown> = Promise.resolve();

  const placesOf = (summaries: readonly ChatSummary[]) =>
    summaries.map((summary) => placeOf(summary, get().currentListKey));

  const guard = (counter: keyof RequestCounters) => {
    const requestId = get()[counter];
    return () => get()[counter] === requestId;
  };

  /** Writes summaries, and rows if given. What is equal keeps its object; without a change nothing is written. */
  const write = (
    summaries: readonly ChatSummary[],
    rows?: { places: readonly RowPlace[]; nextCursor: ChatListCursor | null },
  ) => {
    const held = get();
    const chatSummaryById = mergeChatSummaries(held.chatSummaryById, summaries);
    const { nextCursor } = rows ?? held;
    const chatIds = rows?.places.map(({ chatId }) => chatId) ?? held.chatIds;
    places = rows?.places ?? places;
    const change = {
      ...(chatSummaryById !== held.chatSummaryById && { chatSummaryById }),
      ...(!sameIdList(chatIds, held.chatIds) && { chatIds }),
      ...(!sameChatOrderEntry(nextCursor, held.nextCursor) && { nextCursor }),
    };
    if (Object.keys(change).length > 0) set(change);
  };

  /** Runs a read that places the rows. The chats that it was meant for stay unplaced unless it returns true. */
  const placing = async (read: (changedIds: ReadonlySet<string>) => Promise<boolean>) => {
    const changedIds = unplaced;
    unplaced = new Set();
    let isPlaced = false;
    try {
      isPlaced = await read(changedIds);
    } finally {
      if (!isPlaced) for (const chatId of changedIds) unplaced.add(chatId);
    }
  };

  /** Moves the chats that have changed to their places, at a cost that does not grow with the loaded rows. */
  const placeChangedRows = async (changedIds: ReadonlySet<string>) => {
    const { currentListKey, filters } = get();
    const isCurrent = guard('catalogRequestId');
    // A page that was read before the change must not be written after it.
    const [listed] = await Promise.all([
      unlessPending(readListedChats(currentListKey, filters, [...changedIds])),
      pageEnd,
    ]);
    if (!listed || !isCurrent()) return false;
    const { nextCursor } = get();
    write(listed, { places: replaceRows(places, changedIds, placesOf(listed), nextCursor), nextCursor });
    return true;
  };

  /** A single page is read again as fast, and a workspace's view has an order of its own. */
  const isPlacingCheaper = () => {
    const { chatIds, filters, isLoadingInitial } = get();
    if (isLoadingInitial || filters.workspaceId || chatIds.length <= chatListPageSize) return false;
    return unplaced.size > 0 && unplaced.size < chatIds.length;
  };

  return {
    catalogRequestId: 0,
    paginationRequestId: 0,
    refreshRequestId: 0,
    summaryRequestId: 0,
    currentListKey: 'main',
    filters: {},
    chatIds: [],
    nextCursor: null,
    chatSummaryById: {},
    isLoadingInitial: false,
    isLoadingMore: false,
    refreshPending: false,

    async loadInitial(listKey = get().currentListKey, filters = {}) {
      const held = get();
      const isNew =
        listKey !== held.currentListKey ||
        filters.category !== held.filters.category ||
        filters.workspaceId !== held.filters.workspaceId;
      set({
        ...supersedeAll(held),
        ...(isNew && { chatIds: [], nextCursor: null }),
        currentListKey: listKey,
        filters,
        isLoadingInitial: true,
        isLoadingMore: false,
        refreshPending: false,
      });
      const isCurrent = guard('catalogRequestId');
      try {
        await placing(async () => {
          const page = await unlessPending(readChatListPage(listKey, filters, null));
          if (!page || !isCurrent()) return false;
          write(page.items, { places: placesOf(page.items), nextCursor: page.nextCursor });
          return true;
        });
      } finally {
        if (isCurrent()) {
          set({ isLoadingInitial: false });
          if (get().refreshPending) await get().refreshList();
        }
      }
    },

    async loadMore() {
      const { isLoadingInitial, isLoadingMore, nextCursor, currentListKey, filters, paginationRequestId } =
        get();
      if (isLoadingInitial || isLoadingMore || !nextCursor) return;
      set({ isLoadingMore: true, paginationRequestId: paginationRequestId + 1 });
      const isCurrent = guard('paginationRequestId');
      const load = unlessPending(readChatListPage(currentListKey, filters, nextCursor))
        .then((page) => {
          if (page && isCurrent())
            write(page.items, {
              places: appendRows(places, placesOf(page.items)),
              nextCursor: page.nextCursor,
            });
        })
        .finally(() => isCurrent() && set({ isLoadingMore: false }));
      pageEnd = Promise.allSettled([load]);
      await load;
    },

    async refreshList() {
      const { isLoadingInitial, isLoadingMore, currentListKey, filters, chatIds, refreshRequestId } = get();
      if (isLoadingInitial) return set({ refreshPending: true });
      set({ refreshPending: false, refreshRequestId: refreshRequestId + 1 });
      const [isCurrent, noPageBegun] = [guard('refreshRequestId'), guard('paginationRequestId')];
      await placing(async (changedIds) => {
        const top = await unlessPending(fetchChatListWindow(currentListKey, chatIds.length, filters));
        if (!top || !isCurrent()) return false;
        // Rows from before a next page would cut that page off again.
        const mayWriteRows = !isLoadingMore && noPageBegun() && get().chatIds.length <= chatIds.length;
        const rows = { places: appendRows([], placesOf(top.items)), nextCursor: top.nextCursor };
        write(top.items, mayWriteRows ? rows : undefined);
        return mayWriteRows || (!filters.workspaceId && placeChangedRows(changedIds));
      });
    },

    async refreshVisible(asked) {
      const requestId = get().summaryRequestId + 1;
      set({ summaryRequestId: requestId });
      const ids = asked.map(String).filter(Boolean);
      if (ids.length === 0) return;
      // The read that this one supersedes will be dropped, and its chats would stay as they were.
      const inherited = summaryRead.requestId === requestId - 1 ? summaryRead.chatIds : [];
      const read = { requestId, chatIds: [...new Set([...ids, ...inherited])] };
      summaryRead = read;
      const answer = await unlessPending(chatProjectionClient.getChatSummaries({ chatIds: read.chatIds }));
      read.chatIds = [];
      if (answer && get().summaryRequestId === requestId) write(answer.items);
    },

    async applyChangedEvent(changeSet, visibleChatIds) {
      const { currentListKey, filters, refreshList, refreshVisible } = get();
      for (const chatId of chatsNamedBy(changeSet, filters)) unplaced.add(chatId);
      if (changesRows(changeSet, currentListKey, filters))
        return isPlacingCheaper() ? placing(placeChangedRows) : refreshList();
      const changed = new Set(changeSet.chatsChanged);
      const stale = visibleChatIds.filter((chatId) => changed.has(chatId));
      if (stale.length > 0) await refreshVisible(stale);
    },
  };
});

registerReset('telegram', () =>
  useChatCatalogStore.setState((state) => ({
    ...useChatCatalogStore.getInitialState(),
    ...supersedeAll(state),
  })),
);
