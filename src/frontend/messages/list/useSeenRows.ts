import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { isUserHere, onUserPresence } from '../../foundation/kit';
import { isCovered, onDialogs, usePersistentViewActive } from '../../foundation/ui';
import { SIGHT } from '../row';
import { isAtEnd, type ReaderPlace } from './readerPlace';
import type { Row } from './useFollowedEnd';

/** What more news pushes out of view sooner than this was not seen. */
const LOOK_MS = 1000;
/** How long it takes to read one letter, and the shortest text. */
const LETTER_MS = 40;
const TEXT_MS = 400;

/** All rows down to the last that was in view at some time. */
interface Sight {
  rows: readonly Row[];
  /** When they count as seen, by the clock of `performance.now()`. */
  seenAt: number;
  /** The list had stopped for them to be read. */
  hasStopped: boolean;
}

/** Returns the index of the first row below the last that was seen: 0 if none of these is left. */
function findFirstNew(rows: readonly Row[], seen: readonly Row[]): number {
  for (let last = seen.length - 1; last >= 0; last -= 1) {
    const index = rows.findLastIndex(({ key }) => key === seen[last]?.key);
    if (index >= 0) return index + 1;
  }
  return 0;
}

/** Returns how long it takes to read what people have written in those of the rows that are higher than this. */
function findReadingMs(scroller: HTMLElement, rows: readonly Row[], minHeight = 0): number {
  const keys = new Set(rows.map(({ key }) => key));
  return [...scroller.querySelectorAll<HTMLElement>('[data-row]')]
    .filter((row) => keys.has(row.dataset.row!) && row.offsetHeight > minHeight)
    .flatMap((row) => [...row.querySelectorAll('[dir="auto"]')])
    .reduce((ms, { textContent }) => ms + Math.max(TEXT_MS, textContent.length * LETTER_MS), 0);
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
  place: ReaderPlace,
  isOpening: boolean,
): SeenRows {
  const isShown = usePersistentViewActive();
  /** The last one that lasted, and those after it. */
  const sights = useRef<readonly Sight[]>([]);
  const passAll = () => {
    sights.current = [{ rows, seenAt: Number.NEGATIVE_INFINITY, hasStopped: false }];
  };
  const findLasting = () => sights.current.findLastIndex(({ seenAt }) => performance.now() >= seenAt);
  /** `inView` also has the row that is cut off at the end of the view. */
  const note = (seen: readonly Row[], inView = seen) => {
    const scroller = scrollerRef.current!;
    const now = performance.now();
    const [lasting, ...pending] = sights.current.slice(findLasting());
    const last = pending.at(-1) ?? lasting!;
    const firstNew = findFirstNew(seen, last.rows);
    const added = inView.slice(firstNew);
    if (!place.isWaiting) {
      const lookMs = Math.max(LOOK_MS, findReadingMs(scroller, added, scroller.clientHeight));
      const seenAt = Math.max(last.seenAt, now + lookMs);
      sights.current = [lasting!, ...pending, { rows: seen, seenAt, hasStopped: false }];
    } else if (firstNew < seen.length) {
      const seenAt = Math.max(last.seenAt, now) + Math.max(LOOK_MS, findReadingMs(scroller, added));
      sights.current = [lasting!, { rows: seen, seenAt, hasStopped: true }];
    }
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
    if (!scroller) return;
    const isHere = isWatched();
    const lasting = findLasting();
    // What has only just come is still to be read when the user leaves, or the list stops for it.
    sights.current = sights.current.filter(
      ({ hasStopped }, index) => index <= lasting || (isHere && (hasStopped || !place.isWaiting)),
    );
    if (!isHere) return;
    if (isAtEnd(scroller)) return note(rows);
    const firstNew = findFirstNew(rows, readSeen());
    if (firstNew === rows.length) return;
    const end = scroller.getBoundingClientRect().bottom;
    const findLast = (isIn: (box: DOMRect) => boolean) => {
      const last = [...scroller.querySelectorAll<HTMLElement>('[data-row]')].findLast((row) => {
        // Without the headings above it.
        const box = row.lastElementChild?.getBoundingClientRect();
        return box && isIn(box);
      });
      return rows.findLastIndex(({ key }) => key === last?.dataset.row);
    };
    const last = findLast(({ top, height }) => top + SIGHT.share * height < end - SIGHT.belowEndPx);
    if (last < firstNew) return;
    // A row that is cut off at the end comes first when the next message leads on, unless it is higher than the view.
    const lastWhole = findLast(({ bottom }) => bottom <= end);
    note(rows.slice(0, (lastWhole < firstNew ? last : lastWhole) + 1), rows.slice(0, last + 1));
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
