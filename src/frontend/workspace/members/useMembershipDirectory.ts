/*
 * Feeds a member list from the grid store, page by page, and keeps its rows and profiles fresh.
 * The query gives a context key, under which the store holds the loaded ids and the loading state;
 * a new key starts a first load unless that context is loaded or loading. The grid reports its
 * visible range, which both triggers the next page and selects the ids whose missing profiles are
 * fetched. Changes of Telegram users arrive in batches: they refresh the profiles of listed
 * people, and where the list may grow, they reload its rows.
 */
import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { CoalescingTimer, systemClock } from '../../../shared/concurrency';
import { sameEntries } from '../../../shared/equality';
import {
  cacheGridUsers,
  ensureGridContext,
  getGridContext,
  loadGridPage,
  type MembershipGridContext,
  type MembershipGridQuery,
  membershipScopeKey,
  useMembershipGridStore,
  useUserStore,
} from '../../foundation/stores';
import { hydrateUsersGuarded, onProjectionChange } from '../../telegram/data';
import { useEndReachedLoader, type VisibleRange } from '../common';

const MEMBER_PAGE_SIZE = 60;
const DISCOVERY_DELAY_MS = 400;

type DirectoryQuery = Omit<MembershipGridQuery, 'currentUserId' | 'pageSize'>;

export interface MembershipDirectory
  extends Pick<
    MembershipGridContext,
    | 'orderedUserIds'
    | 'hasMore'
    | 'loading'
    | 'initialized'
    | 'error'
    | 'undiscoveredCount'
    | 'undiscoveredMembers'
    | 'isDiscovering'
  > {
  contextKey: string;
  /** The loaded ids from one page before the visible range to one page after it. */
  nearbyUserIds: readonly string[];
  /** The grid's range handler: loads more at the end, and updates the nearby ids. */
  onRange(range: VisibleRange): void;
  /** Reloads all shown rows, and at least `count`. */
  refreshLoadedWindow(count?: number): void;
}

/**
 * A constant, because a new empty array on each run would fail the shallow comparison below.
 */
const NONE: readonly never[] = [];

/** Connects one member list to its rows in the grid store. A list that is in the store is not read again. */
export function useMembershipDirectory(listed: DirectoryQuery): MembershipDirectory {
  const currentUserId = useUserStore((state) => state.user_id);
  const query = { ...listed, currentUserId, pageSize: MEMBER_PAGE_SIZE };
  const contextKey = membershipScopeKey(query);
  const list = useMembershipGridStore(
    useShallow(({ contexts: { [contextKey]: context } }) => ({
      orderedUserIds: context?.orderedUserIds ?? NONE,
      hasMore: context?.hasMore ?? true,
      loading: context?.loading ?? true,
      initialized: context?.initialized ?? false,
      error: context?.error ?? null,
      undiscoveredCount: context?.undiscoveredCount ?? 0,
      undiscoveredMembers: context?.undiscoveredMembers ?? NONE,
      isDiscovering: context?.isDiscovering ?? false,
    })),
  );

  // `query` is a new object on each render. The effect event reads the latest one, while the
  // effect itself runs again only for a new context key.
  const ensure = useEffectEvent(() => ensureGridContext(query));
  useEffect(() => {
    // Must come before the lookup and the load, which both address the context by its key.
    ensure();
    const context = getGridContext(contextKey);
    if (!context?.initialized && !context?.loading) void loadGridPage(contextKey, true);
  }, [contextKey]);

  // The page is stored with its context key, so a page that belongs to another list counts as 0
  // without a separate reset.
  const [visible, setVisible] = useState({ contextKey, page: 0 });
  const page = visible.contextKey === contextKey ? visible.page : 0;
  const { orderedUserIds } = list;
  const nearbyUserIds = useMemo(() => {
    const size = 3 * MEMBER_PAGE_SIZE;
    // With 1000 ids, page 5 starts at 240 and covers pages 4 to 6. Near the end the window moves
    // back to stay full: with 200 ids, page 3 starts at 20, not 120. With fewer than 180 ids it
    // starts at 0.
    const start = Math.max(0, Math.min((page - 1) * MEMBER_PAGE_SIZE, orderedUserIds.length - size));
    return orderedUserIds.slice(start, start + size);
  }, [orderedUserIds, page]);
  useVisibleMemberProfiles(orderedUserIds, nearbyUserIds);
  const refreshLoadedWindow = useCallback(
    (count = 0) => void loadGridPage(contextKey, true, count),
    [contextKey],
  );
  // Only a list that collapses undiscovered members can gain rows from a newly seen person, and
  // then only if some are undiscovered, discovery is running or a search is active.
  const mayGrow =
    listed.collapseUndiscovered === true &&
    (list.isDiscovering || list.undiscoveredCount > 0 || !!listed.searchQuery);
  // A fully loaded list asks for room for the new rows too: 60 shown and 2 found asks for at least
  // 62. With more pages to come, the shown rows suffice.
  useDiscoveredUsers(list.initialized && mayGrow, (count) =>
    refreshLoadedWindow(list.hasMore ? 0 : orderedUserIds.length + count),
  );

  const loadAtEnd = useEndReachedLoader({
    scopeKey: `${listed.entityType}-members:${contextKey}`,
    itemCount: orderedUserIds.length,
    hasMore: list.hasMore,
    loading: list.loading,
    loadMore: () => loadGridPage(contextKey),
  });

  return {
    ...list,
    contextKey,
    nearbyUserIds,
    onRange(range) {
      // A range that starts at row 130 is on page 2. Scrolling within a page leaves the state
      // alone and so causes no render.
      const next = { contextKey, page: Math.floor(range.startIndex / MEMBER_PAGE_SIZE) };
      if (!sameEntries<unknown>(visible, next)) setVisible(next);
      loadAtEnd(range);
    },
    refreshLoadedWindow,
  };
}

