/*
 * Renders a bare menu with the two handlers from reactionKeys and checks where the focus goes.
 */
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it } from 'vitest';
import { beginAtFirstAction, moveByMenuRows } from './reactionKeys';

it('keeps the first keys from the reactions, which are one row above the actions', async () => {
  const entry = (name: string) => (
    <div key={name} role="menuitem" tabIndex={-1}>
      {name}
    </div>
  );
  render(
    <div role="menu" tabIndex={-1} onKeyDownCapture={moveByMenuRows} onFocus={beginAtFirstAction}>
      <div data-reactions>{['👍', '❤'].map(entry)}</div>
      {['Reply', 'Copy'].map(entry)}
    </div>,
  );
  const user = userEvent.setup();
  const focused = () => document.activeElement?.textContent;
  screen.getByText('👍').focus(); // as the library does when the menu was opened by keyboard
  expect(focused()).toBe('Reply');
  // The menu itself is not an entry, so the first Down starts from no position and has to land on
  // Reply, not on a reaction.
  screen.getByRole('menu').focus();
  const path = [];
  for (const key of ['Down', 'Up', 'Right', 'Right', 'Left', 'Down']) {
    await user.keyboard(`{Arrow${key}}`);
    path.push(focused());
  }
  // The second Right finds no reaction further on and stays on the heart instead of slipping down
  // to Reply.
  expect(path).toEqual(['Reply', '👍', '❤', '❤', '👍', 'Reply']);
});
