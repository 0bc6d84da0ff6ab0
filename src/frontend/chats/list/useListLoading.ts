import { useCallback, useEffect, useRef, useState } from 'react';
import { useLatest } from '../../foundation/kit';
import { chatIdsInRange, type ItemRange, LOAD_AHEAD_ROWS, type Section, wantsNextPage } from './chatGroup';

type Load = () => Promise<void>;

/**
 * Asks for the pages that the view has come near, and reports the chats in view, whenever the view or the
 * rows move. Returns the listener for the list's range.
 */
export function useListLoading(
  sections: readonly Section[],
  onEndReached?: Load,
  onVisibleChatIdsChanged?: (chatIds: number[]) => void,
): (range: ItemRange) => void {
  const range = useRef<ItemRange>(null);
  const [inFlight] = useState(() => new Set<Load>());
  const latest = useLatest({ sections, onEndReached, onVisibleChatIdsChanged });
  /** A failed end is asked for again by the next scroll, not by the redraw that its failure causes. */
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
        start(section.group.onLoadMore, (error) =>
          console.warn('[td:catalog] subgroup page load failed', error),
        );

    const total = sections.reduce((sum, { itemCount }) => sum + itemCount, 0);
    const isNearEnd = range.current.endIndex >= total - LOAD_AHEAD_ROWS;
    if (isNearEnd && !hasEndFailed.current && sections.some(({ isCollapsed }) => !isCollapsed))
      start(onEndReached, (error) => {
        hasEndFailed.current = true;
        console.warn('[td:catalog] bottom-page load failed', error);
      });
  }, [latest, inFlight]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows or another loader may call for a page.
  useEffect(() => {
    // After the settled load has left `inFlight`: its answer is drawn before its promise ends.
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
