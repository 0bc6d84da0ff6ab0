/*
 * Runs the two list hooks against a scripted bridge, without rendering the real pages. A test sets
 * the answers of the bridge's channels, lets a hook read them, then replaces an answer and
 * announces a database change to see what the hook makes of it. The answer has to be replaced
 * first, since the announcement is what makes the hook read again. Assertions look at the hook's
 * result and at the calls that the bridge recorded.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { useNoteDraftsStore } from '../../foundation/stores';
import { deferred, scriptBridge } from '../../foundation/testing';
import { ToastContext } from '../../foundation/ui';
import { sampleContact } from '../model/testing';
import { useContactsPage } from './useContactsPage';
import { useSubgroupContacts } from './useSubgroupContacts';

const bridge = scriptBridge();
/**
 * Declared once, so that rerenders pass the hook the same object. Its organizationId equals the
 * orgId of announceChange, so that the announced changes concern it.
 */
const SUBGROUP = { id: 's1', organizationId: 'w', name: 'Events' };
/**
 * Takes undefined as an empty list, because addCandidates may not be there yet.
 */
const idsOf = (contacts: readonly { id: string }[] = []) => contacts.map(({ id }) => id);
const announceChange = () => bridge.emit('db:changed', { orgId: 'w', tables: ['workspace_contacts'] });

// Empty answers for users and chats, so that each test scripts only what it is about.
beforeEach(() => {
  bridge.answer('td:getUsers', []);
  bridge.answer('td:getChatSummaries', { items: [] });
});

it('keeps its skeleton until the first copy is complete', async () => {
  // A contact has arrived but initialized is false, so the hook has a row and still reports
  // loading.
  bridge.answer('contacts:list', { items: [sampleContact()], nextToken: null, initialized: false });
  const { result } = renderHook(() => useContactsPage('w', true));
  await waitFor(() => expect(result.current.contacts).toHaveLength(1));
  expect(result.current).toMatchObject({ loading: true, hasFailed: false });
  // The copy is still incomplete, but now there is an errorCode, which must turn the wait into a
  // failure. The complete answer after it shows that the hook recovers without a retry by the
  // user.
  const failed = { items: [], nextToken: null, initialized: false, errorCode: 'Task timed out' };
  bridge.answer('contacts:list', failed);
  announceChange();
  await waitFor(() => expect(result.current.hasFailed).toBe(true));
  bridge.answer('contacts:list', { items: [sampleContact()], nextToken: null, initialized: true });
  announceChange();
  await waitFor(() => expect(result.current.loading).toBe(false));
});

it("is read again as deep as it was for a colleague's change, and on the way back from another tab", async () => {
  // With 120 people, the first read gives 50 and loadMore brings 100, which leaves 20 so that
  // canLoadMore stays true.
  const people = Array.from({ length: 120 }, (_, place) => sampleContact({ id: `c${place}` }));
  bridge.answer('contacts:list', ({ nextToken, limit }) => {
    // The token is the index of the next row. From “50” with a limit of 50 the end is 100, and as
    // 100 < 120 the next token is “100”. A single read with a limit of 100 ends there too, so the
    // test does not fix how the hook splits its rereading.
    const end = Number(nextToken ?? 0) + limit!;
    const items = people.slice(Number(nextToken ?? 0), end);
    return { items, nextToken: end < people.length ? String(end) : null, initialized: true };
  });
  const { result, rerender } = renderHook((active) => useContactsPage('w', active), { initialProps: true });
  await waitFor(() => expect(result.current.contacts).toHaveLength(50));
  act(() => result.current.loadMore());
  await waitFor(() => expect(result.current.contacts).toHaveLength(100));

  // Index 99 is the last row of the second page, so its new name appears only if the hook reads as
  // deep as before.
  people[99] = sampleContact({ id: 'c99', name: 'Renamed' });
  announceChange();
  await waitFor(() => expect(result.current.contacts[99]?.name).toBe('Renamed'));
  expect([result.current.contacts.length, result.current.canLoadMore]).toEqual([100, true]);

  rerender(false);
  // Counted after the tab became inactive, so that a change announced from now on must add no
  // read.
  const readsBefore = bridge.calls('contacts:list').length;
  people[0] = sampleContact({ id: 'c0', name: 'Changed elsewhere' });
  announceChange();
  expect(bridge.calls('contacts:list')).toHaveLength(readsBefore);
  // Becoming active again has to fetch the change that was passed over, and keep the depth of 100.
  rerender(true);
  await waitFor(() => expect(result.current.contacts[0]?.name).toBe('Changed elsewhere'));
  expect(result.current.contacts).toHaveLength(100);
});

