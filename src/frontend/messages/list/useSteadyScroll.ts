import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import type { VirtualizerHandle } from 'virtua';
import type { JumpAlign } from '../history';
import { ReaderPlace } from './readerPlace';
import { useHeldView } from './useHeldView';
import { useSeenRows } from './useSeenRows';

interface Row {
  key: string;
}

interface SteadyScrollOptions {
  /** Oldest first. */
  rows: readonly Row[];
  /** The approximate number of last rows that fill the window. */
  lastScreenRows: number;
  /** Whether a view at the end follows rows added there. */
  followsEnd: boolean;
  /** The first rows are still coming; they are no news. */
  isOpening: boolean;
  /** The row to scroll to, once per `jump`. */
  target: { jump: object; index: number; align: JumpAlign } | null;
  onNearStart(): void;
  onNearEnd(): void;
  onAtBottomChange?(isAtBottom: boolean): void;
}

/** The first visible row that is still listed: its index, how far it moved, and how much is scrolled past. */
function findAnchor(list: VirtualizerHandle, before: readonly Row[], after: readonly Row[]) {
  const places = new Map(after.map((row, index) => [row.key, index]));
  for (let was = list.findItemIndex(list.scrollOffset); was < before.length; was += 1) {
    const index = places.get(before[was]?.key ?? '');
    if (index !== undefined) {
      return { index, moved: index - was, offset: list.scrollOffset - list.getItemOffset(was) };
    }
  }
  return null;
}

/** Keeps the visible rows in place, or the view at the end, whatever is added, removed or resized. */
export function useSteadyScroll({
  rows,
  lastScreenRows,
  followsEnd,
  isOpening,
  target,
  ...listeners
}: SteadyScrollOptions) {
  const scrollerRef = useRef<HTMLDivElement>(null);
  const contentRef = useRef<HTMLDivElement>(null);
  const listRef = useRef<VirtualizerHandle>(null);
  const drawn = useRef(rows);
  const [place] = useState(() => new ReaderPlace(!target));
  const isHeld = useHeldView(scrollerRef, rows.at(-1)?.key);
  const seen = useSeenRows(scrollerRef, rows, isOpening || !followsEnd);

  const before = drawn.current;
  const anchor = rows !== before && listRef.current ? findAnchor(listRef.current, before, rows) : null;
  const shift = anchor !== null && anchor.moved !== 0;

  // The virtualiser detects a scroll one frame late. At the end, the last rows are always rendered, so that
  // they are already in place in the first frame.
  const keepMounted = place.isPinned ? lastIndexes(rows.length, lastScreenRows) : undefined;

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
    place.isPinned = false;
    listRef.current?.scrollToIndex(passedOver, { align: 'start' });
  }

  function onScroll() {
    const scroller = scrollerRef.current;
    // A hidden page has no size, and would appear to be at both ends.
    if (!scroller?.clientHeight) return;
    place.scrolled(scroller, followsEnd);
    const { isAtBottom, hasChanged, isNearStart } = place.update(scroller, isHeld);
    if (hasChanged) listeners.onAtBottomChange?.(isAtBottom);
    if (isAtBottom) listeners.onNearEnd();
    if (isNearStart) listeners.onNearStart();
  }

  useLayoutEffect(() => {
    const list = listRef.current;
    const hasChanged = rows !== drawn.current;
    drawn.current = rows;
    if (target && place.jumps(target.jump)) {
      list?.scrollToIndex(target.index, { align: target.align });
    } else if (place.isPinned && !isHeld) {
      if (hasChanged || place.isNew) keepAtEnd();
    } else if (shift && anchor.moved !== rows.length - before.length) {
      // Rows changed above and below the view, and the virtualiser corrects for only one side.
      list?.scrollToIndex(anchor.index, { offset: anchor.offset });
    }
  });

  const onResize = useEffectEvent(keepAtEnd);
  useLayoutEffect(() => {
    if (!isHeld) onResize();
  }, [isHeld]);
  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => onResize());
    for (const element of [scrollerRef.current, contentRef.current]) if (element) observer.observe(element);
    return () => observer.disconnect();
  }, []);

  // No scroll event tells that the end has been reached because nothing follows, or that a list is too short to
  // scroll and still needs more pages.
  const onRowsDrawn = useEffectEvent(onScroll);
  useEffect(() => {
    if (rows.length === 0) return;
    const frame = requestAnimationFrame(() => onRowsDrawn());
    return () => cancelAnimationFrame(frame);
  }, [rows]);

  function scrollToEnd() {
    place.isPinned = true;
    seen.passAll();
    moveToEnd();
  }

  return { scrollerRef, contentRef, listRef, shift, keepMounted, onScroll, keepAtEnd, scrollToEnd };
}

const lastIndexes = (length: number, count: number) =>
  Array.from({ length: Math.min(length, count) }, (_, fromEnd) => length - 1 - fromEnd);
