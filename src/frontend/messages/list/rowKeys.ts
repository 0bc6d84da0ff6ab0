import type { KeyboardEvent } from 'react';
import { focusRow, keyStops, leaveBackwards, rowStepOf } from '../../foundation/ui';

/** The key of the row that contains an element. */
export const rowKeyOf = (element: Element | null) => element?.closest<HTMLElement>('[data-row]')?.dataset.row;

export const messageRows = (list: Element) => [...list.querySelectorAll<HTMLElement>('[data-message-id]')];

/** Controls that use the arrow keys themselves. */
const ARROW_KEY_CONTROL = 'input, [role="slider"]';

/**
 * Moves the focus between rows with the arrow keys, and to the first and last in view with Page Up and Page Down, so that
 * the menu key works on the chosen message. From a control in a message, the first arrow key leads to the message.
 */
export function moveFocusByKey(event: KeyboardEvent<HTMLElement>, rowKeys: readonly string[]): void {
  const list = event.currentTarget;
  const target = event.target as Element;
  // React also bubbles the keys of dialogs that a row has opened.
  if (!list.contains(target)) return;
  if (event.key === 'Tab' && !event.ctrlKey) leaveByTab(event);
  if (event.defaultPrevented || target.matches(ARROW_KEY_CONTROL)) return;
  const next = rowAtEdge(event) ?? rowByArrow(event, rowKeys);
  if (!next || next === target) return;
  event.preventDefault();
  focusRow(next);
}

/** Tab leads through the controls of one message, and then out of the list. */
function leaveByTab({ currentTarget: list, target, shiftKey }: KeyboardEvent<HTMLElement>): void {
  const row = (target as Element).closest('[data-row]');
  // The browser's own controls of a video are several stops, which only the browser knows.
  if (row?.querySelector('video[controls]')) return;
  const ahead = shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  if (row && keyStops(row).some((stop) => (target as Element).compareDocumentPosition(stop) & ahead)) return;
  // The browser goes on from here once this handler has ended.
  list.focus({ preventScroll: true });
  if (shiftKey) leaveBackwards(list);
  else passOver(list.firstElementChild as HTMLElement);
}

function passOver(content: HTMLElement): void {
  content.inert = true;
  setTimeout(() => {
    content.inert = false;
  });
}

function rowAtEdge({ key, currentTarget: list }: KeyboardEvent<HTMLElement>): HTMLElement | undefined {
  if (key !== 'PageUp' && key !== 'PageDown') return undefined;
  const view = list.getBoundingClientRect();
  const inView = messageRows(list).filter((row) => {
    const { top, bottom } = row.getBoundingClientRect();
    return top >= view.top - 1 && bottom <= view.bottom + 1;
  });
  return inView.at(key === 'PageUp' ? 0 : -1);
}

function rowByArrow(event: KeyboardEvent<HTMLElement>, rowKeys: readonly string[]) {
  const { currentTarget: list, target } = event;
  const step = rowStepOf(event);
  if (!step) return undefined;
  const view = list.getBoundingClientRect();
  if (target === list) {
    return messageRows(list).findLast((row) => row.getBoundingClientRect().top < view.bottom);
  }
  const rowOf = (key: string | undefined) =>
    list.querySelector<HTMLElement>(`[data-row="${key}"] [data-message-id]`);
  const key = rowKeyOf(target as Element);
  const row = rowOf(key);
  if (!key || !row || row !== target) return row;
  // If a message is taller than the view, scroll to its end before moving on.
  const box = row.getBoundingClientRect();
  if (step > 0 ? box.bottom > view.bottom + 1 : box.top < view.top - 1) return undefined;
  return rowOf(rowKeys[rowKeys.indexOf(key) + step]);
}
