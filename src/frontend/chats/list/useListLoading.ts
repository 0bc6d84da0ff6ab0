import { useCallback, useEffect, useRef, useState } from 'react';
import { useLatest } from '../../foundation/kit';
import { logFailure, logFailureAs } from '../../foundation/observability';
import { chatIdsInRange, type ItemRange, LOAD_AHEAD_ROWS, type Section, wantsNextPage } from './chatGroup';

type Load = () => Promise<void>;

/**
 * Loads the pages that the view is close to, and reports the visible chats, whenever the view or the rows
 * change. Returns the listener for the list's range.
 */
export function useListLoading(
  sections: readonly Section[],
  onEndReached?: Load,
  onVisibleChatIdsChanged?: (chatIds: number[]) => void,
): (range: ItemRange) => void {
  const range = useRef<ItemRange>(null);
  const [inFlight] = useState(() => new Set<Load>());
  const latest = useLatest({ sections, onEndReached, onVisibleChatIdsChanged });
  /** After a failure at the end, only scrolling tries again, not the re-render that the failure causes. */
  const hasEndFailed = useRef(false);

  const review = useCallback(() => {
    const { sections, onEndReached, onVisibleChatIdsChanged } = latest.current;
    if (!range.current) return;
    onVisibleChatIdsChanged?.(chatIdsInRange(sections, range.current));

    const start = (load: Load | undefined, onFailure: (error: unknown) => void) => {
      if (!load || inFlight.has(load)) return;
      inFlight.add(load);
      void load()
        .catch(onFailure)
        .then(() => inFlight.delete(load));
    };
    for (const section of sections)
      if (wantsNextPage(section, range.current))
        start(section.group.onLoadMore, logFailureAs('[td:catalog] subgroup page load failed'));

    const total = sections.reduce((sum, { itemCount }) => sum + itemCount, 0);
    const isNearEnd = range.current.endIndex >= total - LOAD_AHEAD_ROWS;
    if (isNearEnd && !hasEndFailed.current && sections.some(({ isCollapsed }) => !isCollapsed))
      start(onEndReached, (error) => {
        hasEndFailed.current = true;
        logFailure('[td:catalog] bottom-page load failed', error);
      });
  }, [latest, inFlight]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows or another loader may call for a page.
  useEffect(() => {
    // Delayed until the finished load has left `inFlight`: its rows are rendered before its promise settles.
    const timer = setTimeout(review);
    return () => clearTimeout(timer);
  }, [review, sections, onEndReached]);

  return useCallback(
    (next) => {
      range.current = next;
      hasEndFailed.current = false;
      review();
    },
    [review],
  );
}
