import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { ReaderPlace } from './readerPlace';
import { useHeldView } from './useHeldView';
import { useSeenRows } from './useSeenRows';

/** Whoever moves the pointer over news that is higher than the view is taken to read it for this long. */
const READING_MS = 5000;

export interface Row {
  /** The `data-row` of its element. */
  key: string;
}

export interface FollowedEndOptions {
  /** Oldest first. */
  rows: readonly Row[];
  startsAtEnd: boolean;
  /** Whether a view at the end follows rows added there. */
  followsEnd: boolean;
  /** The first rows are still coming; they are no news. */
  isOpening: boolean;
  /** Scrolls until the row is the first in view. */
  showFrom(index: number): void;
  onNearStart(): void;
  onNearEnd?(): void;
  onAtBottomChange?(isAtBottom: boolean): void;
}

/**
 * Keeps a list of messages at its end while rows come and grow, until the reader scrolls up. News that is higher than the
 * view shows from its beginning, and the next message leads on.
 */
export function useFollowedEnd({
  rows,
  startsAtEnd,
  followsEnd,
  isOpening,
  showFrom,
  ...listeners
}: FollowedEndOptions) {
  const scrollerRef = useRef<HTMLDivElement>(null);
  const contentRef = useRef<HTMLDivElement>(null);
  const [place] = useState(() => new ReaderPlace(startsAtEnd));
  const isHeld = useHeldView(scrollerRef, rows.at(-1)?.key);
  const seen = useSeenRows(scrollerRef, rows, place, isOpening || !followsEnd);
  const drawn = useRef(rows);
  const movedAt = useRef(Number.NEGATIVE_INFINITY);

  function moveToEnd() {
    const scroller = scrollerRef.current;
    if (!scroller) return;
    scroller.scrollTop = scroller.scrollHeight;
    place.broughtTo(scroller);
  }

  function keepAtEnd() {
    if (!place.isPinned || isHeld) return;
    const passedOver = seen.findPassedOver();
    if (passedOver === null) return moveToEnd();
    place.stop();
    movedAt.current = Number.NEGATIVE_INFINITY;
    showFrom(passedOver);
  }

  function scrollToEnd() {
    place.isPinned = true;
    seen.passAll();
    moveToEnd();
  }

  function onScroll() {
    const scroller = scrollerRef.current;
    // A hidden page has no size, and would appear to be at both ends.
    if (!scroller?.clientHeight) return;
    if (place.scrolled(scroller, followsEnd)) seen.passAll();
    const { isAtBottom, hasChanged, isNearStart } = place.update(scroller, isHeld);
    if (hasChanged) listeners.onAtBottomChange?.(isAtBottom);
    if (isAtBottom) listeners.onNearEnd?.();
    if (isNearStart) listeners.onNearStart();
  }

  useLayoutEffect(() => {
    const last = rows.at(-1);
    const isNews = last && !drawn.current.findLast(({ key }) => key === last.key);
    drawn.current = rows;
    if (isNews && performance.now() - movedAt.current > READING_MS) place.goOn();
  }, [rows, place]);

  const onResize = useEffectEvent(keepAtEnd);
  useLayoutEffect(() => {
    if (!isHeld) onResize();
  }, [isHeld]);
  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => onResize());
    for (const element of [scrollerRef.current, contentRef.current]) if (element) observer.observe(element);
    return () => observer.disconnect();
  }, []);

  useEffect(() => {
    const listening = new AbortController();
    const options = { passive: true, signal: listening.signal };
    const stay = () => place.stay();
    for (const type of ['wheel', 'keydown', 'pointerdown']) {
      scrollerRef.current?.addEventListener(type, stay, options);
    }
    const onMove = () => {
      movedAt.current = performance.now();
    };
    scrollerRef.current?.addEventListener('pointermove', onMove, options);
    return () => listening.abort();
  }, [place]);

  // No scroll event tells that the end has been reached because nothing follows, that new rows are below the view, or
  // that a list is too short to scroll and still needs more pages.
  const onRowsDrawn = useEffectEvent(() => {
    keepAtEnd(); // The frame begins before the new size is reported.
    onScroll();
  });
  useEffect(() => {
    if (rows.length === 0) return;
    const frame = requestAnimationFrame(() => onRowsDrawn());
    return () => cancelAnimationFrame(frame);
  }, [rows]);

  return { scrollerRef, contentRef, place, isHeld, onScroll, keepAtEnd, scrollToEnd };
}
