/*
 * Tests `useContactDetail` through its public result, with a scripted bridge in place of the
 * backend. Each test opens the hook for a sample contact, waits until the first data is in, and
 * then plays the user, a colleague or the backend by calling the result, rerendering with another
 * contact, or emitting bridge events. Much of it is about order: deferred answers hold a request
 * open while something else happens. The note drafts live in a store outside the hook, so a test
 * can unmount and open again to see what has survived.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { defaultContactCapabilities } from '../../../shared/contact-records';
import { useNoteDraftsStore, useSelectedWorkspaceStore, useUserStore } from '../../foundation/stores';
import { deferred, scriptBridge } from '../../foundation/testing';
import { PersistentView } from '../../foundation/ui';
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
/**
 * Lacks `revision` and `membersReady`, which each use adds, because the revision decides whether a
 * snapshot is taken.
 */
const SNAPSHOT = {
  viewerId: '1',
  organizationId: 'w',
  contactId: 'c1',
  members: [],
  notes: { payload: null },
};

// The stores and `isShown` belong to modules, not to a render, so without this reset one test's
// drafts or hidden screen would carry over to the next.
beforeEach(() => {
  isShown = true;
  useNoteDraftsStore.setState({ drafts: {} });
  useUserStore.setState({ user_id: '1' });
  useSelectedWorkspaceStore.setState({ myRole: 'admin' });
  bridge.answer('td:getUsers', []);
  // Revision 5 leaves room on both sides: the tests emit 4 as an outdated snapshot and 6 as a
  // newer one.
  bridge.answer('contacts:watchDetail', { ...SNAPSHOT, revision: 5, membersReady: true });
  bridge.answer('contacts:attributeOptions', ({ type }) => ({
    items: type === 'company' ? [ACME] : [],
    selectedOptions: [],
    deletedOptionIds: [],
    nextToken: null,
  }));
});

/** Whether the screen with the drawer is shown. */
let isShown = true;
/**
 * Reads `isShown` while rendering, so changing the variable has no effect until the test
 * rerenders.
 */
const Screen = ({ children }: { children: ReactNode }) => (
  <PersistentView active={isShown}>{children}</PersistentView>
);

/**
 * Returns the props as well, so that a test can rerender with one of them changed and check the
 * mocked callbacks.
 */
async function open(fields: Partial<ContactDetailProps> = {}) {
  const props = {
    contact: sampleContact(),
    currentUserId: '1',
    subgroups: [],
    onClose: vi.fn(),
    onChanged: vi.fn(),
    ...fields,
  };
  const view = renderHook(useContactDetail, { initialProps: props, wrapper: Screen });
  // Waits for the members and for the one company option. Otherwise a late first answer could
  // arrive in the middle of a test and blur what caused a change.
  await waitFor(() =>
    expect([
      view.result.current.people.areReady,
      view.result.current.labels.offers.company.options.length,
    ]).toEqual([true, 1]),
  );
  return { ...view, props };
}

it.each([false, true])('makes way for another screen, unless edits are unsaved (%s)', async (isDirty) => {
  const onClose = vi.fn();
  const { result, rerender, props } = await open({ initialIntent: 'edit_fields', onClose });
  if (isDirty) act(() => result.current.edits.edit({ firstName: 'New' }));
  // Stands for the user switching to another screen; the rerender makes the wrapper pass it on.
  isShown = false;
  rerender({ ...props });
  // Without edits the drawer closes by itself (1 call, no question). With edits it stays and asks
  // (0 calls, question open).
  expect([onClose.mock.calls.length, result.current.leaving.isAsking]).toEqual([isDirty ? 0 : 1, isDirty]);
});

