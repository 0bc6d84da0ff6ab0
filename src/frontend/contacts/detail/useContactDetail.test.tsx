import { act, renderHook, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { defaultContactCapabilities } from '../../../shared/contact-records';
import { useSelectedWorkspaceStore, useUserStore } from '../../foundation/stores';
import { deferred, scriptBridge } from '../../foundation/testing';
import { contactsClient } from '../model';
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
      view.result.current.people.areReady,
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
  expect(result.current.people.areReady).toBe(true);
});

it('saves only what the user changed, and stays in edit mode after a partial failure', async () => {
  const { result, rerender, props } = await open({ initialIntent: 'edit_fields' });
  act(() => result.current.edits.edit({ firstName: 'x'.repeat(81) }));
  await act(() => result.current.edits.saveEdits());
  expect(result.current.operations.message).toBe('Enter a name of 1–80 characters.');

  act(() => result.current.edits.edit({ firstName: ' Augusta ', company: [ACME] }));
  const companies = [{ ...ACME, id: 'colleague', name: 'Added by a colleague' }];
  const changed = { subgroupId: 's1', rev: '2', companies, companyOptionIds: ['colleague'] };
  rerender({ ...props, contact: sampleContact(changed) });
  bridge.answer('contacts:runWorkflow', {
    contacts: [],
    succeeded: ['name'],
    failures: [{ key: 'company', error: 'No' }],
  });
  await act(() => result.current.edits.saveEdits());
  expect(bridge.calls('contacts:runWorkflow').map((call) => 'changes' in call && call.changes)).toEqual([
    { name: { firstName: 'Augusta', lastName: 'Byron' }, company: ['colleague', 'o1'] },
  ]);
  expect([result.current.operations.message, result.current.edits.editing]).toEqual([
    'Saved: name. The company could not be saved. No',
    true,
  ]);
});

it('keeps what is typed while the rights are refreshed, and drops it when they are gone', async () => {
  const { result, rerender, props } = await open({ initialIntent: 'edit_fields' });
  act(() => result.current.edits.edit({ firstName: 'Augusta' }));
  rerender({ ...props, contact: sampleContact({ capabilityFreshness: 'refreshing' }) });
  expect([result.current.edits.draft.firstName, result.current.capabilities.offline]).toEqual([
    'Augusta',
    true,
  ]);
  rerender({ ...props, contact: sampleContact({ viewerCapabilities: defaultContactCapabilities }) });
  expect(result.current.edits.editing).toBe(false);
});

it('loses no words when another note is saved, when theirs is deleted, or when the drawer closes', async () => {
  const { result, props } = await open();
  const saved = deferred<object>();
  bridge.answer('contacts:updateNote', () => saved.promise);
  const edit = (noteId: string, body: string) =>
    act(() => result.current.notes.setEdited({ noteId, body, visibility: 'shared' }));
  edit('a', 'First');
  act(() => void result.current.notes.saveEditedNote());
  edit('b', 'Second');
  const remaining = { items: [{ id: 'a' }, { id: 'b' }] };
  await act(async () => saved.resolve({ events: [], notes: remaining }));
  expect(result.current.notes.edited?.body).toBe('Second');

  const { subscriptionId } = bridge.calls('contacts:watchDetail').at(-1)!;
  const notes = { payload: { items: [{ id: 'a' }] } };
  bridge.emit('contacts:detailChanged', { subscriptionId, snapshot: { ...SNAPSHOT, revision: 6, notes } });
  await waitFor(() => expect(result.current.notes.composed.body).toBe('Second'));

  act(() => result.current.leaving.leave(props.onClose));
  expect(result.current.leaving.isAsking).toBe(true);
  expect(props.onClose).not.toHaveBeenCalled();
  act(() => result.current.leaving.confirm());
  expect(props.onClose).toHaveBeenCalled();
});

it('searches again for what is typed when a label changes, so that it is not made twice', async () => {
  const { result } = await open();
  act(() => result.current.labels.loadAttributeOptions('company', 'Zeta'));
  bridge.emit('db:changed', { orgId: 'w', tables: ['contact_attribute_options'] });
  await waitFor(() => expect(bridge.calls('contacts:attributeOptions')).toHaveLength(5));
  const searches = bridge.calls('contacts:attributeOptions').map(({ type, search }) => [type, search]);
  expect(searches.slice(-2)).toEqual([
    ['company', 'Zeta'],
    ['position', null],
  ]);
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
  await act(() => result.current.giveUp(contactsClient.delete));
  expect(result.current.operations.message).toBeNull();
  expect(props.onChanged).toHaveBeenCalledWith(null);
});
