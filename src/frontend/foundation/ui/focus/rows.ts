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