it('opens the chat of the last contact that was chosen, also while an earlier answer is awaited', async () => {
  bridge.answer('contacts:list', { items: [], nextToken: null, initialized: true });
  // One open promise per user, picked by user_id - 1, so that the test can settle them in the
  // order it chooses.
  const answers = [deferred<never>(), deferred<never>()];
  bridge.answer('tdlib-invoke', ({ params }) => answers[Number(params?.user_id) - 1]!.promise);
  const { result } = renderHook(() => useContactsPage('w', true));
  for (const telegramUserId of ['1', '2'])
    act(() => result.current.openMessage(sampleContact({ telegramUserId })));
  expect(bridge.calls('tdlib-invoke')).toHaveLength(2);
  // This failure belongs to a choice that has since been replaced, so it must leave no error. Only
  // the failure for the second contact, the last one chosen, is reported.
  await act(async () => answers[0]!.reject(new Error('Refused')));
  expect(result.current.error).toBeNull();
  await act(async () => answers[1]!.reject(new Error('Refused')));
  expect(result.current.error).toBe('Could not open the chat. Try again.');
});

it('follows the opened contact, and closes it when it is gone', async () => {
  bridge.answer('contacts:list', { items: [sampleContact()], initialized: true });
  bridge.answer('contacts:get', sampleContact());
  const { result } = renderHook(() => useContactsPage('w', true));
  await waitFor(() => expect(result.current.contacts).toHaveLength(1));
  act(() => result.current.openContact(sampleContact()));
  expect(result.current.opened?.contact.id).toBe('c1');

  bridge.answer('contacts:get', sampleContact({ subgroupId: 's2' }));
  announceChange();
  await waitFor(() => expect(result.current.opened?.contact.subgroupId).toBe('s2'));
  // Null stands for a contact that no longer exists. It closes the opened contact, while lost
  // keeps the name for the notice.
  bridge.answer('contacts:get', null);
  announceChange();
  await waitFor(() => expect(result.current.opened).toBeNull());
  expect(result.current.lost?.name).toBe('Ada Byron');
});

it('shows where the candidates for a subgroup are by now, and adds none to the choice', async () => {
  // The answer is a function over this variable, so each read sees its current value.
  let items = [sampleContact({ id: 'a' }), sampleContact({ id: 'hidden' })];
  bridge.answer('contacts:list', () => ({ items, nextToken: null }));
  const { result, unmount } = renderHook(() => useSubgroupContacts(SUBGROUP, true, () => {}));
  await waitFor(() => expect(idsOf(result.current.addCandidates)).toEqual(['a', 'hidden']));
  // Moves a to another subgroup, drops hidden and brings in new. Only a may remain: later reads
  // update or remove candidates but do not add any while the user is choosing.
  items = [sampleContact({ id: 'a', subgroupId: 's2' }), sampleContact({ id: 'new' })];
  announceChange();
  await waitFor(() => expect(idsOf(result.current.addCandidates)).toEqual(['a']));

  // Never settles, so the workflow is still running when the hook unmounts.
  bridge.answer('contacts:runWorkflow', () => new Promise(() => {}));
  bridge.answer('contacts:abandonWorkflow', undefined);
  act(() => result.current.adding.run(result.current.addCandidates!));
  const [request] = bridge.calls('contacts:runWorkflow');
  // The request tells where each contact was last seen, here s2 from the second read and not the
  // first.
  expect(request).toMatchObject({ seenIn: { a: 's2' } });
  unmount();
  // Unmounting must abandon the unfinished request under the same requestId.
  expect(bridge.calls('contacts:abandonWorkflow')).toEqual([request!.requestId]);
});