it('applies an intent once for each opening, and ignores older snapshots', async () => {
  const { result, rerender, props } = await open({ initialIntent: 'edit_fields' });
  act(() => result.current.setActiveTab('notes'));
  // The same intent in new props must not pull the user back to the profile tab.
  rerender({ ...props });
  expect(result.current.activeTab).toBe('notes');
  // A new request id makes the same intent count as a new opening, so it is applied again.
  rerender({ ...props, intentRequestId: 1 });
  expect([result.current.activeTab, result.current.edits.editing]).toEqual(['profile', true]);

  const { subscriptionId } = bridge.calls('contacts:watchDetail')[0]!;
  // Revision 4 is older than the 5 already held. If it were taken, `areReady` would turn false.
  bridge.emit('contacts:detailChanged', {
    subscriptionId,
    snapshot: { ...SNAPSHOT, revision: 4, membersReady: false },
  });
  expect(result.current.people.areReady).toBe(true);
});

it('saves only what the user changed, and stays in edit mode after a partial failure', async () => {
  const { result, rerender, props } = await open({ initialIntent: 'edit_fields' });
  // One character over the limit of 80. The save has to stop before the workflow call, which the
  // single call expected further down confirms.
  act(() => result.current.edits.edit({ firstName: 'x'.repeat(81) }));
  await act(() => result.current.edits.saveEdits());
  expect(result.current.operations.message).toBe('Enter a name of 1–80 characters.');

  act(() => result.current.edits.edit({ firstName: ' Augusta ', company: [ACME] }));
  // The colleague's change arrives while the edit is open, so the save has to combine both.
  const companies = [{ ...ACME, id: 'colleague', name: 'Added by a colleague' }];
  const changed = { subgroupId: 's1', rev: '2', companies, companyOptionIds: ['colleague'] };
  rerender({ ...props, contact: sampleContact(changed) });
  bridge.answer('contacts:runWorkflow', {
    contacts: [],
    succeeded: ['name'],
    failures: [{ key: 'company', error: 'No' }],
  });
  await act(() => result.current.edits.saveEdits());
  // The colleague's label comes first because it is stored now, and the user's addition follows.
  // The name is trimmed, and the subgroup is missing although it became 's1', because the user did
  // not touch it. `seen` holds the contact as it was at the time of saving.
  expect(bridge.calls('contacts:runWorkflow').map((call) => 'changes' in call && call.changes)).toEqual([
    {
      name: { firstName: 'Augusta', lastName: 'Byron' },
      company: ['colleague', 'o1'],
      seen: { name: { firstName: 'Ada', lastName: 'Byron' }, company: ['colleague'], position: [] },
    },
  ]);
  expect([result.current.operations.message, result.current.edits.editing]).toEqual([
    'Saved: name. company: No',
    true,
  ]);
});

it('closes once the edits are saved, and asks only if they are not', async () => {
  const { result, props } = await open({ initialIntent: 'edit_fields' });
  act(() => result.current.edits.edit({ firstName: 'Augusta' }));
  const close = () => act(() => result.current.leaving.leave(props.onClose));
  // The first round ends in a failure and the second in success, on the same opened hook and with
  // the same unsaved name.
  for (const failures of [[{ key: 'name', error: 'No' }], []]) {
    const answer = deferred<{ contacts: []; succeeded: []; failures: typeof failures }>();
    bridge.answer('contacts:runWorkflow', () => answer.promise);
    // Not awaited, because the answer is held back until the attempt to close has been made.
    act(() => void result.current.edits.saveEdits());
    close();
    // While the save is running, leaving neither asks nor closes; it waits for the outcome.
    expect(result.current.leaving.isAsking).toBe(false);
    expect(props.onClose).not.toHaveBeenCalled();
    await act(async () => answer.resolve({ contacts: [], succeeded: [], failures }));
    expect(result.current.leaving.isAsking).toBe(failures.length > 0);
    // Answers the question of the failed round, so that the next round starts without one.
    act(() => result.current.leaving.stay());
  }
  // The one call comes from the second round, since the failed save did not close the drawer.
  expect(props.onClose).toHaveBeenCalledOnce();
});

it('tells what a colleague has made of a name that is being changed', async () => {
  const { result, rerender, props } = await open({ initialIntent: 'edit_fields' });
  act(() => result.current.edits.edit({ firstName: 'Augusta' }));
  // Both names change, but only the first name is being edited. So only that one is reported,
  // while the last name simply follows the contact to 'King'.
  rerender({ ...props, contact: sampleContact({ firstName: 'Adele', lastName: 'King' }) });
  const { renamedMeanwhile, draft } = result.current.edits;
  expect([renamedMeanwhile('firstName'), renamedMeanwhile('lastName')]).toEqual(['Adele', null]);
  expect([draft.firstName, draft.lastName]).toEqual(['Augusta', 'King']);
});

