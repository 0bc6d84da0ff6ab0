import { useLayoutEffect, useRef } from 'react';
import type { VirtualizerHandle } from 'virtua';
import type { JumpAlign } from '../history';
import { type FollowedEndOptions, type Row, useFollowedEnd } from './useFollowedEnd';

interface SteadyScrollOptions extends Omit<FollowedEndOptions, 'startsAtEnd' | 'showFrom'> {
  /** The approximate number of last rows that fill the window. */
  lastScreenRows: number;
  /** The row to scroll to, once per `jump`. */
  target: { jump: object; index: number; align: JumpAlign } | null;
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
export function useSteadyScroll({ lastScreenRows, target, ...options }: SteadyScrollOptions) {
  const { rows } = options;
  const listRef = useRef<VirtualizerHandle>(null);
  const drawn = useRef(rows);
  const end = useFollowedEnd({
    ...options,
    startsAtEnd: !target,
    showFrom: (index) => listRef.current?.scrollToIndex(index, { align: 'start' }),
  });
  const { place, isHeld, keepAtEnd } = end;

  const before = drawn.current;
  const anchor = rows !== before && listRef.current ? findAnchor(listRef.current, before, rows) : null;
  const shift = anchor !== null && anchor.moved !== 0;

  // The virtualiser detects a scroll one frame late. The last rows are always rendered while the list may go there, so that
  // they are already in place in the first frame.
  const keepMounted = place.followsNews ? lastIndexes(rows.length, lastScreenRows) : undefined;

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

  return { ...end, listRef, shift, keepMounted };
}

const lastIndexes = (length: number, count: number) =>
  Array.from({ length: Math.min(length, count) }, (_, fromEnd) => length - 1 - fromEnd);
