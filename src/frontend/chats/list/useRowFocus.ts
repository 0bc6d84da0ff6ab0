import { type FocusEvent, type KeyboardEvent, useEffect, useRef } from 'react';
import type { VirtuosoHandle } from 'react-virtuoso';
import { moveFocusByArrows } from './rowKeys';

/** Where a key leads, from an item's index and the items of one view; the list's ends limit it. */
const JUMPS: Record<string, (from: number, viewItems: number) => number> = {
  Home: () => 0,
  End: () => Number.POSITIVE_INFINITY,
  PageUp: (from, viewItems) => from - viewItems,
  PageDown: (from, viewItems) => from + viewItems,
};

/** Headers have an index of their own kind. */
const ITEM_ROW = '[data-list-row]:enabled:not([aria-expanded])';

const indexOf = (row: Element) => Number(row.closest<HTMLElement>('[data-item-index]')?.dataset.itemIndex);

/** The row nearest to an item, which may be a status line or a collapsed section; none while it is not drawn. */
function rowNear(frame: HTMLElement | null, index: number): HTMLElement | undefined {
  if (!frame?.querySelector(`[data-item-index="${index}"]:not(:has([aria-expanded]))`)) return undefined;
  const distanceOf = (row: Element) => Math.abs(indexOf(row) - index);
  return [...frame.querySelectorAll<HTMLElement>(ITEM_ROW)].sort((a, b) => distanceOf(a) - distanceOf(b))[0];
}

/**
 * Keeps the keyboard in a list that draws only the rows in view: the keys that scroll take the focus along, and a row
 * that leaves the list passes it to the one that takes its place.
 */
export function useRowFocus(itemCount: number, rowHeightPx: number) {
  const frame = useRef<HTMLElement>(null);
  const list = useRef<VirtuosoHandle>(null);
  /** The row that the keyboard was last on. */
  const held = useRef<{ row: HTMLElement; index: number }>(null);
  /** The index that a key has asked for, until its row is drawn. */
  const wanted = useRef<number>(null);

  const settle = () => {
    if (held.current?.row.isConnected) held.current.index = indexOf(held.current.row);
    else if (held.current) {
      const { index } = held.current;
      held.current = null;
      if (wanted.current === null && document.activeElement === document.body)
        (rowNear(frame.current, index) ?? rowNear(frame.current, index - 1))?.focus({ preventScroll: true });
    }
    const target = wanted.current === null ? undefined : rowNear(frame.current, wanted.current);
    if (!target) return;
    wanted.current = null;
    target.focus({ preventScroll: true });
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: it reads refs only.
  useEffect(() => {
    if (!frame.current) return;
    const observer = new MutationObserver(settle);
    observer.observe(frame.current, { childList: true, subtree: true });
    return () => observer.disconnect();
  }, []);

  return {
    listRef: list,
    frameProps: {
      ref: frame,
      onFocus({ target }: FocusEvent<HTMLElement>) {
        // A row's menu and dialogs report here too, and leave the row held.
        if (!target.matches(ITEM_ROW)) return;
        held.current = target.matches(':focus-visible') ? { row: target, index: indexOf(target) } : null;
        wanted.current = null;
      },
      onKeyDown(event: KeyboardEvent<HTMLElement>) {
        const [jump, row] = [JUMPS[event.key], event.target as HTMLElement];
        if (!jump || !row.matches(ITEM_ROW)) return moveFocusByArrows(event);
        event.preventDefault();
        const viewItems = Math.floor(event.currentTarget.clientHeight / rowHeightPx);
        const index = Math.max(0, Math.min(itemCount - 1, jump(indexOf(row), viewItems)));
        wanted.current = index;
        list.current?.scrollIntoView({ index });
        settle();
      },
    },
  };
}
