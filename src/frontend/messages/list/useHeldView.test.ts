/*
 * Checks when the hook starts and stops holding a list in place, on a fake clock and a bare
 * element with one row. A hold starts only when a new last row arrives during use, so the tests
 * set up the use first, then call `receive`, then let time pass.
 */
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useHeldView } from './useHeldView';

beforeEach(() => {
  vi.useFakeTimers();
});
// Unmounting comes first, so that the hook clears its interval on the fake clock that made it.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms));

function openList() {
  // One element and one ref serve all renders, so the listeners stay attached.
  const scroller = document.createElement('div');
  scroller.innerHTML = '<p data-message-id="1"></p>';
  const ref = { current: scroller };
  const { result, rerender } = renderHook(({ last }) => useHeldView(ref, last), {
    initialProps: { last: 1 },
  });
  return {
    row: scroller.firstElementChild as HTMLElement,
    // Needs no `act`: the handler writes only refs, and `buttons` defaults to 0, which means no
    // drag.
    movePointer: (init?: PointerEventInit) => scroller.dispatchEvent(new PointerEvent('pointermove', init)),
    receive: (last: number) => rerender({ last }),
    isHeld: () => result.current,
  };
}

it('holds the view from the first message after a move of the pointer until it rests', () => {
  const list = openList();
  list.receive(2);
  list.movePointer();
  expect(list.isHeld()).toBe(false);

  list.receive(3);
  expect(list.isHeld()).toBe(true);
  wait(500);
  list.movePointer();
  // The second move, at 500 ms, restarts the 700 ms: at 1100 ms only 600 have passed, and the
  // check at 1200 ms releases.
  wait(600);
  expect(list.isHeld()).toBe(true);
  wait(200);
  expect(list.isHeld()).toBe(false);
});

it('holds the view while text is being selected, however still the hand is', () => {
  const list = openList();
  list.movePointer({ buttons: 1 });
  list.receive(2);
  wait(60_000);
  expect(list.isHeld()).toBe(true);
  window.dispatchEvent(new Event('pointerup'));
  // One check interval is enough, because the move itself is long past.
  wait(100);
  expect(list.isHeld()).toBe(false);
});

it.each([
  ['a menu is open', 'data-state', 'open'],
  ['messages are selected', 'data-selectable', 'true'],
])('holds the view while %s', (_, name, value) => {
  const list = openList();
  list.row.setAttribute(name, value);
  list.receive(2);
  wait(60_000);
  expect(list.isHeld()).toBe(true);
  list.row.removeAttribute(name);
  wait(100);
  expect(list.isHeld()).toBe(false);
});
