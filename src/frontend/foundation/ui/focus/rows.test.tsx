/*
 * Walks through a list by keyboard and compares the names of the focused elements, then checks
 * which row Enter presses from a search field. `follow` goes on from wherever the focus was left,
 * so the order of its calls matters.
 */
import { cleanup, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, it, vi } from 'vitest';
import { reachResults, rowListProps } from './rows';

const user = userEvent.setup();

beforeEach(() => {
  cleanup();
  Element.prototype.scrollIntoView = () => {};
});

function show({ selected }: { selected?: string } = {}) {
  render(
    <>
      <button type="button">Before</button>
      <section {...rowListProps}>
        {['Ada', 'Ben', 'Cem', 'Dora'].map((name) => (
          <button key={name} type="button" tabIndex={-1} data-list-row aria-current={name === selected}>
            {name}
          </button>
        ))}
      </section>
      <input aria-label="After" />
    </>,
  );
}

const focused = () =>
  document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent;

async function follow(keys: string) {
  const path = [];
  for (const key of keys.split(' ')) {
    // `{Back}` is a short form for Shift+Tab that only this helper knows.
    await user.keyboard(key === '{Back}' ? '{Shift>}{Tab}{/Shift}' : key);
    path.push(focused());
  }
  return path.join(' ');
}

it('is one stop for Tab, in which the arrow keys, Home and End lead from row to row', async () => {
  show();
  expect(await follow('{Tab} {Tab} {ArrowDown} {ArrowDown} {ArrowUp} {Tab}')).toBe(
    'Before Ada Ben Cem Ben After',
  );
  // Shift+Tab comes back to Ben, the row last used. The list does not wrap: Arrow Down stays at
  // Dora and Arrow Up at Ada.
  expect(await follow('{Back} {End} {ArrowDown} {Home} {ArrowUp} {Back} {Tab}')).toBe(
    'Ben Dora Dora Ada Ada Before Ada',
  );
});

it('is entered at the selected row', async () => {
  show({ selected: 'Cem' });
  // Coming back leads to Cem, although Ben was used last: the selected row goes first.
  expect(await follow('{Tab} {Tab} {ArrowUp} {Tab} {Back}')).toBe('Before Cem Ben After Cem');
});

it('offers a search the first result, and no row of the list that the results cover', async () => {
  const press = vi.fn();
  const panelWith = (results: string[]) => (
    <div>
      <input onKeyDown={(event) => void reachResults(event, event.currentTarget.parentElement)} />
      <button inert type="button" data-list-row onClick={press}>
        Covered
      </button>
      {results.map((name) => (
        <button key={name} type="button" data-list-row onClick={() => press(name)}>
          {name}
        </button>
      ))}
    </div>
  );
  const { rerender } = render(panelWith([]));
  await user.type(screen.getByRole('textbox'), 'ada{Enter}');
  // The covered row is inert, so Enter finds no result to press.
  expect(press).not.toHaveBeenCalled();
  rerender(panelWith(['Ada']));
  await user.type(screen.getByRole('textbox'), '{Enter}');
  // The field still holds "ada" after the rerender, which Enter needs: it does nothing in a blank
  // field.
  expect(press.mock.calls).toEqual([['Ada']]);
});
