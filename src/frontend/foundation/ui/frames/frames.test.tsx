/*
 * Renders the components through the index of the design system and checks them as a user meets
 * them: by role, accessible name, text and press. Rerendering keeps a component's state as long as
 * its key stays the same, while a new key mounts it afresh, and the tests of late content and of
 * searching depend on that difference.
 */
import { act, cleanup, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, expect, it, vi } from 'vitest';
import { Awaited, Button, EmptyState, MemberRow, SearchBar, SwitchRow } from '..';

// Without this, queries on the shared document would also find what the previous test rendered.
afterEach(cleanup);

it('switches once for a press on the text and once for a press on the switch', async () => {
  // `checked` stays false because nothing feeds the new value back, so both presses ask for true.
  // A press on the text that counted twice would add a third call.
  const onChange = vi.fn();
  render(<SwitchRow label="Sound" description="For new messages" checked={false} onChange={onChange} />);
  await userEvent.click(screen.getByText('For new messages'));
  await userEvent.click(screen.getByRole('switch', { name: 'Sound' }));
  expect(onChange.mock.calls).toEqual([[true], [true]]);
});

it('says that nothing was found only to whoever is searching', async () => {
  // The title is also the key, so each new title mounts another `EmptyState`. Its announcing
  // effect depends on the tone alone and would not run again for a mere change of title.
  const view = (title: string) => (
    <>
      <SearchBar />
      <EmptyState key={title} title={title} />
    </>
  );
  const { rerender } = render(view('No chats yet'));
  screen.getByRole('textbox').focus();
  // The field has the focus but is still empty, which does not count as a search.
  rerender(view('No groups yet'));
  expect(screen.queryByText('Nothing found')).toBeNull();
  await userEvent.keyboard('zoo');
  rerender(view('No results'));
  screen.getByText('Nothing found');
});

it('shows late content once it is complete, or as it is after a second, and takes nothing back', () => {
  // Must come before the first render, so that the effect's timeout is set on the fake clock.
  vi.useFakeTimers();
  const { rerender } = render(<Awaited isLoading>Photos</Awaited>);
  expect(screen.queryByText('Photos')).toBeNull();
  rerender(<Awaited isLoading={false}>Photos</Awaited>);
  screen.getByText('Photos');
  rerender(<Awaited isLoading>Photos</Awaited>);
  screen.getByText('Photos');
  // The new key drops the state of the first instance, which would otherwise show its children at
  // once.
  rerender(
    <Awaited key="slow" isLoading>
      Videos
    </Awaited>,
  );
  expect(screen.queryByText('Videos')).toBeNull();
  act(() => void vi.advanceTimersByTime(1000));
  screen.getByText('Videos');
  vi.useRealTimers();
});

it("says a member's role with the name", () => {
  render(
    <MemberRow avatar="AM" name="Ada" onClick={() => {}}>
      Admin
    </MemberRow>,
  );
  screen.getByRole('button', { name: 'Ada', description: 'Admin' });
});

it("keeps a press on a member's control apart from a press on the member", async () => {
  const pressed: string[] = [];
  render(
    <MemberRow avatar="AM" name="Ada" detail="online" onClick={() => pressed.push('row')}>
      <Button onClick={() => pressed.push('control')}>Remove</Button>
    </MemberRow>,
  );
  // The name "Ada online" needs the space that `MemberRow` puts between its two lines.
  for (const name of ['Remove', 'Ada online']) await userEvent.click(screen.getByRole('button', { name }));
  expect(pressed).toEqual(['control', 'row']);
});
