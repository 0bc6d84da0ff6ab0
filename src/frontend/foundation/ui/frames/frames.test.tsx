import { cleanup, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, expect, it, vi } from 'vitest';
import { Button, MemberRow, SwitchRow } from '..';

afterEach(cleanup);

it('switches once for a press on the text and once for a press on the switch', async () => {
  const onChange = vi.fn();
  render(<SwitchRow label="Sound" description="For new messages" checked={false} onChange={onChange} />);
  await userEvent.click(screen.getByText('For new messages'));
  await userEvent.click(screen.getByRole('switch', { name: 'Sound' }));
  expect(onChange.mock.calls).toEqual([[true], [true]]);
});

it("keeps a press on a member's control apart from a press on the member", async () => {
  const pressed: string[] = [];
  render(
    <MemberRow avatar="AM" name="Ada" detail="online" onClick={() => pressed.push('row')}>
      <Button onClick={() => pressed.push('control')}>Remove</Button>
    </MemberRow>,
  );
  for (const name of ['Remove', 'Ada online']) await userEvent.click(screen.getByRole('button', { name }));
  expect(pressed).toEqual(['control', 'row']);
});
