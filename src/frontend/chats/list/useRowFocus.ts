import { type KeyboardEvent, type RefObject, useRef } from 'react';
import type { VirtuosoHandle } from 'react-virtuoso';
import { rowListProps, useFocusSuccession } from '../../foundation/ui';

/** The target index for a key, from the current index and the number of items in view, before clamping. */
const JUMPS: Record<string, (from: number, viewItems: number) => number> = {
  Home: () => 0,
  End: () => Number.POSITIVE_INFINITY,
  PageUp: (from, viewItems) => from - viewItems,
  PageDown: (from, viewItems) => from + viewItems,
};

/** Rows that were never rendered have an estimated position, which each scroll corrects. */
const MAX_SCROLLS = 10;

const ROW = '[data-list-row]:enabled';
/** Excludes headers, which have indexes of their own. */
const ITEM_ROW = `${ROW}:not([aria-expanded])`;

const indexOf = (row: Element) => Number(row.closest<HTMLElement>('[data-item-index]')?.dataset.itemIndex);

/** The row nearest to an item, which may be a status line or collapsed section; undefined until rendered. */
function rowNear(frame: HTMLElement, index: number): HTMLElement | undefined {
  if (!frame.querySelector(`[data-item-index="${index}"]:not(:has([aria-expanded]))`)) return undefined;
  const distanceOf = (row: Element) => Math.abs(indexOf(row) - index);
  return [...frame.querySelectorAll<HTMLElement>(ITEM_ROW)].sort((a, b) => distanceOf(a) - distanceOf(b))[0];
}

/** Lets Home, End, Page Up and Page Down move the focus in a list that renders only the rows in view. */
export function useRowFocus(frame: RefObject<HTMLElement | null>, itemCount: number, rowHeightPx: number) {
  const list = useRef<VirtuosoHandle>(null);
  /** The index that the last key press asked for. */
  const wanted = useRef(0);
  useFocusSuccession(frame);

  const goTo = (index: number) => {
    wanted.current = index;
    let scrolls = 0;
    const scroll = () => {
      scrolls++;
      list.current?.scrollIntoView({ index, done: () => requestAnimationFrame(settle) });
    };
    const settle = () => {
      if (wanted.current !== index || !frame.current) return;
      const row = rowNear(frame.current, index);
      if (row) row.focus();
      else if (scrolls < MAX_SCROLLS) scroll();
    };
    scroll();
  };

  return {
    listRef: list,
    frameProps: {
      ...rowListProps,
      ref: frame,
      onKeyDown(event: KeyboardEvent<HTMLElement>) {
        const [jump, row] = [JUMPS[event.key], event.target as HTMLElement];
        const isPage = event.key.startsWith('Page');
        if (!jump || !row.matches(isPage ? ITEM_ROW : ROW)) return rowListProps.onKeyDown(event);
        event.preventDefault();
        const viewItems = Math.floor(event.currentTarget.clientHeight / rowHeightPx);
        goTo(Math.max(0, Math.min(itemCount - 1, jump(indexOf(row), viewItems))));
      },
    },
  };
}
