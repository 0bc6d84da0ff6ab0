import { useCallback, useEffect, useRef } from 'react';
import { useLatest } from '../../foundation/kit';
import { recordGridEvent } from '../../foundation/stores';
import type { VisibleRange } from './gridLayout';

/** The next page is asked for this many cells before the end is laid out. */
const PREFETCH_CELLS = 10;

interface EndReachedOptions {
  /** Another scope forgets a waiting signal. */
  scopeKey: string;
  itemCount: number;
  hasMore: boolean;
  loading: boolean;
  loadMore(): unknown;
}

/**
 * Returns a grid's range handler, which loads a page near the end of the list. A signal during a read waits for
 * it and is spent once, so a failed page is asked for again only when the user scrolls.
 */
export function useEndReachedLoader(options: EndReachedOptions): (range: VisibleRange) => void {
  const latest = useLatest(options);
  const signal = useRef<{ scopeKey: string; endIndex: number }>(null);

  const loadIfNearEnd = useCallback(() => {
    const { scopeKey, itemCount, hasMore, loading, loadMore } = latest.current;
    const waiting = signal.current;
    if (loading || !waiting) return;
    signal.current = null;
    if (!hasMore || waiting.scopeKey !== scopeKey || waiting.endIndex < itemCount - PREFETCH_CELLS) return;
    recordGridEvent(scopeKey, 'load_more');
    loadMore();
  }, [latest]);

  useEffect(() => {
    if (!options.loading) loadIfNearEnd();
  }, [options.loading, loadIfNearEnd]);

  return useCallback(
    (range) => {
      const { scopeKey } = latest.current;
      recordGridEvent(scopeKey, 'range_changed', { ...range });
      signal.current = { scopeKey, endIndex: range.endIndex };
      loadIfNearEnd();
    },
    [latest, loadIfNearEnd],
  );
}