it('keeps a contact open that leaves the list while a note about it is being written', async () => {
  bridge.answer('contacts:list', { items: [sampleContact({ subgroupId: 's1' })], nextToken: null });
  bridge.answer('contacts:get', sampleContact({ subgroupId: 's1' }));
  const { result } = renderHook(() => useSubgroupContacts(SUBGROUP, false, () => {}));
  // Waits for the answer of contacts:get to put the contact in s1 before reporting the move to s2,
  // so that it really leaves the subgroup. It runs once without a draft and once with one.
  const openAndMove = async () => {
    act(() => result.current.openContact(sampleContact()));
    await waitFor(() => expect(result.current.opened?.contact.subgroupId).toBe('s1'));
    act(() => result.current.changed(sampleContact({ subgroupId: 's2' })));
  };
  await openAndMove();
  expect(result.current.opened).toBeNull();

  const composed = { body: 'Owes me a call', visibility: 'shared' as const };
  // Drafts are keyed by workspace and contact id, here w and c1. This one is what keeps the
  // contact open after the second move.
  useNoteDraftsStore.setState({ drafts: { 'w/c1': { composed, edited: null } } });
  await openAndMove();
  expect(result.current.opened?.contact.subgroupId).toBe('s2');
  // Null reports the contact as gone. The draft's text must then survive in lost until the notice
  // is dismissed, which also removes the draft.
  act(() => result.current.changed(null));
  expect(result.current.lost?.words).toBe('Owes me a call');
  act(() => result.current.forgetLost());
  expect(useNoteDraftsStore.getState().drafts).toEqual({});
});

it('offers a subgroup only those who can be added, and keeps the report of a partly failed add', async () => {
  // Only a and b may be offered: in already belongs to s1, and the capabilityFreshness of unsure
  // is missing.
  const contacts = [
    sampleContact({ id: 'a' }),
    sampleContact({ id: 'b' }),
    sampleContact({ id: 'unsure', capabilityFreshness: 'missing' }),
    sampleContact({ id: 'in', subgroupId: 's1' }),
  ];
  // Serves both reads of the hook: with a subgroupId only that subgroup's contacts, without one
  // all of them.
  bridge.answer('contacts:list', ({ subgroupId }) => ({
    items: contacts.filter((contact) => !subgroupId || contact.subgroupId === subgroupId),
    nextToken: null,
  }));
  // A partial success: a moves into s1 and b fails. The returned contacts are empty, so the new
  // row for a cannot come from this result.
  bridge.answer('contacts:runWorkflow', () => {
    contacts[0] = sampleContact({ id: 'a', subgroupId: 's1' });
    return { contacts: [], failures: [{ key: 'b', error: 'No' }] };
  });
  const onAddClose = vi.fn();
  const toasts = { show: vi.fn() };
  const { result, unmount } = renderHook(() => useSubgroupContacts(SUBGROUP, true, onAddClose), {
    wrapper: ({ children }) => <ToastContext value={toasts as never}>{children}</ToastContext>,
  });
  await waitFor(() =>
    expect([idsOf(result.current.addCandidates), result.current.loading]).toEqual([['a', 'b'], false]),
  );

  act(() => result.current.adding.run(result.current.addCandidates!));
  await waitFor(() => expect(idsOf(result.current.contacts)).toEqual(['a', 'in']));
  expect(onAddClose).toHaveBeenCalled();
  // The report must outlast another read of the list, or a colleague's change would wipe it before
  // the user has read it.
  announceChange();
  await waitFor(() => expect(idsOf(result.current.contacts)).toEqual(['a', 'in']));
  expect(result.current.message).toBe('1 added; 1 failed and can be retried. Ada Byron: No');

  // Once the hook is unmounted its message can no longer be seen, so the failure has to arrive as
  // a toast that names the subgroup.
  act(() => result.current.adding.run([contacts[1]!]));
  unmount();
  await waitFor(() =>
    expect(toasts.show).toHaveBeenCalledWith(
      expect.objectContaining({ title: 'Contacts missing in Events' }),
    ),
  );
});
