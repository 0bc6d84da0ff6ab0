import { act, renderHook, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { deferred, scriptBridge } from '../../foundation/testing';
import { sampleContact } from '../model/testing';
import { useContactsPage } from './useContactsPage';
import { useSubgroupContacts } from './useSubgroupContacts';

const bridge = scriptBridge();
const SUBGROUP = { id: 's1', organizationId: 'w', name: 'Events' };
const idsOf = (contacts: readonly { id: string }[] = []) => contacts.map(({ id }) => id);
const announceChange = () => bridge.emit('db:changed', { orgId: 'w', tables: ['workspace_contacts'] });

beforeEach(() => {
  bridge.answer('td:getUsers', []);
  bridge.answer('td:getChatSummaries', { items: [] });
});

it('keeps its skeleton until the first copy is complete, and drops a page that a reload overtook', async () => {
  bridge.answer('contacts:list', { items: [sampleContact()], nextToken: 'next', initialized: false });
  const { result } = renderHook(() => useContactsPage('w', true));
  await waitFor(() => expect(result.current.contacts).toHaveLength(1));
  expect(result.current.loading).toBe(true);

  const latePage = deferred<{ items: { id: string }[] }>();
  bridge.answer('contacts:list', async ({ nextToken }) =>
    nextToken ? latePage.promise : { items: [sampleContact()], nextToken: 'next', initialized: true },
  );
  announceChange();
  await waitFor(() => expect(result.current.loading).toBe(false));
  act(() => result.current.loadMore());
  expect(result.current.loadingMore).toBe(true);
  announceChange();
  await waitFor(() => expect(result.current.loadingMore).toBe(false));
  await act(async () => latePage.resolve({ items: [sampleContact({ id: 'late' })] }));
  expect(idsOf(result.current.contacts)).toEqual(['c1']);
});

it('closes the opened contact when it is gone, but not for the loss of another', async () => {
  bridge.answer('contacts:list', {
    items: [sampleContact(), sampleContact({ id: 'c2' })],
    initialized: true,
  });
  const { result } = renderHook(() => useContactsPage('w', true));
  await waitFor(() => expect(result.current.contacts).toHaveLength(2));
  act(() => result.current.openContact(sampleContact()));
  act(() => result.current.changed('c2', null));
  expect([idsOf(result.current.contacts), result.current.selection?.contact.id]).toEqual([['c1'], 'c1']);

  bridge.answer('contacts:get', null);
  announceChange();
  await waitFor(() => expect(result.current.selection).toBeNull());
});

it('offers a subgroup only those who can be added, and keeps the report of a partly failed add', async () => {
  const contacts = [
    sampleContact({ id: 'a' }),
    sampleContact({ id: 'b' }),
    sampleContact({ id: 'unsure', capabilityFreshness: 'refreshing' }),
    sampleContact({ id: 'in', subgroupId: 's1' }),
  ];
  bridge.answer('contacts:list', ({ subgroupId }) => ({
    items: contacts.filter((contact) => !subgroupId || contact.subgroupId === subgroupId),
    nextToken: null,
  }));
  bridge.answer('contacts:runWorkflow', {
    contacts: [sampleContact({ id: 'a', subgroupId: 's1' })],
    failures: [{ key: 'b', error: 'No' }],
  });
  const onAddClose = vi.fn();
  const { result } = renderHook(() => useSubgroupContacts(SUBGROUP, true, onAddClose));
  await waitFor(() =>
    expect([idsOf(result.current.addCandidates), result.current.loading]).toEqual([['a', 'b'], false]),
  );

  act(() => result.current.adding.run(['a', 'b']));
  await waitFor(() => expect(idsOf(result.current.contacts)).toEqual(['in', 'a']));
  expect(onAddClose).toHaveBeenCalled();
  announceChange();
  await waitFor(() => expect(idsOf(result.current.contacts)).toEqual(['in']));
  expect(result.current.message).toBe('1 added; 1 failed and can be retried.');
});
