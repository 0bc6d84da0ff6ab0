import { act, renderHook, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { useSelectedWorkspaceStore, useUserStore } from '../../foundation/stores';
import { scriptBridge } from '../../foundation/testing';
import { sampleContact } from '../model/testing';
import { type ContactDetailProps, useContactDetail } from './useContactDetail';

const bridge = scriptBridge();
const ACME = {
  id: 'o1',
  organizationId: 'w',
  type: 'company',
  name: 'Acme',
  status: 'active',
  rev: '1',
} as const;
const SNAPSHOT = {
  viewerId: '1',
  organizationId: 'w',
  contactId: 'c1',
  members: [],
  notes: { payload: null },
};

beforeEach(() => {
  useUserStore.setState({ user_id: '1' });
  useSelectedWorkspaceStore.setState({ myRole: 'admin' });
  bridge.answer('td:getUsers', []);
  bridge.answer('contacts:watchDetail', { ...SNAPSHOT, revision: 5, membersReady: true });
  bridge.answer('contacts:attributeOptions', ({ type }) => ({
    items: type === 'company' ? [ACME] : [],
    selectedOptions: [],
    deletedOptionIds: [],
    nextToken: null,
  }));
});

async function open(fields: Partial<ContactDetailProps> = {}) {
  const props = {
    contact: sampleContact(),
    currentUserId: '1',
    subgroups: [],
    onClose: vi.fn(),
    onChanged: vi.fn(),
    ...fields,
  };
  const view = renderHook(useContactDetail, { initialProps: props });
  await waitFor(() =>
    expect([
      view.result.current.membersReady,
      view.result.current.labels.offers.company.options.length,
    ]).toEqual([true, 1]),
  );
  return { ...view, props };
}

it('applies an intent once for each opening, and ignores older snapshots', async () => {
  const { result, rerender, props } = await open({ initialIntent: 'edit_fields' });
  act(() => result.current.setActiveTab('notes'));
  rerender({ ...props });
  expect(result.current.activeTab).toBe('notes');
  rerender({ ...props, intentRequestId: 1 });
  expect([result.current.activeTab, result.current.edits.editing]).toEqual(['profile', true]);

  const { subscriptionId } = bridge.calls('contacts:watchDetail')[0]!;
  bridge.emit('contacts:detailChanged', {
    subscriptionId,
    snapshot: { ...SNAPSHOT, revision: 4, membersReady: false },
  });
  expect(result.current.membersReady).toBe(true);
});

it('saves only what the user changed, and stays in edit mode after a partial failure', async () => {
  const { result, rerender, props } = await open({ initialIntent: 'edit_fields' });
  act(() => result.current.edits.edit({ firstName: 'x'.repeat(81) }));
  await act(() => result.current.edits.saveEdits());
  expect(result.current.message).toBe('Enter a name of 1–80 characters.');

  act(() => result.current.edits.edit({ firstName: ' Augusta ', company: [ACME] }));
  rerender({ ...props, contact: sampleContact({ subgroupId: 's1', rev: '2' }) });
  bridge.answer('contacts:runWorkflow', {
    contacts: [],
    succeeded: ['name'],
    failures: [{ key: 'company', error: 'No' }],
  });
  await act(() => result.current.edits.saveEdits());
  expect(bridge.calls('contacts:runWorkflow').map((call) => 'changes' in call && call.changes)).toEqual([
    { name: { firstName: 'Augusta', lastName: 'Byron' }, company: ['o1'] },
  ]);
  expect([result.current.message, result.current.edits.editing]).toEqual(['Saved: name. company: No', true]);
});

it('deletes a label in use only once that is confirmed', async () => {
  const { result, props } = await open({
    contact: sampleContact({ companies: [ACME], companyOptionIds: ['o1'] }),
  });
  bridge.answer('contacts:deleteAttributeOption', ({ confirmInUse }) =>
    confirmInUse
      ? { ...ACME, deleted: true }
      : { ...ACME, rev: '2', mutationStatus: 'confirmation_required' },
  );
  await act(() => result.current.labels.changeOption('company', 'o1'));
  expect(props.onChanged).not.toHaveBeenCalled();

  act(() => void result.current.labels.confirmOptionAction());
  await waitFor(() => expect(result.current.labels.optionAction).toBeNull());
  expect(bridge.calls('contacts:deleteAttributeOption')[1]).toMatchObject({
    expectedRev: '2',
    confirmInUse: true,
  });
  expect(props.onChanged).toHaveBeenCalledWith(
    expect.objectContaining({ companies: [], companyOptionIds: [] }),
  );
});

it('counts a deletion as made when its answer was discarded', async () => {
  const { result, props } = await open();
  bridge.answer('contacts:delete', { discarded: true });
  await act(() => result.current.remove());
  expect(result.current.message).toBeNull();
  expect(props.onChanged).toHaveBeenCalledWith(null);
});
