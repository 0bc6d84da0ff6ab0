import type { KeyboardEvent } from 'react';
import { focusRow, rowStepOf } from '../../foundation/ui';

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
