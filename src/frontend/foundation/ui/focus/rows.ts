import type { FocusEvent, KeyboardEvent } from 'react';
import { LIST_ROW } from './keyStops';

const STEPS: Record<string, number> = { ArrowUp: -1, ArrowDown: 1 };

export const isShortcut = ({ ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent) =>
  ctrlKey || metaKey || altKey || shiftKey;

/** The rows that an arrow key moves by; 0 for other keys and for shortcuts. */
export function rowStepOf(event: KeyboardEvent): number {
  return isShortcut(event) ? 0 : (STEPS[event.key] ?? 0);
}

/** Focuses a row, and scrolls no further than it takes to show it. */
export function focusRow(row: HTMLElement): void {
  row.focus({ preventScroll: true });
  row.scrollIntoView({ block: 'nearest' });
}

const SELECTED = '[aria-current="true"], [aria-pressed="true"]';

/** The row of each list that last had the focus. */
const lastRows = new WeakMap<Element, Element>();

const rowsIn = (list: Element) => [...list.querySelectorAll<HTMLElement>(`${LIST_ROW}:not(:disabled)`)];

/** The selected row, else the one last used, else the first in view. */
function entryOf(list: Element): HTMLElement | undefined {
  const rows = rowsIn(list);
  const { top } = list.getBoundingClientRect();
  return (
    rows.find((row) => row.matches(SELECTED)) ??
    rows.find((row) => row === lastRows.get(list)) ??
    rows.find((row) => row.getBoundingClientRect().top >= top)
  );
}

function enter({ currentTarget: list, target }: FocusEvent<HTMLElement>): void {
  if (target !== list) {
    const row = target.closest(LIST_ROW);
    if (row) lastRows.set(list, row);
    return;
  }
  // Whoever presses between the rows means none of them.
  if (!list.matches(':active')) entryOf(list)?.focus({ focusVisible: list.matches(':focus-visible') });
}

const MOVES: Record<string, (rows: HTMLElement[], index: number) => HTMLElement | undefined> = {
  ArrowUp: (rows, index) => rows[index - 1],
  ArrowDown: (rows, index) => rows[index + 1],
  Home: (rows) => rows[0],
  End: (rows) => rows.at(-1),
};

function move(event: KeyboardEvent<HTMLElement>): void {
  const { key, currentTarget: list } = event;
  const target = event.target as HTMLElement;
  const rows = rowsIn(list);
  const index = rows.indexOf(target);
  // The keys of a row's own controls, and of dialogs that it has opened, are theirs. A list without rows just scrolls.
  if (rows.length === 0 || (index < 0 && target !== list)) return;
  if (key === 'Tab' && event.shiftKey) leaveBackwards(list);
  else if (MOVES[key] && !isShortcut(event)) {
    event.preventDefault();
    const next = index < 0 ? entryOf(list) : MOVES[key](rows, index);
    if (next) focusRow(next);
  }
}

/** For Shift+Tab in a list: the list itself comes before its rows, and would lead back to them. */
export function leaveBackwards(list: HTMLElement): void {
  list.tabIndex = -1;
  setTimeout(() => {
    list.tabIndex = 0;
  });
}

/**
 * For the element around a list's rows, which are marked `data-list-row` and have the tab index -1. The list is then one
 * stop for Tab, which enters at the selected or last used row; the arrow keys, Home and End lead from row to row.
 */
export const rowListProps = { tabIndex: 0, onFocus: enter, onKeyDown: move };

/** The first row of a search's results, which may cover a list that stays mounted. */
export function firstResult(results: Element | null): HTMLElement | undefined {
  const rows = results?.querySelectorAll<HTMLElement>(LIST_ROW) ?? [];
  return [...rows].find((row) => !row.closest('[inert]'));
}

/**
 * A key handler for a search field: Arrow Down focuses the first row of the results, and Enter presses it. Returns
 * that row if the key was one of these.
 */
export function reachResults(
  event: KeyboardEvent<HTMLInputElement>,
  results: Element | null,
): HTMLElement | null {
  const row = firstResult(results);
  if (!row || event.nativeEvent.isComposing) return null;
  if (event.key === 'ArrowDown') row.focus();
  else if (event.key !== 'Enter' || !event.currentTarget.value.trim()) return null;
  // A second Enter must not undo the choice.
  else if (row.getAttribute('aria-pressed') !== 'true') row.click();
  event.preventDefault();
  return row;
}
