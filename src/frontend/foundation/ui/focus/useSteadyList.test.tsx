/*
 * Draws the rows of useSteadyList as plain text and checks which order shows while simulated
 * events tell that somebody aims in the list. The events reach the window listeners of Hand, and
 * fake timers move both its clock and the check that runs every 100 ms while the list is behind.
 * An order that was held back therefore appears only after time has been passed.
 */
import { act, render } from '@testing-library/react';
import { useRef } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { isGone, showOutcome, useSteadyList } from './useSteadyList';

type Row = { id: string; text?: string };

function List({ rows }: { rows: readonly Row[] }) {
  const list = useRef<HTMLUListElement>(null);
  return (
    <ul ref={list}>
      {useSteadyList(rows, list, ({ id }) => id).map((row) => (
        <li key={row.id}>{isGone(row) ? '_' : (row.text ?? row.id)}</li>
      ))}
    </ul>
  );
}

const rowsOf = (ids: string): Row[] => [...ids].map((id) => ({ id }));
let rerender: (ui: React.ReactNode) => void;
let list: HTMLElement;

const show = (ids: string) => rerender(<List rows={rowsOf(ids)} />);
const shown = () => list.textContent;
const fire = (
  type: string,
  { target = list as Element, ...init }: PointerEventInit & { target?: Element } = {},
) => act(() => void target.dispatchEvent(new PointerEvent(type, { bubbles: true, ...init })));
const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));

beforeEach(() => {
  vi.useFakeTimers();
  const view = render(<List rows={rowsOf('abc')} />);
  rerender = view.rerender;
  list = view.container.querySelector('ul')!;
});
afterEach(() => vi.useRealTimers());

it('follows others while nobody aims in it', () => {
  show('cab');
  expect(shown()).toBe('cab');
});

it('keeps its order from a move until the hand has rested, with new texts and further pages', () => {
  fire('pointermove');
  // The last known row here is a, at index 2, so d and e behind it show like a further page. The
  // new n waits, and the missing b leaves a gap.
  rerender(<List rows={[{ id: 'n' }, { id: 'c', text: 'C' }, { id: 'a' }, { id: 'd' }, { id: 'e' }]} />);
  expect(shown()).toBe('a_Cde');
  pass(1900);
  expect(shown()).toBe('a_Cde');
  pass(200);
  expect(shown()).toBe('nCade');

  fire('pointermove');
  show('xyz');
  expect(shown()).toBe('xyz');
});

it('takes one new order at a time under a hand that rests there', () => {
  fire('pointermove');
  pass(2100);
  // The hand has rested since 2000 ms, so this shows at once, and look then holds it for another
  // 2000 ms.
  show('bac');
  expect(shown()).toBe('bac');
  show('cba');
  expect(shown()).toBe('bac');
  pass(2100);
  expect(shown()).toBe('cba');
});

it.each([
  ['a key', 'keydown', {}],
  ['a drop', 'dragend', {}],
  ['the pointer leaves', 'pointerout', { relatedTarget: document.body }],
])('catches up after %s', (_, type, init) => {
  fire('pointermove');
  show('cab');
  expect(shown()).toBe('abc');
  fire(type, init);
  pass(100);
  expect(shown()).toBe('cab');
});

it('shows what the user has moved, although the hand is back, but not under a press or an open menu', () => {
  fire('pointerdown');
  show('cab');
  showOutcome();
  pass(300);
  expect(shown()).toBe('abc');
  // This release alone would hold the order from 300 until 900 ms, but the outcome counts until
  // 600, so the check at 400 catches up.
  fire('pointerup');
  pass(100);
  expect(shown()).toBe('cab');

  // Lets the 600 ms of showOutcome run out, or the move below would not hold the order.
  pass(1000);
  fire('pointermove');
  show('abc');
  expect(shown()).toBe('cab');
  const menu = document.body.appendChild(document.createElement('div'));
  menu.setAttribute('role', 'menu');
  showOutcome();
  pass(100);
  expect(shown()).toBe('cab');
  menu.remove();
  pass(100);
  expect(shown()).toBe('abc');
});

it('shows at once what a click has changed, but not what others change after it', () => {
  fire('pointermove');
  fire('click');
  show('bc');
  expect(shown()).toBe('bc');
  // Runs the timeout that ends isClicking, so the next change counts as somebody else's.
  pass(0);
  show('cb');
  expect(shown()).toBe('bc');
});

it('does not catch up with others because of a click that changes nothing in it', () => {
  fire('pointermove');
  // The same array has to be passed twice: during a click, a new one would count as changed and
  // show at once.
  const rows = rowsOf('cab');
  rerender(<List rows={rows} />);
  fire('click');
  rerender(<List rows={rows} />);
  expect(shown()).toBe('abc');
});

it('stays still for a slow press and a double click, but not after a drag whose row is gone', () => {
  fire('pointerdown');
  show('cab');
  pass(5000);
  expect(shown()).toBe('abc');
  fire('pointerup');
  pass(500);
  expect(shown()).toBe('abc');
  pass(200);
  expect(shown()).toBe('cab');

  fire('pointerdown');
  show('abc');
  expect(shown()).toBe('cab');
  // Without a pressed button this ends the press that got no pointerup, and outside the list it
  // starts no new aiming.
  fire('pointermove', { target: document.body, buttons: 0 });
  pass(700);
  expect(shown()).toBe('abc');
});
