/*
 * Checks that the transfer dialog keeps its row order and the selected person while the contact
 * changes underneath it. The contact is rendered again with a new `accessRev` twice: first with
 * one more colleague who knows it, then with the selected person no longer a candidate.
 */
import { screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it, vi } from 'vitest';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { sampleContact } from '../model/testing';
import { TransferContactOwnershipDialog } from './TransferContactOwnershipDialog';

const bridge = scriptBridge();

it('keeps the order and the choice while colleagues change who knows the contact', async () => {
  const names = { 2: 'Ann', 3: 'Bob', 4: 'Cem' };
  bridge.answer('contacts:transferCandidates', ['2', '3', '4']);
  bridge.answer(
    'td:getUsers',
    Object.entries(names).map(([userId, firstName]) => ({ userId, firstName })),
  );
  bridge.answer('contacts:transferOwnership', { contacts: [] });
  const dialog = (accessRev: string, knownByIds: string[]) => (
    <TransferContactOwnershipDialog
      contact={sampleContact({ accessRev, knownByUserIds: knownByIds })}
      onClose={vi.fn()}
      onChanged={vi.fn()}
    />
  );
  // Matches the rows by their status text, which leaves out buttons such as Transfer.
  const rows = () => screen.getAllByRole('button', { name: /member|knows/ }).map((row) => row.textContent);
  const { rerender } = renderInPage(dialog('1', ['3']));
  await userEvent.click(await screen.findByRole('button', { name: /Ann/ }));

  rerender(dialog('2', ['3', '4']));
  const transfer = screen.getByRole<HTMLButtonElement>('button', { name: 'Transfer' });
  // Right after the change the three rows are still there, but Transfer is disabled until the
  // candidates have been checked again.
  expect([rows().length, transfer.disabled]).toEqual([3, true]);
  await waitFor(() => expect(transfer.disabled).toBe(false));
  // Bob leads because he alone knew the contact at first. Cem knows it now too, yet stays below
  // Ann instead of moving up.
  expect(rows()).toEqual(['Bob Already knows Ada', 'Ann Workspace member', 'Cem Already knows Ada']);
  await userEvent.click(transfer);
  expect(bridge.calls('contacts:transferOwnership')).toMatchObject([{ targetUserId: '2' }]);

  // Ann is no longer a candidate, so her row goes and the choice with it.
  bridge.answer('contacts:transferCandidates', ['3', '4']);
  rerender(dialog('3', ['3', '4']));
  await waitFor(() => expect(rows()).toHaveLength(2));
  expect(transfer.disabled).toBe(true);
});
