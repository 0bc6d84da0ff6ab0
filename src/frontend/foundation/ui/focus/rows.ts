import type { KeyboardEvent } from 'react';

const STEPS: Record<string, number> = { ArrowUp: -1, ArrowDown: 1 };

/** The rows that an arrow key moves by; 0 for other keys and for shortcuts. */
export function rowStepOf({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): number {
  return ctrlKey || metaKey || altKey || shiftKey ? 0 : (STEPS[key] ?? 0);
}

/** Focuses a row, and scrolls no further than it takes to show it. */
export function focusRow(row: HTMLElement): void {
  row.focus({ preventScroll: true });
  row.scrollIntoView({ block: 'nearest' });
}

/** A key handler for the element around a list: the arrow keys move the focus from row to row. */
export function moveFocusByArrows(event: KeyboardEvent<HTMLElement>): void {
  const step = rowStepOf(event);
  if (!step) return;
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-list-row]:enabled')];
  const index = rows.indexOf(event.target as HTMLElement);
  if (index < 0) return;
  event.preventDefault();
  const next = rows[index + step];
  if (next) focusRow(next);
}

/**
 * A key handler for a search field: Arrow Down focuses the first row of the results, and Enter presses it. Returns
 * that row if the key was one of these.
 */
export function reachResults(
  event: KeyboardEvent<HTMLInputElement>,
  results: Element | null,
): HTMLElement | null {
  const row = results?.querySelector<HTMLElement>('[data-list-row]');
  if (!row || event.nativeEvent.isComposing) return null;
  if (event.key === 'ArrowDown') row.focus();
  else if (event.key !== 'Enter' || !event.currentTarget.value.trim()) return null;
  // A second Enter must not undo the choice.
  else if (row.getAttribute('aria-pressed') !== 'true') row.click();
  event.preventDefault();
  return row;
}
