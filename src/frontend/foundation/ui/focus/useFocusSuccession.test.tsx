/*
 * Removes the button that was last used from a list kept by useFocusSuccession and checks where
 * the focus lands. Beside the list stand a text field and a dialog: going on to the first makes
 * the hook forget the button, going on to the second does not. Removed rows are reported by a
 * MutationObserver in a microtask, so the tests wait before they look or change the rows again.
 */
import { cleanup, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useRef } from 'react';
import { afterEach, expect, it } from 'vitest';
import { Dialog } from '../dialogs/Dialog';
import { useFocusSuccession } from './useFocusSuccession';

afterEach(cleanup);

/**
 * Keyed by name, so React removes the very button that was used. Keys by position would reuse its
 * node for the next name.
 */
function List({ names }: { names: readonly string[] }) {
  const list = useRef<HTMLDivElement>(null);
  useFocusSuccession(list);
  return (
    <div ref={list}>
      {names.map((name) => (
        <button key={name} type="button">
          {name}
        </button>
      ))}
    </div>
  );
}

const view = (names: readonly string[]) => (
  <>
    <List names={names} />
    <textarea />
    <div role="dialog">
      <button type="button">Archive</button>
    </div>
  </>
);
const press = (name: string) => userEvent.click(screen.getByRole('button', { name }));

it('gives the focus to the next row when the used one goes, also by a dialog that it has opened', async () => {
  const { rerender } = render(view(['Ada', 'Ben', 'Cem']));
  await press('Ada');
  rerender(view(['Ben', 'Cem']));
  await waitFor(() => expect(document.activeElement?.textContent).toBe('Ben'));

  await press('Ben');
  await press('Archive');
  // Archive stays on the page, so the focus has to leave it by hand before Ben goes.
  (document.activeElement as HTMLElement).blur();
  rerender(view(['Cem']));
  await waitFor(() => expect(document.activeElement?.textContent).toBe('Cem'));
});

it('keeps the focus in a list that a dialog has loaded late', async () => {
  const dialog = (names: readonly string[]) => (
    <Dialog isOpen title="Removed" onClose={() => {}} onSubmit={() => {}}>
      {names.length > 0 && <List names={names} />}
    </Dialog>
  );
  const { rerender } = render(dialog([]));
  rerender(dialog(['Ada', 'Ben']));
  await press('Ada');
  rerender(dialog(['Ben']));
  await new Promise(requestAnimationFrame); // when the dialog looks for a control to begin in
  expect(document.activeElement?.textContent).toBe('Ben');
});

it('knows the place of a row that was reached by keyboard, whatever has come before it since', async () => {
  const { rerender } = render(view(['Ben', 'Cem', 'Dora']));
  // Remembered at index 1, Cem moves to 2 when Ada arrives. Index 2 of Ada, Ben, Dora is Dora; the
  // old index would give Ben.
  screen.getByRole('button', { name: 'Cem' }).focus();
  rerender(view(['Ada', 'Ben', 'Cem', 'Dora']));
  // The list looks at its rows before this.
  await Promise.resolve();
  rerender(view(['Ada', 'Ben', 'Dora']));
  await waitFor(() => expect(document.activeElement?.textContent).toBe('Dora'));
});

it('leaves the focus alone once the user has written somewhere else', async () => {
  const { rerender } = render(view(['Ada', 'Ben']));
  await press('Ada');
  await userEvent.click(screen.getByRole('textbox'));
  // With the focus on no control, only the forgotten press keeps Ben from getting it.
  screen.getByRole('textbox').blur();
  rerender(view(['Ben']));
  // The list looks at its rows before this.
  await Promise.resolve();
  expect(document.activeElement).toBe(document.body);
});