it('keeps what is typed while the rights are refreshed, and drops it when they are gone', async () => {
  const { result, rerender, props } = await open({ initialIntent: 'edit_fields' });
  act(() => result.current.edits.edit({ firstName: 'Augusta' }));
  // Rights that are being refreshed count as offline, which must not be mistaken for rights that
  // were taken away.
  rerender({ ...props, contact: sampleContact({ capabilityFreshness: 'refreshing' }) });
  expect([result.current.edits.draft.firstName, result.current.capabilities.offline]).toEqual([
    'Augusta',
    true,
  ]);
  rerender({ ...props, contact: sampleContact({ viewerCapabilities: defaultContactCapabilities }) });
  expect(result.current.edits.editing).toBe(false);
  // Edit mode is over, so the message is where the user can still find the typed name. It is the
  // full name, with the unedited last name filled in.
  expect(result.current.operations.message).toContain('“Augusta Byron”');
});

it('loses no words when another note is saved, when theirs is deleted, or when the drawer closes', async () => {
  const { result, props, unmount } = await open();
  bridge.fail('contacts:refreshNotes', 'Offline');
  const saved = deferred<object>();
  bridge.answer('contacts:updateNote', () => saved.promise);
  const edit = (noteId: string, body: string) =>
    act(() => result.current.notes.setEdited({ noteId, body, seen: 'Old', visibility: 'only_me' }));
  edit('a', 'First');
  act(() => void result.current.notes.saveEditedNote());
  // Editing moves on to note b while the save of note a is still open; its late answer must not
  // clear the new edit.
  edit('b', 'Second');
  // Both notes are in the answer, so b still exists and its edit has no reason to end.
  const remaining = { items: [{ id: 'a' }, { id: 'b' }] };
  await act(async () => saved.resolve({ events: [], notes: remaining }));
  expect(result.current.notes.edited?.body).toBe('Second');

  const { subscriptionId } = bridge.calls('contacts:watchDetail').at(-1)!;
  // Note b is missing from this newer snapshot. Its text moves to the composer and stays private,
  // as the edit was.
  const notes = { payload: { items: [{ id: 'a' }] } };
  bridge.emit('contacts:detailChanged', { subscriptionId, snapshot: { ...SNAPSHOT, revision: 6, notes } });
  await waitFor(() =>
    expect(result.current.notes.composed).toEqual({ body: 'Second', visibility: 'only_me' }),
  );

  act(() => result.current.leaving.leave(props.onClose));
  expect(props.onClose).toHaveBeenCalled();
  unmount();
  // The store is not reset between the two openings, so this shows that the draft does not depend
  // on the mounted hook.
  const reopened = await open();
  expect(reopened.result.current.notes.composed.body).toBe('Second');
});

it('frees the composer for the next note at once, and returns a refused one before it', async () => {
  const { result, props, unmount } = await open();
  const type = (body: string, visibility: 'shared' | 'only_me' = 'shared') =>
    act(() => result.current.notes.setComposed({ body, visibility }));
  // Starts posting and returns the open answer, so the test decides when and how the request ends.
  const post = () => {
    const answer = deferred<object>();
    bridge.answer('contacts:addNote', () => answer.promise);
    act(() => void result.current.notes.addNote());
    return answer;
  };
  type('Has her own lights.', 'only_me');
  const refused = post();
  expect(result.current.notes.composed).toEqual({ body: '', visibility: 'shared' });
  type('Wants 200 a day.');
  // A second note cannot be sent while the first is still on its way, so the number of calls stays
  // at one.
  await act(() => result.current.notes.addNote());
  expect(bridge.calls('contacts:addNote')).toHaveLength(1);
  await act(async () => refused.reject(new Error('Refused')));
  // The refused note goes before what was typed since, joined by a line break. The result is
  // private because one of the two parts was, so private words do not become shared by the merge.
  const both = { body: 'Has her own lights.\nWants 200 a day.', visibility: 'only_me' };
  expect([result.current.notes.composed, result.current.operations.message]).toEqual([both, 'Refused']);

  const posted = post();
  type('Call in May');
  // The drawer is gone before the answer arrives. The drafts must still be settled, but the
  // callback of a closed drawer must not be called.
  unmount();
  await act(async () => posted.resolve({ events: [], notes: { items: [] }, contact: sampleContact() }));
  expect(props.onChanged).not.toHaveBeenCalled();
  const reopened = await open();
  // Only the text typed after posting is left; the posted note did not come back.
  expect(reopened.result.current.notes.composed.body).toBe('Call in May');
  expect(reopened.result.current.notes.isPosting).toBe(false);
});

