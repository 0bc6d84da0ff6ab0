/*
 * Types into a field, removes or disables it, types on elsewhere and checks whether
 * guardVanishedField lets the key through. Each key comes 90 ms after the one before unless told
 * otherwise, well within the 1000 ms that count as typing on. The page offers each kind of scope:
 * a message field without any, plain inputs, and a dialog.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { guardVanishedField } from './vanishedField';

let stop: () => void;
let now = 0;

beforeEach(() => {
  now = 10_000;
  stop = guardVanishedField();
  document.body.innerHTML = `<div id="message" contenteditable="true"></div>
    <input id="search" /><input id="code" />
    <div role="dialog"><textarea id="description"></textarea><input id="name" />
      <button id="cancel">Cancel</button></div>`;
});
afterEach(() => stop());

const at = (id: string) => document.getElementById(id)!;

/** Returns whether the key reaches the field. */
function type(id: string, key: string, after = 90): boolean {
  now += after;
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
  // The timeStamp of an event is read-only, so an own property hides it and lets the test set the
  // pauses.
  Object.defineProperty(event, 'timeStamp', { value: now });
  return at(id).dispatchEvent(event);
}
const closeDialog = () => document.querySelector('[role="dialog"]')!.remove();

it('lets nobody send the rest of a text whose dialog has closed by itself', () => {
  expect(['T', 'h', 'Enter', 'u'].map((key) => type('description', key))).not.toContain(false);
  closeDialog();
  // Shift does not renew the stored time, so r comes 180 ms after u and is still stopped. Each
  // stopped key does renew it, so only a pause of its own ends the run.
  expect(['Shift', 'r', 's', 'Enter', 'B'].map((key) => type('message', key))).toEqual([
    true,
    false,
    false,
    false,
    false,
  ]);
  expect(type('message', 'H', 1100), 'after a pause').toBe(true);
  expect(type('message', 'Enter')).toBe(true);
});

it('sends no search, but lets a form go on in its next field, and a message in another chat', () => {
  type('search', 'M');
  at('search').remove();
  expect(type('message', 'i')).toBe(false);

  type('code', '7', 2000);
  at('code').remove();
  expect(type('name', 'P')).toBe(false);
  document.body.insertAdjacentHTML('beforeend', '<input id="password" />');
  // Shares the scope of plain fields with the removed code field, unlike name, which belongs to
  // the dialog.
  expect(type('password', 'P')).toBe(true);

  type('message', 'T');
  // A message field has no scope, so the guard has remembered nothing of the T.
  at('message').outerHTML = '<div id="message" contenteditable="true"></div>';
  expect(type('message', 'o')).toBe(true);
});

it('presses no button with the rest of a text whose field was disabled', () => {
  type('description', 'T');
  at('description').toggleAttribute('disabled', true);
  expect(type('cancel', ' ')).toBe(false);
  expect(type('name', 'h'), 'a field of the same dialog').toBe(true);
  type('name', 'e');
  closeDialog();
  expect(type('message', 'y')).toBe(false);
});

it.each<[string, () => void]>([
  ['Enter in a field of one line', () => type('name', 'Enter')],
  ['Escape', () => type('description', 'Escape')],
  [
    'an Enter that sends',
    () => {
      // Runs after the guard has stored the event on the window. The guard reads defaultPrevented
      // only at the next key, so it still notices.
      at('description').addEventListener('keydown', (event) => event.preventDefault());
      type('description', 'Enter');
    },
  ],
  ['a shortcut', () => type('description', 'F4')],
  ['the mouse', () => at('name').dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))],
])('does not disturb somebody who has closed the dialog with %s', (_, act) => {
  type('description', 'T');
  act();
  closeDialog();
  expect(type('message', 'H')).toBe(true);
});
