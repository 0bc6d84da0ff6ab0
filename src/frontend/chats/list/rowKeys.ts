import type { KeyboardEvent } from 'react';

const STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

/** A key handler for the element around a list: the arrow keys move the focus from row to row. */
export function moveFocusByArrows(event: KeyboardEvent<HTMLElement>): void {
  const step = STEPS[event.key];
  if (!step || event.altKey) return;
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-list-row]:enabled')];
  const index = rows.indexOf(event.target as HTMLElement);
  if (index < 0) return;
  event.preventDefault();
  rows[index + step]?.focus({ preventScroll: true });
  rows[index + step]?.scrollIntoView({ block: 'nearest' });
}
