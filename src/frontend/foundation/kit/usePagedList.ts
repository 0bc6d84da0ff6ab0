import { useEffect, useMemo, useSyncExternalStore } from 'react';
import { PagedList, type PagedListOptions, type PagedListState } from './pagedList';

export interface PagedRows<Row>
  extends PagedListState<Row>,
    Pick<PagedList<Row>, 'loadMore' | 'reload' | 'update' | 'remove'> {
  /** True until the first page has loaded or failed. */
  loading: boolean;
}

interface Options<Row, Cursor> extends PagedListOptions<Row, Cursor> {
  /** Starts listening for changes, before the first read; returns the unsubscribe function. */
  subscribe?(list: Pick<PagedList<Row>, 'getState' | 'reload' | 'update'>): () => void;
}

/**
 * A paged list for as long as `key` stays the same; null reads nothing. The key must name everything that the
 * options depend on (workspace, filters, search): a different key starts a new, empty list.
 */
export function usePagedList<Row, Cursor = string>(
  key: string | number | null,
  options: Options<Row, Cursor>,
): PagedRows<Row> {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the options
  const { list, subscribe } = useMemo(
    () => ({ list: new PagedList(options), subscribe: options.subscribe }),
    [key],
  );
  const enabled = key !== null;

  useEffect(() => {
    if (!enabled) return;
    const unsubscribe = subscribe?.(list);
    void list.loadMore();
    return () => {
      unsubscribe?.();
      list.clear();
    };
  }, [list, subscribe, enabled]);

  const state = useSyncExternalStore(list.subscribe, list.getState);
  return useMemo(() => {
    const { loadMore, reload, update, remove } = enabled ? list : idle;
    return { ...state, loading: enabled && !state.loaded && !state.error, loadMore, reload, update, remove };
  }, [list, state, enabled]);
}

const idle = {
  loadMore: async () => {},
  reload: async () => {},
  update: () => {},
  remove: async () => {},
};
