/*
 * Checks the subgroup dialog through its visible fields and the requests it sends over a scripted
 * bridge. The cases cover which names are refused, that an edit sends only changed fields, and
 * that the dialog cannot be closed during a save but can be after a failure.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { deferred, renderInPage, scriptBridge } from '../../foundation/testing';
import { crew, enterWorkspace, press, WORKSPACE_ID } from '../testing';
import { SubgroupDialog } from './SubgroupDialog';

const bridge = scriptBridge();
const typeName = (value: string) => fireEvent.change(screen.getByLabelText('Name'), { target: { value } });

it("refuses a blank name and another subgroup's, and saves the subgroup's own", async () => {
  enterWorkspace('owner', [crew, { ...crew, id: 'galley', name: 'Galley' }]);
  bridge.answer('org:updateSubgroup', {});
  const onClose = vi.fn();
  // Uploads are off in this dialog, so the stored type "image" opens as initials. That fallback
  // must not count as a change: the request expected below carries the name alone.
  renderInPage(<SubgroupDialog open subgroup={{ ...crew, avatarType: 'image' }} onClose={onClose} />);

  typeName('  ');
  await screen.findByText('Team name cannot be empty.');
  // Trimming and name normalization make this equal to "Galley", while the message quotes the
  // trimmed text as typed.
  typeName(' GALLEY ');
  await press('Save');
  await screen.findByText('A team with the name "GALLEY" already exists in this organization.');
  // The subgroup being edited is left out of the comparison, and typing hides the earlier refusal.
  typeName('crew ');
  expect(screen.queryByText(/already exists/)).toBeNull();
  await press('Save');
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(bridge.calls('org:updateSubgroup')).toEqual([
    { organizationId: WORKSPACE_ID, subgroupId: 'crew', name: 'crew' },
  ]);
});

it('sends only what the user changed, and nothing of what a colleague may have changed meanwhile', async () => {
  enterWorkspace('owner');
  bridge.answer('org:updateSubgroup', {});
  renderInPage(<SubgroupDialog open subgroup={crew} onClose={vi.fn()} />);
  await press('Teal');
  await press('Save');
  expect(bridge.calls('org:updateSubgroup')).toEqual([
    { organizationId: WORKSPACE_ID, subgroupId: 'crew', avatarColor: '#00BCD4' },
  ]);
});

it('stays open while it saves, and tells the refusal', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  enterWorkspace('owner');
  // The answer stays pending until the test rejects it, so the first Escape falls in the middle of
  // the save.
  const answer = deferred<never>();
  bridge.answer('org:updateSubgroup', () => answer.promise);
  const onClose = vi.fn();
  renderInPage(<SubgroupDialog open subgroup={crew} onClose={onClose} />);
  await press('Teal');
  await press('Save');
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' });
  expect(onClose).not.toHaveBeenCalled();
  await act(async () => answer.reject(new Error('Not allowed')));
  await screen.findByText('Failed to update team. Please try again.');
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' });
  expect(onClose).toHaveBeenCalledOnce();
});