it.each([
  { wasPosted: true, composed: 'Next' },
  { wasPosted: false, composed: 'Cut off\nNext' },
])('finds out after a restart whether a note was posted ($wasPosted)', async ({ wasPosted, composed }) => {
  // Put into the store directly and not through `changeNoteDrafts`, so it is not known as a note
  // of this run and counts as cut off.
  const note = { body: 'Cut off', visibility: 'shared' } as const;
  const stored = { composed: { body: 'Next', visibility: 'shared' }, edited: null, posting: note } as const;
  // The key is the organization id and the contact id, as `draftsKeyOf` builds it.
  useNoteDraftsStore.setState({ drafts: { 'w/c1': stored } });
  // As long as the notes cannot be read, nobody knows whether the note was posted. It therefore
  // stays in `posting`, and the attempt to add another one sends nothing.
  bridge.fail('contacts:refreshNotes', 'Offline');
  const { result } = await open();
  await waitFor(() => expect(bridge.calls('contacts:refreshNotes')).toHaveLength(1));
  await act(() => result.current.notes.addNote());
  expect([result.current.notes.hasUnsent, result.current.notes.isPosting]).toEqual([true, true]);

  // Same text but another author, so it must not be taken for the viewer's own note. In the case
  // that was not posted it is the only one in the list.
  const others = { ...note, id: 'a', authorTelegramUserId: '2' };
  const own = { ...note, id: 'b', authorTelegramUserId: '1' };
  bridge.answer('contacts:refreshNotes', { payload: { items: wasPosted ? [others, own] : [others] } });
  const { subscriptionId } = bridge.calls('contacts:watchDetail').at(-1)!;
  // A newer snapshot prompts another look at the notes, which now succeeds and settles the
  // question.
  act(() =>
    bridge.emit('contacts:detailChanged', { subscriptionId, snapshot: { ...SNAPSHOT, revision: 6 } }),
  );
  await waitFor(() => expect(result.current.notes.isPosting).toBe(false));
  expect(result.current.notes.composed.body).toBe(composed);
  // Even a note that turns out not to have been posted is not sent again by itself; it returns to
  // the composer for the user to decide.
  expect(bridge.calls('contacts:addNote')).toEqual([]);
});

it('drops a note that was posted right before a power cut, and keeps one that was not', async () => {
  // Here the note is still in the composer and nothing is marked as posting, so only a comparison
  // with the stored notes can tell that it went out.
  const unsent = { composed: { body: 'Call in May', visibility: 'shared' }, edited: null } as const;
  const items = [{ ...unsent.composed, id: 'a', authorTelegramUserId: '1' }];
  bridge.answer('contacts:refreshNotes', { payload: { items } });
  const restart = (body: string) => {
    const composed = { ...unsent.composed, body };
    // Replacing the store's content directly makes the note look like one left by an earlier run.
    useNoteDraftsStore.setState({ drafts: { 'w/c1': { ...unsent, composed } } });
    return open();
  };
  const posted = await restart('Call in May');
  await waitFor(() => expect(posted.result.current.notes.composed.body).toBe(''));
  posted.unmount();
  const written = await restart('Call in June');
  // One reading for each opening. The test waits for the second, because before it the text would
  // still be there in any case and prove nothing.
  await waitFor(() => expect(bridge.calls('contacts:refreshNotes')).toHaveLength(2));
  expect(written.result.current.notes.composed.body).toBe('Call in June');
});

