/*
 * Follows a workspace's cached activity feed and holds the latest read in React state. Each read
 * asks for entries up to a limit kept in a ref, so paging means raising that limit and reading
 * again, after fetching older entries if the stored ones have run out. Database changes for the
 * workspace trigger the same read. The second hook turns the quick link events of a local store
 * into feed items and shares no state with the first.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { errorMessage } from '../../../shared/error-text';
import type { ActivityCacheView } from '../../../shared/workspace-records';
import { subscribeDbChanged } from '../../foundation/clients';
import { type Follower, follow, useAsyncAction } from '../../foundation/kit';
import { useQuickLinksStore, useUserStore } from '../../foundation/stores';
import { type ActivityFeedItem, itemOfEntry, itemOfQuickLinkEvent } from './activityItems';

/**
 * One shared object, so that memos depending on the cache do not run again while nothing is held.
 */
const EMPTY_ACTIVITY_CACHE: ActivityCacheView = {
  entries: [],
  cursor: null,
  olderCursor: null,
  unreadCount: 0,
};

/** The feed's own table, and those that decide which entries the viewer may see. */
const FEED_TABLES = new Set([
  'workspace_activity_cache',
  'memberships',
  'org_sync_state',
  'workspace_contacts',
  'contact_projection_state',
]);

const PAGE_SIZE = 50;

/**
 * A workspace's feed, page by page; a page size of 0 reads only the unread state. While disabled, it reads
 * nothing and keeps its data.
 */
export function useOrganizationActivity(orgId: string, enabled: boolean, pageSize = PAGE_SIZE) {
  // Held data is tagged with the user and workspace it was read for. After either changes, the
  // feed shows as empty at once instead of showing the previous one's entries.
  const identity = `${useUserStore((state) => state.user_id)}:${orgId}`;
  const [held, setHeld] = useState<{ identity: string; cache: ActivityCacheView } | null>(null);
  const [readError, setReadError] = useState<string | null>(null);
  const follower = useRef<Follower>(null);
  const limit = useRef(pageSize);
  const cache = held?.identity === identity ? held.cache : EMPTY_ACTIVITY_CACHE;

  useEffect(() => {
    setReadError(null);
    if (!enabled || !orgId) return;
    // Paging starts over with each new follower: a feed grown to 150 entries is read with a limit
    // of 50 after being disabled and enabled.
    limit.current = pageSize;
    follower.current = follow(
      {
        read: () => window.zulvo.orgs.activityCache({ orgId, limit: limit.current }),
        subscribe: ({ refresh }) =>
          subscribeDbChanged((event) => {
            // An event that names no workspace counts as this one's; an event that names no tables
            // is ignored.
            if ((event.orgId ?? orgId) === orgId && event.tables?.some((table) => FEED_TABLES.has(table)))
              refresh();
          }),
      },
      (read) => {
        setHeld({ identity, cache: read });
        setReadError(null);
      },
      (error) => setReadError(errorMessage(error)),
    );
    return follower.current.dispose;
  }, [orgId, identity, enabled, pageSize]);

  const refresh = useCallback(async () => follower.current?.refresh(), []);
  // A full read suggests that more is stored: 50 entries at limit 50 may have successors, while 49
  // mean the store is exhausted and only `olderCursor` can promise more.
  const mayHaveStoredMore = cache.entries.length >= limit.current;
  const hasMore = mayHaveStoredMore || Boolean(cache.olderCursor);
  const more = useAsyncAction(
    async () => {
      // The limit grows only after this request succeeds, so a retry asks for the same page. It
      // must grow before the refresh, which reads with it.
      if (!mayHaveStoredMore) await window.zulvo.orgs.activityMore({ orgId });
      limit.current += pageSize;
      await refresh();
    },
    { scope: `${identity}:${enabled}`, failed: null },
  );
  const markReadThrough = useCallback(
    async (cursor: string) => {
      await window.zulvo.orgs.activityRead({ orgId, cursor });
      await refresh();
    },
    [orgId, refresh],
  );

  return {
    items: useMemo(() => cache.entries.map((entry) => itemOfEntry(orgId, entry)), [cache, orgId]),
    state: {
      unreadCount: cache.unreadCount,
      readPosition: cache.readPosition ?? '0',
      newestLoadedCursor: cache.cursor,
    },
    isLoading: enabled && !cache.cursor && readError === null,
    isLoadingMore: more.busy,
    error: more.error ?? readError,
    hasMore,
    /** A failed page is requested again only by `retry`. */
    fetchMore() {
      if (hasMore && !more.error) more.run();
    },
    retry() {
      // A paging error is the one shown when both exist, so it is also the one retried first.
      if (more.error) more.run();
      else void refresh();
    },
    markReadThrough,
    refresh,
  };
}

/** The user's own quick link changes, which are stored only on this device. Newest first. */
export function useLocalQuickLinkEntries(orgId: string): ActivityFeedItem[] {
  const events = useQuickLinksStore((state) => state.eventsByOrg[orgId]);
  return useMemo(() => events?.map((event) => itemOfQuickLinkEvent(orgId, event)) ?? [], [events, orgId]);
}
