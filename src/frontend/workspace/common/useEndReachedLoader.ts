import { useCallback, useEffect, useRef } from 'react';
import { useLatest } from '../../foundation/kit';
import { recordGridEvent } from '../../foundation/stores';
import type { VisibleRange } from './gridLayout';

/** The next page is loaded this many cells before the end is laid out. */
const PREFETCH_CELLS = 10;

interface EndReachedOptions {
  /** When it changes, a pending load signal is dropped. */
  scopeKey: string;
  itemCount: number;
  hasMore: boolean;
  loading: boolean;
  loadMore(): unknown;
}

/**
 * Returns a grid's range handler, which loads the next page near the end. A signal during a read is kept
 * until the read ends and is used once, so a failed page is requested again only when the user scrolls.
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