/** Loads missing profiles near the view, and reloads the list's profiles when Telegram changes them. */
function useVisibleMemberProfiles(listedIds: readonly string[], nearbyIds: readonly string[]): void {
  // Ids with a request under way, so that scrolling back and forth does not ask for them twice.
  const fetching = useRef(new Set<string>());
  useEffect(() => {
    const { usersById } = useMembershipGridStore.getState();
    // After a restart Telegram has to be asked for the photos again.
    const hasProfile = (id: string) => id in usersById && usersById[id]?.profile_photo?.small.id !== 0;
    // A cached user without a photo counts as complete; one whose small photo has the file id 0 is
    // fetched again.
    const missing = nearbyIds.filter((id) => !hasProfile(id) && !fetching.current.has(id));
    if (missing.length === 0) return;
    for (const id of missing) fetching.current.add(id);
    void hydrateUsersGuarded(missing, { onCached: cacheGridUsers }).then((users) => {
      cacheGridUsers(users);
      for (const id of missing) fetching.current.delete(id);
    });
  }, [nearbyIds]);

  useChangedUsers(true, FRAME_MS, (changed) => {
    const listed = listedIds.filter((id) => changed.has(id));
    if (listed.length > 0) void hydrateUsersGuarded(listed).then(cacheGridUsers);
  });
}

/** Reports how many people Telegram has sent for the first time; a list cannot show them before that. */
function useDiscoveredUsers(enabled: boolean, onFound: (count: number) => void): void {
  // Found people may still be absent from the grid store when the next batch names them. This set
  // makes each count once.
  const seen = useRef(new Set<string>());
  useChangedUsers(enabled, DISCOVERY_DELAY_MS, (changed) => {
    const { usersById } = useMembershipGridStore.getState();
    const found = [...changed].filter((id) => !(id in usersById) && !seen.current.has(id));
    for (const id of found) seen.current.add(id);
    if (found.length > 0) onFound(found.length);
  });
}

const FRAME_MS = 16;

/** Passes on the ids of changed Telegram users, in batches. */
function useChangedUsers(
  enabled: boolean,
  delayMs: number,
  onBatch: (userIds: ReadonlySet<string>) => void,
): void {
  // Calls the callback of the latest render, so a new callback does not cause a new subscription.
  const handOver = useEffectEvent(onBatch);
  useEffect(() => {
    if (!enabled) return;
    let batch = new Set<string>();
    const timer = new CoalescingTimer(systemClock, delayMs, () => {
      handOver(batch);
      // A new set instead of clearing the old one, which has been handed to the receiver.
      batch = new Set();
    });
    const unsubscribe = onProjectionChange({ usersChanged: true }, ({ usersChanged }) => {
      for (const id of usersChanged) batch.add(id);
      timer.schedule();
    });
    // Ids still waiting in the batch are dropped when the hook is disabled or unmounted.
    return () => {
      unsubscribe();
      timer.cancel();
    };
  }, [enabled, delayMs]);
}
