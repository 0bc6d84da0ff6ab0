import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { isUserHere, onUserPresence } from '../../foundation/kit';
import { isCovered, onDialogs, usePersistentViewActive } from '../../foundation/ui';
import { SIGHT } from '../row';
import { isAtEnd } from './readerPlace';
import type { Row } from './useFollowedEnd';

/** What more news pushes out of view sooner than this was not seen. */
const LOOK_MS = 1000;
/** How long it takes to read one letter. */
const LETTER_MS = 40;

/** All rows down to the last that was in view at some time. */
interface Sight {
  rows: readonly Row[];
  /** When they count as seen, by the clock of `performance.now()`. */
  seenAt: number;
}

/** Returns the index of the first row below the last that was seen: 0 if none of these is left. */
function findFirstNew(rows: readonly Row[], seen: readonly Row[]): number {
  for (let last = seen.length - 1; last >= 0; last -= 1) {
    const index = rows.findLastIndex(({ key }) => key === seen[last]?.key);
    if (index >= 0) return index + 1;
  }
  return 0;
}

/** Returns how long the rows must be in view to be seen: a text that is higher than the view is read first. */
function findLookMs(scroller: HTMLElement, rows: readonly Row[]): number {
  const keys = new Set(rows.map(({ key }) => key));
  const texts = [...scroller.querySelectorAll<HTMLElement>('[data-row]')].filter(
    (row) => keys.has(row.dataset.row!) && row.offsetHeight > scroller.clientHeight,
  );
  return Math.max(LOOK_MS, ...texts.map(({ textContent }) => textContent.length * LETTER_MS));
}

interface SeenRows {
  /** Returns the first new row, if a view that goes to the end would pass it over before it was seen. */
  findPassedOver(): number | null;
  /** Takes all rows as seen: the user has gone to the end. */
  passAll(): void;
}

/**
 * Knows which rows have come since the user last saw the end of the list: Telegram takes whatever is above a seen message as
 * read. `isOpening`: the rows that come are older news, which the list does not follow.
 */
export function useSeenRows(
  scrollerRef: RefObject<HTMLElement | null>,
  rows: readonly Row[],
  isOpening: boolean,
): SeenRows {
  const isShown = usePersistentViewActive();
  /** The last one that lasted, and those after it. */
  const sights = useRef<readonly Sight[]>([]);
  const passAll = () => {
    sights.current = [{ rows, seenAt: Number.NEGATIVE_INFINITY }];
  };
  const findLasting = () => sights.current.findLastIndex(({ seenAt }) => performance.now() >= seenAt);
  const note = (inView: readonly Row[]) => {
    const last = sights.current.at(-1)!;
    const added = inView.slice(findFirstNew(inView, last.rows));
    const seenAt = Math.max(last.seenAt, performance.now() + findLookMs(scrollerRef.current!, added));
    sights.current = [...sights.current.slice(Math.max(findLasting(), 0)), { rows: inView, seenAt }];
  };
  const readSeen = () => sights.current[findLasting()]?.rows ?? [];
  const isWatched = () => isShown && isUserHere() && !isCovered(scrollerRef.current!);
  const wasOpening = useRef(true);
  useLayoutEffect(() => {
    // What comes while a list opens is passed over, but not what continues it because the user has left it to itself.
    const isAnother = () => findFirstNew(rows, sights.current.at(-1)?.rows ?? []) === 0;
    if (wasOpening.current && (isWatched() || isAnother())) passAll();
    wasOpening.current = isOpening;
  });

  const findRow = ({ key }: Row) => scrollerRef.current?.querySelector<HTMLElement>(`[data-row="${key}"]`);

  const look = useEffectEvent(() => {
    const scroller = scrollerRef.current;
    if (!scroller || !isWatched()) return;
    if (isAtEnd(scroller)) return note(rows);
    const firstNew = findFirstNew(rows, readSeen());
    if (firstNew === rows.length) return;
    const end = scroller.getBoundingClientRect().bottom - SIGHT.belowEndPx;
    const lastInView = [...scroller.querySelectorAll<HTMLElement>('[data-row]')].findLast((row) => {
      // Without the headings above it.
      const box = row.lastElementChild?.getBoundingClientRect();
      return box && box.top + SIGHT.share * box.height < end;
    });
    const last = rows.findLastIndex(({ key }) => key === lastInView?.dataset.row);
    if (last >= firstNew) note(rows.slice(0, last + 1));
  });
  useEffect(() => {
    const scroller = scrollerRef.current;
    const onLook = () => look();
    scroller?.addEventListener('scroll', onLook);
    const stops = [onUserPresence(onLook), onDialogs(onLook)];
    return () => {
      scroller?.removeEventListener('scroll', onLook);
      for (const stop of stops) stop();
    };
  }, [scrollerRef]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: rows may come into view without a scroll.
  useEffect(() => {
    const frame = requestAnimationFrame(() => look());
    return () => cancelAnimationFrame(frame);
  }, [rows, isShown]);

  return {
    findPassedOver() {
      const viewHeight = scrollerRef.current?.clientHeight;
      if (!viewHeight) return null; // nothing has a size while another page is shown
      const firstNew = findFirstNew(rows, readSeen());
      let height = 0;
      for (const row of rows.slice(firstNew).reverse()) {
        // At least the last screen of rows is mounted.
        height += findRow(row)?.offsetHeight ?? Number.POSITIVE_INFINITY;
        if (height > viewHeight) return firstNew;
      }
      return null;
    },
    passAll,
  };
}
