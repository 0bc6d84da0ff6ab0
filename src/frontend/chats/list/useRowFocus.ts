import { type KeyboardEvent, type RefObject, useRef } from 'react';
import { focusRow, rowListProps, useFocusSuccession } from '../../foundation/ui';

/** The target index for a key, from the current index and the number of items in view, before clamping. */
const JUMPS: Record<string, (from: number, viewItems: number) => number> = {
  Home: () => 0,
  End: () => Number.POSITIVE_INFINITY,
  PageUp: (from, viewItems) => from - viewItems,
  PageDown: (from, viewItems) => from + viewItems,
};

/** Rows that are not rendered have an estimated position, which each scroll corrects. */
const MAX_SCROLLS = 30;

const SCROLLER = '[data-virtuoso-scroller]';
const ROW = '[data-list-row]:enabled';
/** Excludes headers, which have indexes of their own. */
const ITEM_ROW = `${ROW}:not([aria-expanded])`;

const indexOf = (row: Element) => Number(row.closest<HTMLElement>('[data-item-index]')?.dataset.itemIndex);

/** Whether an item is rendered; it may be a status line or a collapsed section. */
const isRendered = (frame: HTMLElement, index: number) =>
  frame.querySelector(`[data-item-index="${index}"]:not(:has([aria-expanded]))`) !== null;

function rowNearestTo(frame: HTMLElement, index: number): HTMLElement | undefined {
  const distanceOf = (row: Element) => Math.abs(indexOf(row) - index);
  return [...frame.querySelectorAll<HTMLElement>(ITEM_ROW)].sort((a, b) => distanceOf(a) - distanceOf(b))[0];
}

/** Lets Home, End, Page Up and Page Down move the focus in a list that renders only the rows in view. */
export function useRowFocus(frame: RefObject<HTMLElement | null>, itemCount: number, rowHeightPx: number) {
  /** The index that the last key press asked for. */
  const wanted = useRef(0);
  useFocusSuccession(frame);

  const goTo = (index: number) => {
    wanted.current = index;
    const approach = (scrolls: number) => {
      const row = frame.current && rowNearestTo(frame.current, index);
      if (!row || wanted.current !== index) return;
      if (isRendered(frame.current!, index)) focusRow(row);
      else if (scrolls < MAX_SCROLLS) {
        row.closest(SCROLLER)?.scrollBy({ top: (index - indexOf(row)) * rowHeightPx, behavior: 'instant' });
        requestAnimationFrame(() => approach(scrolls + 1));
      }
    };
    approach(0);
  };

  return {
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
  };
}
