import type { KeyboardEvent } from 'react';
import { focusRow, rowStepOf } from '../../foundation/ui';

/** The key of the row that contains an element. */
export const rowKeyOf = (element: Element | null) => element?.closest<HTMLElement>('[data-row]')?.dataset.row;

export const messageRows = (list: Element) => [...list.querySelectorAll<HTMLElement>('[data-message-id]')];

/** Controls that use the arrow keys themselves. */
const ARROW_KEY_CONTROL = 'input, [role="slider"]';

/** Moves the focus between rows with the arrow keys, so that the menu key works on the chosen message. */
export function moveFocusByKey(event: KeyboardEvent<HTMLElement>, rowKeys: readonly string[]): void {
  const list = event.currentTarget;
  const target = event.target as Element;
  const step = rowStepOf(event);
  // React also bubbles the keys of dialogs that a row has opened.
  if (!step || !list.contains(target) || target.matches(ARROW_KEY_CONTROL)) return;

  const rowOf = (index: number) =>
    list.querySelector<HTMLElement>(`[data-row="${rowKeys[index]}"] [data-message-id]`);
  const view = list.getBoundingClientRect();
  let next: HTMLElement | null | undefined;
  if (target === list) {
    next = messageRows(list).findLast((row) => row.getBoundingClientRect().top < view.bottom);
  } else {
    const row = target.closest('[data-message-id]');
    const rowKey = rowKeyOf(row);
    if (!row || !rowKey) return;
    // If a message is taller than the view, scroll to its end before moving on.
    const box = row.getBoundingClientRect();
    if (step > 0 ? box.bottom > view.bottom + 1 : box.top < view.top - 1) return;
    next = rowOf(rowKeys.indexOf(rowKey) + step);
  }
  if (!next) return;
  event.preventDefault();
  focusRow(next);
}