it('saves a note over that of a colleague only once it was shown', async () => {
  const { result } = await open();
  const { subscriptionId } = bridge.calls('contacts:watchDetail').at(-1)!;
  const notesOf = (body: string) => ({ payload: { items: [{ id: 'a', body }] } });
  const snapshot = { ...SNAPSHOT, revision: 6, notes: notesOf('In May') };
  act(() => bridge.emit('contacts:detailChanged', { subscriptionId, snapshot }));
  // `seen` is the text the user started from; it is what the save compares with the note as it is
  // now.
  act(() =>
    result.current.notes.setEdited({
      noteId: 'a',
      body: 'In May (until Friday)',
      seen: 'In May',
      visibility: 'shared',
    }),
  );
  // The colleague's rewrite is found only by the reading that the save makes, not through a
  // snapshot.
  bridge.answer('contacts:refreshNotes', notesOf('In June'));
  bridge.answer('contacts:updateNote', { events: [], notes: { items: [] } });
  await act(() => result.current.notes.saveEditedNote());
  // 'In June' differs from the seen 'In May', so the first save writes nothing and shows the other
  // text instead.
  expect(bridge.calls('contacts:updateNote')).toEqual([]);
  expect(result.current.notes.rewrittenText).toBe('In June');
  // The rewrite has now been shown, so saving again is a deliberate overwrite and goes through.
  await act(() => result.current.notes.saveEditedNote());
  expect(bridge.calls('contacts:updateNote')).toHaveLength(1);
});

it('searches again for what is typed when a label changes, so that it is not made twice', async () => {
  const { result } = await open();
  act(() => void result.current.labels.loadAttributeOptions('company', 'Zeta'));
  bridge.emit('db:changed', { orgId: 'w', tables: ['contact_attribute_options'] });
  // The fifth call completes the repeated pair. The three before it include the search for 'Zeta'.
  await waitFor(() => expect(bridge.calls('contacts:attributeOptions')).toHaveLength(5));
  const searches = bridge.calls('contacts:attributeOptions').map(({ type, search }) => [type, search]);
  // The company search keeps the typed text, while the position list, in which nothing was typed,
  // is read without one.
  expect(searches.slice(-2)).toEqual([
    ['company', 'Zeta'],
    ['position', null],
  ]);
});

it('deletes a label in use only once that is confirmed', async () => {
  const { result, props } = await open({
    contact: sampleContact({ companies: [ACME], companyOptionIds: ['o1'] }),
  });
  // The unconfirmed request deletes nothing and reports a newer revision, '2' instead of the '1'
  // in `ACME`.
  bridge.answer('contacts:deleteAttributeOption', ({ confirmInUse }) =>
    confirmInUse
      ? { ...ACME, deleted: true }
      : { ...ACME, rev: '2', mutationStatus: 'confirmation_required' },
  );
  await act(() => result.current.labels.changeOption('company', 'o1'));
  expect(props.onChanged).not.toHaveBeenCalled();

  act(() => void result.current.labels.confirmOptionAction());
  await waitFor(() => expect(result.current.labels.optionAction).toBeNull());
  // The confirmed request has to carry the revision from the first answer, not the one the label
  // was loaded with.
  expect(bridge.calls('contacts:deleteAttributeOption')[1]).toMatchObject({
    expectedRev: '2',
    confirmInUse: true,
  });
  // The deleted label is taken off the open contact as well, from both the labels and their ids.
  expect(props.onChanged).toHaveBeenCalledWith(
    expect.objectContaining({ companies: [], companyOptionIds: [] }),
  );
});

it('counts a deletion as made when its answer was discarded', async () => {
  const { result, props } = await open();
  // A discarded answer carries no contact, yet the hook treats the deletion as done: it shows no
  // message and reports null, as for a contact that is gone.
  bridge.answer('contacts:delete', { discarded: true });
  await act(() => result.current.giveUp(contactsClient.delete));
  expect(result.current.operations.message).toBeNull();
  expect(props.onChanged).toHaveBeenCalledWith(null);
});
