/*
 * Checks which elements get a tooltip, when it goes away, and what happens meanwhile to the
 * `title` and ARIA attributes. Each test renders its elements with a `TooltipHost`, which listens
 * on the document, then fires pointer, key and focus events and advances fake timers past the
 * delays. The steps of a test build on each other, since the host remembers the element it last
 * reached.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Tooltip, TooltipHost } from './Tooltip';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const shown = () => screen.queryByRole('tooltip')?.textContent;
/**
 * Entering leaves the element reached before, moving starts the delay of at most 450 ms, and 1000
 * ms outlast it.
 */
const rest = (element: HTMLElement) => {
  fireEvent.pointerOver(element);
  fireEvent.pointerMove(element);
  act(() => vi.advanceTimersByTime(1000));
};

it('names icon buttons, explains what asks for it, and is gone with a press, a key or the pointer', () => {
  render(
    <>
      <button type="button" aria-label="Search">
        <svg role="presentation" />
      </button>
      <button type="button" aria-label="Remove Ann">
        Remove
      </button>
      <Tooltip content="Only owners can">
        <button type="button">Invite</button>
      </Tooltip>
      <TooltipHost />
    </>,
  );
  const [search, remove, invite] = screen.getAllByRole('button') as [HTMLElement, HTMLElement, HTMLElement];
  rest(search);
  expect(shown()).toBe('Search');
  fireEvent.pointerDown(search);
  // The press hid the tooltip, but the button still counts as reached, so resting on it again
  // starts no new timer.
  rest(search);
  expect(shown()).toBeUndefined();

  rest(remove);
  expect(shown()).toBeUndefined();
  rest(invite);
  expect([shown(), invite.getAttribute('aria-describedby')]).toEqual([
    'Only owners can',
    screen.getByRole('tooltip').id,
  ]);
  fireEvent.keyDown(invite, { key: 'Escape' });
  expect([shown(), invite.hasAttribute('aria-describedby')]).toEqual([undefined, false]);

  fireEvent.pointerOver(document.body);
  // Focus without a preceding Tab or arrow key, as after a click, explains nothing.
  fireEvent.focusIn(search);
  act(() => vi.advanceTimersByTime(1000));
  expect(shown()).toBeUndefined();
  fireEvent.keyDown(search, { key: 'Tab' });
  fireEvent.focusIn(invite);
  act(() => vi.advanceTimersByTime(0));
  expect(shown()).toBe('Only owners can');
});

it('shows titles in place of the browser, unless they repeat what can be read', () => {
  render(
    <>
      <span title="Ann, Bo">2 people</span>
      <span title="Ann">Ann</span>
      <TooltipHost />
    </>,
  );
  const [people, ann] = [screen.getByText('2 people'), screen.getByText('Ann')];
  fireEvent.pointerMove(people);
  expect(people.title).toBe('');
  fireEvent.pointerMove(people);
  // Runs only the zero-delay timers that give the title back after a move; the tooltip is still
  // waiting for its 450 ms.
  act(() => vi.advanceTimersByTime(0));
  expect([people.title, shown()]).toEqual(['Ann, Bo', undefined]);
  act(() => vi.advanceTimersByTime(1000));
  expect(shown()).toBe('Ann, Bo');

  rest(ann);
  expect([ann.title, shown()]).toEqual(['Ann', undefined]);
});

it('leaves no title to the browser while its tooltip shows, but to screen readers', () => {
  render(
    <>
      <time title="Monday, 7 June">Monday</time>
      <span role="img" title="Correct" />
      <TooltipHost />
    </>,
  );
  const [day, mark] = [screen.getByText('Monday'), screen.getByRole('img', { name: 'Correct' })];
  rest(day);
  expect([day.title, shown()]).toEqual(['', 'Monday, 7 June']);
  fireEvent.pointerDown(day);
  // The title stays concealed after the press, because this element has already shown its tooltip.
  fireEvent.pointerMove(day);
  act(() => vi.advanceTimersByTime(1000));
  expect([day.title, day.getAttribute('aria-description')]).toEqual(['', 'Monday, 7 June']);

  rest(mark);
  expect([day.title, day.hasAttribute('aria-description')]).toEqual(['Monday, 7 June', false]);
  expect([mark.title, shown()]).toEqual(['', 'Correct']);
  // Without text of its own, the image gets its title as a temporary `aria-label`, so its name
  // survives the empty title.
  expect(screen.getByRole('img', { name: 'Correct' })).toBe(mark);
  fireEvent.pointerOver(document.body);
  expect([mark.title, mark.hasAttribute('aria-label')]).toEqual(['Correct', false]);
});
