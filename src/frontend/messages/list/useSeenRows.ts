import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { isUserHere, onUserPresence } from '../../foundation/kit';
import { usePersistentViewActive } from '../../foundation/ui';
import { isAtEnd } from './readerPlace';

interface Row {
  /** The `data-row` of its element. */
  key: string;
}

/** Of a row that counts as seen, at least this share is in view. */
const VISIBLE_SHARE = 0.1;
/** What more news pushes out of view sooner than this was not seen. */
const GLANCE_MS = 400;

/** Everything down to the last row that was in view. */
interface Sight {
  rows: readonly Row[];
  isEnd: boolean;
  /** When the list has followed to these rows; long ago if the user has scrolled there. */
  since: number;
}

/** Returns the index of the first row below the last that was seen; without new rows, their number. */
function findFirstNew(rows: readonly Row[], seen: readonly Row[]): number {
  for (let last = seen.length - 1; last >= 0; last -= 1) {
    const index = rows.findLastIndex(({ key }) => key === seen[last]?.key);
    if (index >= 0) return index + 1;
  }
  return rows.length; // another part of the history
}

interface SeenRows {
  /** Returns the first new row, if a view that goes to the end would pass it over before it was seen. */
  findPassedOver(): number | null;
  /** Takes all rows as seen: the user has chosen to go to the end. */
  passAll(): void;
}

/**
 * Knows which rows have come since the user last saw the end of the list: Telegram takes whatever is above a seen message as
 * read. `isOpening`: the rows that come are older news, which the list does not follow.
 */
export function useSeenRows(
  scrollerRef: RefObject<HTMLElement | null>,
  rows: readonly Row[],
  isOpening = false,
): SeenRows {
  const isShown = usePersistentViewActive();
  /** The last one that lasted, and those after it. */
  const sights = useRef<readonly Sight[]>([]);
  const passAll = () => {
    sights.current = [{ rows, isEnd: true, since: Number.NEGATIVE_INFINITY }];
  };
  const note = (inView: readonly Row[], isEnd: boolean) => {
    const now = performance.now();
    const hasFollowed = isEnd && sights.current.at(-1)?.isEnd;
    const lasting = sights.current.findLastIndex(({ since }) => now - since >= GLANCE_MS);
    const sight = { rows: inView, isEnd, since: hasFollowed ? now : Number.NEGATIVE_INFINITY };
    sights.current = [...sights.current.slice(Math.max(lasting, 0)), sight];
  };
  const readSeen = () =>
    sights.current.findLast(({ since }) => performance.now() - since >= GLANCE_MS)?.rows ?? [];
  const wasOpening = useRef(true);
  useLayoutEffect(() => {
    if (wasOpening.current) passAll();
    wasOpening.current = isOpening;
  });

  const findRow = ({ key }: Row) =>
    scrollerRef.current?.querySelector<HTMLElement>(`[data-row="${CSS.escape(key)}"]`);

  const look = useEffectEvent(() => {
    const scroller = scrollerRef.current;
    if (!scroller || !isShown || !isUserHere()) return;
    if (isAtEnd(scroller)) return note(rows, true);
    const firstNew = findFirstNew(rows, readSeen());
    const { bottom } = scroller.getBoundingClientRect();
    const last = rows.findLastIndex((row, index) => {
      const box = index >= firstNew && findRow(row)?.getBoundingClientRect();
      return box && box.top + VISIBLE_SHARE * box.height < bottom;
    });
    if (last >= 0) note(rows.slice(0, last + 1), false);
  });
  useEffect(() => {
    const scroller = scrollerRef.current;
    const onLook = () => look();
    scroller?.addEventListener('scroll', onLook);
    const stopListening = onUserPresence(onLook);
    return () => {
      scroller?.removeEventListener('scroll', onLook);
      stopListening();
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
