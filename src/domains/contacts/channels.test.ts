/*
 * Drives the contact domain through its channels, as a page would, against a sandbox backend that
 * answers its GraphQL operations. Before each test a new core and backend are created, the
 * channels registered, labels and contacts synced into the local database, and one contact chosen
 * to work on. A test then prepares faults or changes behind the copy's back, asks over a channel,
 * and looks at the answer, the requests that arrived and the events pushed to the page. The
 * supervisor's reconcile and repair are mocks that do nothing by themselves, so a test runs the
 * sync itself where the copy has to catch up.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type Backend, createBackend } from '../../../sandbox/backend';
import { ask as askBackend } from '../../../sandbox/backend/client';
import { generateWorld } from '../../../sandbox/world';
import type { AnswerOf, InvokeChannel, PayloadOf } from '../../core/bridge/contract';
import { createTestCore, type TestCore } from '../../core/testing';
import type { ContactRecord } from '../../shared/contact-records';
import type { ContactDetailSnapshot } from '../../shared/contact-requests';
import type { PeopleReadiness } from '../../shared/people-directory';
import {
  type ContactPart,
  type ContactSync,
  type GraphqlClient,
  GraphqlRequestError,
  SyncCancelToken,
  SyncEventEmitter,
} from '../../sync';
import { createContactsDomain } from '.';
import { DirectoryChanges } from './people/directory';

/**
 * Generated once for the whole file, while each test gets its own backend and database on top of
 * it.
 */
const world = generateWorld({ workspaceSizes: [12] });
const organizationId = 'workspace-1';
const { userId } = world;
/**
 * Real time for `vi.waitFor`, whose default of one second is short for a chain of background
 * requests.
 */
const patiently = { timeout: 15_000 };

let core: TestCore;
let backend: Backend;
let sync: ContactSync;
let dispose: () => void;
/**
 * Read through a closure at every call, so a test can change the readiness while the channels are
 * running.
 */
let peopleReadiness: PeopleReadiness;
/** A contact that the user owns and shares with the workspace. */
let contact: ContactRecord;
let scope: { organizationId: string; contactId: string };
const supervisor = {
  getCurrentTelegramUserId: vi.fn<() => string | null>(),
  reconcileOrganizationIfActive: vi.fn(async () => {}),
  // Not a mock, unlike its neighbours: the mutations under test depend on a copy that is really
  // refreshed.
  refreshContacts: (_organizationId: string, part: ContactPart = 'contacts') =>
    sync.refresh(part, ...passOf()),
  repairOrganizationProjectionIfActive: vi.fn(async () => {}),
};

const ask = <C extends InvokeChannel>(channel: C, payload: PayloadOf<C>) =>
  core.page.invoke(channel, payload) as Promise<AnswerOf<C>>;
const status = async () => (await ask('contacts:list', { organizationId })).status;
const addNote = (body: string) => ask('contacts:addNote', { ...scope, body, visibility: 'shared' });
/**
 * Records an expired cursor, after which the next `runSync` loads the contacts from a new baseline
 * instead of catching up.
 */
const requestReload = () => sync.markContactFailure(userId, organizationId, 'CURSOR_EXPIRED');
/**
 * Prepares a refusal by the server, in contrast to `unreached`, where the request does not get
 * there, and `answer-lost`, where the change is made but the reply does not come back.
 */
const refuse = (operation: string, message: string) => backend.fail(operation, { kind: 'graphql', message });

/**
 * The arguments that each sync pass takes. The token is new on every call, so cancelling one pass
 * could not affect the next, and the last element is a condition that holds throughout.
 */
const passOf = () => [organizationId, userId, new SyncCancelToken(), () => true] as const;

/**
 * Awaiting this is how a test lets the copy catch up at a point of its choosing.
 */
async function runSync(): Promise<void> {
  await sync.runAttributes(...passOf());
  await sync.runContacts(...passOf());
}

beforeEach(async () => {
  // Also drops what a test has set with `mockImplementation` or `mockRejectedValue`, so the user's
  // id has to be set again right after it.
  vi.resetAllMocks();
  supervisor.getCurrentTelegramUserId.mockReturnValue(userId);
  peopleReadiness = 'ready';
  [core, backend] = await Promise.all([createTestCore(), createBackend({ world })]);
  core.account.taskDrain.start();
  core.activate(userId);
  const gql = {
    async request(query: string, variables: Record<string, unknown>) {
      // The `catch` hangs on the transport alone, so only a failed exchange becomes a
      // `NetworkError`. Errors inside an answer take the other path below and keep the server's
      // message, which the tests match on.
      const { data, errors } = await askBackend(backend, { telegramUserId: userId }, query, variables).catch(
        (cause) => {
          throw new GraphqlRequestError('NetworkError: fetch failed', { cause });
        },
      );
      if (errors[0]) throw new Error(errors[0].message);
      return data;
    },
  } as GraphqlClient;
  const domain = createContactsDomain({ ...core, getDb: () => core.db });
  // The sync and the channels share one client and one database, so a fault prepared in the
  // backend can strike either.
  sync = domain.createContactSync(gql, new SyncEventEmitter(core.broadcasts));
  dispose = domain.registerChannels({
    ...core,
    gql,
    supervisor,
    runtime: { ensurePeopleProjection: () => peopleReadiness },
    files: { allowEmbeddedLocalFiles: (value) => value },
  });
  // The list is answered from the local copy, so the sync has to finish before a contact can be
  // picked from it.
  await runSync();
  const { items } = await ask('contacts:list', { organizationId });
  // Ownership gives the user the rights that the mutations need, and workspace visibility leaves
  // room to narrow the access.
  contact = items.find((item) => item.recordOwnerId === userId && item.visibilityMode === 'workspace')!;
  scope = { organizationId, contactId: contact.id };
});

// The channels go first, so that nothing they still run reaches for the backend or the database
// after these are closed.
afterEach(async () => {
  dispose();
  await backend.close();
  core.dispose();
});

describe('queries', () => {
  it('page by tokens, read the first page for a damaged one, and need a viewer', async () => {
    // A token that cannot be read counts as none, so this brings the first two contacts. The
    // second request starts behind them, which leaves `total - 2` and no further token.
    const first = await ask('contacts:list', { organizationId, limit: 2, nextToken: 'damaged' });
    const rest = await ask('contacts:list', { organizationId, limit: 200, nextToken: first.nextToken });
    expect([first.items.length, rest.items.length, rest.nextToken]).toEqual([2, first.total - 2, null]);
    expect(await ask('contacts:transferCandidates', scope)).not.toContain(userId);
    supervisor.getCurrentTelegramUserId.mockReturnValue(null);
    await expect(ask('contacts:get', scope)).rejects.toThrow('NO_AUTH_TOKEN');
  });

  it('answer a first timeline page that fails from what was seen before', async () => {
    await addNote('One');
    const seen = await ask('contacts:timeline', scope);
    // Newest first: the note stands before the import.
    expect(seen?.items.map(({ payload }) => payload.eventType)).toEqual(['add_note', 'contact_imported']);
    // Two failures for two requests. The first is covered by what the timeline stored, which also
    // serves the activity; the second asks for a later page, for which there is no stored answer,
    // and has to fail.
    backend.fail('*', { kind: 'unreached' }, 2);
    expect(await ask('contacts:activity', scope)).toEqual(seen);
    await expect(ask('contacts:timeline', { ...scope, nextToken: '1' })).rejects.toThrow();
  });
});

describe('mutations', () => {
  it('are applied at once, unless a baseline has begun meanwhile', async () => {
    const rename = (firstName: string) => ask('contacts:update', { ...scope, firstName, lastName: '' });
    expect((await rename('Ada')).contacts).toMatchObject([{ name: 'Ada' }]);
    // Runs a whole baseline before the server makes the change, so the request is older than the
    // baseline that its answer meets. The answer is not applied, and the copy still says Ada,
    // since the baseline was read before the rename.
    backend.answer('UpdateContact', async ({ proceed }) => {
      requestReload();
      await runSync();
      return proceed();
    });
    expect(await rename('Grace')).toMatchObject({ discarded: true });
    expect(await ask('contacts:get', scope)).toMatchObject({ name: 'Ada' });
  });

  it('are reported as made when only the answer is lost', async () => {
    // Each of these is carried out by the backend while its reply is lost, so success can be
    // learnt only by looking at the state afterwards.
    for (const operation of [
      'AddContactNote',
      'UpdateContactNote',
      'DeleteContactNote',
      'CreateContactAttributeOption',
      'DeleteContact',
    ]) {
      backend.fail(operation, { kind: 'answer-lost' });
    }
    const label = { type: 'company', name: 'Inkworks' } as const;
    expect(await ask('contacts:createAttributeOption', { organizationId, ...label })).toMatchObject(label);
    await ask('contacts:refreshNotes', scope);
    const { notes } = await addNote('Sings alto');
    expect(notes.items).toMatchObject([{ body: 'Sings alto' }]);
    const { id: noteId } = notes.items[0]!;
    const rewritten = { noteId, body: 'Sings tenor', visibility: 'shared' as const };
    expect(await ask('contacts:updateNote', { ...scope, ...rewritten })).toMatchObject({
      notes: { items: [{ body: 'Sings tenor' }] },
    });
    expect(await ask('contacts:deleteNote', { ...scope, noteId })).toMatchObject({
      notes: { items: [] },
    });
    await ask('contacts:delete', scope);
    expect(await ask('contacts:get', scope)).toBeNull();
  });

  // After the transfer the user is no longer the owner, and after removing their own access they
  // no longer see the contact. Simply sending such a request again could not show whether the
  // first one had worked.
  it('are reported as made also where the user could not make them again', async () => {
    const [ann, bob] = (await ask('contacts:transferCandidates', scope))!;
    for (const operation of [
      'UpdateContactAccess',
      'SetContactSubgroup',
      'TransferContactOwnership',
      'RemoveMyContactAccess',
    ]) {
      backend.fail(operation, { kind: 'answer-lost' });
    }
    const access = { ...scope, mode: 'limited' as const, grantedUserIds: [ann!] };
    // `discarded` is set because there was no answer to apply, yet the change counts as made and
    // the viewer keeps their access.
    expect(await ask('contacts:updateAccess', access)).toMatchObject({ discarded: true, accessLost: false });
    // Here the request itself does not arrive, so nothing was changed and the caller has to see an
    // error. This is the counterpart to the lost answers above.
    backend.fail('UpdateContactAccess', { kind: 'unreached' });
    await expect(ask('contacts:updateAccess', { ...access, grantedUserIds: [ann!, bob!] })).rejects.toThrow();
    await ask('contacts:setSubgroup', { ...scope, subgroupId: 'subgroup-1' });
    await ask('contacts:transferOwnership', { ...scope, targetUserId: ann! });
    expect(await ask('contacts:get', scope)).toMatchObject({ recordOwnerId: ann, subgroupId: 'subgroup-1' });
    await ask('contacts:removeMyAccess', scope);
    expect(await ask('contacts:get', scope)).toBeNull();
  });

  it('are judged only by a copy that was refreshed since, however long the line is down', async () => {
    const [ann] = (await ask('contacts:transferCandidates', scope))!;
    const label = { type: 'company', name: 'Inkworks' } as const;
    backend.fail('TransferContactOwnership', { kind: 'answer-lost' });
    // The first refresh after the lost answer fails too. The copy still shows the old owner at
    // that moment, and judging by it would report a failure for a transfer that was made.
    backend.fail('SyncContacts', { kind: 'unreached' });
    backend.fail('CreateContactAttributeOption', { kind: 'answer-lost' });
    backend.fail('SyncContactAttributes', { kind: 'unreached' }, 2);
    // Left pending on purpose, so that the label waits out its own two failed refreshes while the
    // transfer is running.
    const made = ask('contacts:createAttributeOption', { organizationId, ...label });
    await ask('contacts:transferOwnership', { ...scope, targetUserId: ann! });
    expect(await ask('contacts:get', scope)).toMatchObject({ recordOwnerId: ann });
    expect(await made).toMatchObject(label);
  });

  it('are not laid over an old copy, which would undo what a colleague has changed', async () => {
    // The names as the form showed them, sent along as `seen` so that the user's own edits can be
    // told from untouched fields.
    const seen = { firstName: contact.firstName ?? '', lastName: contact.lastName ?? '' };
    // Changes the contact on the server without a sync, so the local copy is now out of date.
    await backend.act(userId, 'updateContact', { input: { ...scope, firstName: 'Theirs', lastName: 'New' } });
    const rename = () => ask('contacts:update', { ...scope, ...seen, lastName: 'Mine', seen });
    // The contact is refreshed before the change is sent. When that fails, by the line or by a
    // refusal, the update is rejected rather than worked out against the old copy.
    backend.fail('SyncContacts', { kind: 'unreached' });
    await expect(rename()).rejects.toThrow('NetworkError');
    refuse('SyncContacts', 'Internal failure');
    await expect(rename()).rejects.toThrow('Internal failure');
    refuse('SyncContactAttributes', 'Internal failure'); // the contacts do not depend on their labels
    // The last name differs from `seen` and is the user's edit; the first name equals it and so
    // keeps the colleague's value.
    expect((await rename()).contacts).toMatchObject([{ name: 'Theirs Mine' }]);
  });

  it('are not sent for a contact that the copy lacks, since they might undo what a colleague has changed', async () => {
    requestReload();
    // Replaces the contact by null in one page of the new baseline, which leaves the copy without
    // it while the server still has it.
    backend.answer(
      'SnapshotContacts',
      async ({ proceed }) => {
        const { snapshotContacts } = (await proceed()) as {
          snapshotContacts: { items: { sharedCore: { id: string } }[] };
        };
        const items = snapshotContacts.items.map((item) => (item.sharedCore.id === contact.id ? null : item));
        return { snapshotContacts: { ...snapshotContacts, items } };
      },
      1,
    );
    const seen = { firstName: 'Old', lastName: 'Old' };
    await expect(ask('contacts:update', { ...scope, ...seen, lastName: 'Mine', seen })).rejects.toThrow(
      'CONTACT_NOT_FOUND',
    );
    // The error alone would not show this: the request must not have been sent at all.
    expect(backend.requests('UpdateContact')).toEqual([]);
  });

  it('are discarded, and the copy brought up to date, when answered under newer rights', async () => {
    // A new subgroup changes the policy revision on the server, so the next answer is given under
    // rights that the copy does not know yet.
    await backend.act(userId, 'createSubgroup', { input: { organizationId, name: 'New' } });
    const answer = await ask('contacts:update', { ...scope, firstName: 'Ada', lastName: '' });
    expect(answer).toMatchObject({ discarded: true });
    expect(supervisor.reconcileOrganizationIfActive).toHaveBeenCalledOnce();
    // The reconcile asked for above is a mock, so the sync has to be run by hand before the new
    // name can appear.
    await runSync();
    expect(await ask('contacts:get', scope)).toMatchObject({ name: 'Ada', capabilityFreshness: 'fresh' });
  });

  it('tell when the viewer has given their own access away', async () => {
    const [targetUserId] = (await ask('contacts:transferCandidates', scope))!;
    const mode = 'limited';
    // Limiting a contact to nobody does not shut out its owner, so the access is kept and the
    // contact comes back.
    expect(await ask('contacts:updateAccess', { ...scope, mode, grantedUserIds: [] })).toMatchObject({
      accessLost: false,
      contact: { visibilityMode: mode },
    });
    // A contact on which the viewer has no access entry of their own. Once it is limited to
    // somebody else, nothing lets the viewer see it any longer.
    const foreign = (await ask('contacts:list', { organizationId })).items.find(
      (item) => !item.viewerAccess,
    )!;
    const input = { organizationId, contactId: foreign.id };
    const answer = await ask('contacts:updateAccess', { ...input, mode, grantedUserIds: [targetUserId!] });
    expect(answer).toMatchObject({ accessLost: true, contact: null });
    expect(await ask('contacts:get', input)).toBeNull();
  });

  it('leave what a colleague has changed in the same lists since the user saw them', async () => {
    const [ann, bob, cem] = (await ask('contacts:transferCandidates', scope))!;
    const act = (operation: string, input: object) =>
      backend.act(userId, operation, { input: { ...scope, ...input } });
    const limited = (...grantedUserIds: string[]) => ({ mode: 'limited' as const, grantedUserIds });
    // Included people belong to one access revision, so the current one is read from the contact
    // just before asking.
    const granted = async () => {
      const { accessRev } = (await ask('contacts:get', scope))!;
      const people = await ask('contacts:includedPeople', { ...scope, accessRevision: accessRev });
      return people.filter((person) => person.hasGrantedAccess).map((person) => person.telegramUserId);
    };
    await ask('contacts:updateAccess', { ...scope, ...limited(ann!) });
    await act('updateContactAccess', limited(bob!));
    // The user saw Ann and saves Ann and Cem, which makes Cem the only change. Meanwhile Bob has
    // replaced Ann on the server, so applying that difference gives Bob and Cem.
    await ask('contacts:updateAccess', { ...scope, ...limited(ann!, cem!), seen: limited(ann!) });
    expect((await granted()).sort()).toEqual([bob, cem].sort());

    const { items } = await ask('contacts:attributeOptions', { organizationId, type: 'company' });
    const [mine, theirs, old] = items.map(({ id }) => id);
    await ask('contacts:setAttributeOptions', { ...scope, type: 'company', optionIds: [old!] });
    // The same for labels: seen was `old`, the colleague sets `theirs`, and the form sends `old`
    // and `mine`. Only `mine` is new, so `theirs` and `mine` should remain.
    await act('setContactAttributeOptions', { type: 'company', optionIds: [theirs] });
    await act('updateContact', { firstName: 'Theirs', lastName: 'Old' });
    refuse('SyncContacts', 'Internal failure'); // once is no reason to refuse the form
    const saving = ask('contacts:runWorkflow', {
      requestId: 'r',
      kind: 'save',
      ...scope,
      changes: {
        name: { firstName: 'Old', lastName: 'Mine' },
        company: [old!, mine!],
        seen: { name: { firstName: 'Old', lastName: 'Old' }, company: [old!] },
      },
    });
    // The workflow waits on the core's clock, so time is moved in steps of 500 until its update
    // has reached the backend.
    await vi.waitFor(async () => {
      await core.clock.advance(500);
      expect(backend.requests('UpdateContact')).toHaveLength(1);
    }, patiently);
    const [saved] = (await saving).contacts;
    // Both sides are sorted, because the order of the labels is not what is being checked.
    expect([saved?.name, saved?.companyOptionIds.toSorted()]).toEqual(['Theirs Mine', [mine, theirs].sort()]);
  });

  it('have the copy repaired when a refusal shows it to be out of date', async () => {
    // The id belongs to no member of the workspace, so the refusal suggests that the copy's list
    // of people is out of date.
    await expect(
      ask('contacts:updateAccess', { ...scope, mode: 'limited', grantedUserIds: ['1'] }),
    ).rejects.toThrow('CONTACT_INCLUDED_PEOPLE_MEMBERSHIP_STALE');
    expect(supervisor.repairOrganizationProjectionIfActive).toHaveBeenCalledOnce();

    // The reconcile runs in the background: its rejection after a sign-out must still be handled.
    supervisor.reconcileOrganizationIfActive.mockRejectedValue(new Error('ACCOUNT_IDENTITY_PENDING'));
    await expect(
      ask('contacts:setAttributeOptions', { ...scope, type: 'company', optionIds: ['x'] }),
    ).rejects.toThrow('INVALID_CONTACT_ATTRIBUTE_ASSIGNMENT');
    // The refusal is also kept with the labels, where the page finds it as an error code the next
    // time it reads them.
    expect(await ask('contacts:attributeOptions', { organizationId, type: 'company' })).toMatchObject({
      errorCode: 'CONTACT_ATTRIBUTE_ASSIGNMENT_STALE',
    });
  });

  it('drop a contact that is gone by a catch-up, and load all anew only if the copy keeps it', async () => {
    // From here on a reconcile really catches up, which the two halves of this test depend on.
    supervisor.reconcileOrganizationIfActive.mockImplementation(runSync);
    const loads = () => backend.requests('ContactSnapshotStart').length;
    const before = loads();
    await backend.act(userId, 'deleteContact', { input: scope });
    await expect(ask('contacts:delete', scope)).rejects.toThrow('CONTACT_NOT_FOUND');
    await vi.waitFor(async () => expect(await ask('contacts:get', scope)).toBeNull(), patiently);
    // The contact has gone without another snapshot start, so a catch-up was enough to drop it.
    expect([loads(), await status()]).toEqual([before, 'SYNCED']);

    const [kept] = (await ask('contacts:list', { organizationId })).items;
    // The server refuses the deletion although it still has the contact. A catch-up brings nothing
    // that would remove it from the copy, so exactly one new load is expected.
    refuse('DeleteContact', 'contact_not_found');
    const other = { organizationId, contactId: kept!.id };
    await expect(ask('contacts:delete', other)).rejects.toThrow('contact_not_found');
    await vi.waitFor(() => expect(loads()).toBe(before + 1), patiently);
  });

  it('restore an archived label in place of creating it, and delete one only when confirmed', async () => {
    const type = 'position';
    // Spaces and case are ignored when looking for an archived label of the same name, so " INTERN
    // " brings back "Intern" with its original spelling.
    const restored = await ask('contacts:createAttributeOption', { organizationId, type, name: ' INTERN ' });
    expect(restored).toMatchObject({ name: 'Intern', status: 'active' });
    // Puts the label to use, which is what makes the deletion below ask for a confirmation.
    await ask('contacts:setAttributeOptions', { ...scope, type, optionIds: [restored.id] });
    const input = {
      organizationId,
      type,
      optionId: restored.id,
      expectedRev: restored.rev,
      requestId: 'r',
    } as const;
    const remove = (confirmInUse: boolean) =>
      ask('contacts:deleteAttributeOption', { ...input, confirmInUse });
    expect(await remove(false)).toMatchObject({ mutationStatus: 'confirmation_required', deleted: false });
    expect(await remove(true)).toMatchObject({ deleted: true });
    // Deleting the label has also taken it off the contact that carried it.
    expect(await ask('contacts:get', scope)).toMatchObject({ positions: [] });
  });

  it('report what was imported while the contacts were loaded anew as imported', async () => {
    const contacts = ['70001', '70002'].map((telegramUserId) => ({ telegramUserId, name: 'New' }));
    // Lets a complete load pass before the import is made, so its answer meets a newer baseline.
    // The contacts exist on the server all the same and must be reported as succeeded; the
    // reconcile is what brings them into the copy.
    backend.answer('ImportContacts', async ({ proceed }) => {
      requestReload();
      await runSync();
      return proceed();
    });
    const request = { requestId: 'r', kind: 'import', organizationId, contacts } as const;
    expect(await ask('contacts:runWorkflow', request)).toMatchObject({
      succeeded: ['70001', '70002'],
      failures: [],
    });
    expect(supervisor.reconcileOrganizationIfActive).toHaveBeenCalled();
  });

  it('assign contacts once their rights are known again, and keep the last known ones until then', async () => {
    // A passing server error leaves the rights in doubt. They are marked as refreshing, but the
    // last known ones stay visible, so the page does not lose its buttons for a moment.
    sync.markContactFailure(userId, organizationId, 'Invalid JSON response (status 503)');
    expect(await ask('contacts:get', scope)).toMatchObject({
      capabilityFreshness: 'refreshing',
      viewerCapabilities: contact.viewerCapabilities,
    });
    const subgroupId = contact.viewerCapabilities.assignableSubgroupIds[0]!;
    // Not awaited: the workflow has to hold back until the rights are fresh, and the test steps
    // the clock to see that it does.
    const assigned = ask('contacts:runWorkflow', {
      requestId: 'r',
      kind: 'assign',
      organizationId,
      contactIds: [contact.id],
      subgroupId,
    });
    await core.clock.advance(500);
    expect(backend.requests('SetContactSubgroup')).toEqual([]);
    await runSync();
    // Gives the waiting workflow time to notice that the sync has renewed the rights.
    await core.clock.advance(2_000);
    expect(await assigned).toMatchObject({ succeeded: [contact.id], failures: [] });
  });

  it('make a label whose name the copy still gives to one that a colleague has deleted', async () => {
    const type = 'company';
    const label = await ask('contacts:createAttributeOption', { organizationId, type, name: 'Alpha' });
    const { id: optionId, rev: expectedRev } = label;
    const input = { organizationId, type, optionId, expectedRev, requestId: 'r', confirmInUse: true };
    // Deleted behind the copy's back, so the name still leads to a label there. Returning that one
    // would hand out an id that no longer exists.
    await backend.act(userId, 'deleteContactAttributeOption', { input });
    const again = await ask('contacts:createAttributeOption', { organizationId, type, name: 'Alpha' });
    expect([again.name, again.id === optionId]).toEqual(['Alpha', false]);
    await runSync();
    const { items } = await ask('contacts:attributeOptions', { organizationId, type, search: 'Alpha' });
    // After the sync only the new label is left, so the stale one has not survived beside it.
    expect(items.map(({ id }) => id)).toEqual([again.id]);
  });

  it('assign many contacts one by one, past those whose rights do not allow it', async () => {
    const subgroupId = contact.viewerCapabilities.assignableSubgroupIds[0]!;
    // One id that the copy does not know and one given twice. The repeated one is to be assigned a
    // single time.
    const contactIds = ['unknown', contact.id, contact.id];
    const elsewhere = contact.viewerCapabilities.assignableSubgroupIds[1]!;
    await ask('contacts:setSubgroup', { ...scope, subgroupId: elsewhere });
    // `seenIn` says that the user saw the contact in no subgroup, while it now is in `elsewhere`.
    // The move is refused, so that it does not undo what happened in between.
    expect(
      await ask('contacts:runWorkflow', {
        requestId: 'seen elsewhere',
        kind: 'assign',
        organizationId,
        contactIds: [contact.id],
        subgroupId,
        seenIn: { [contact.id]: null },
      }),
    ).toMatchObject({ failures: [{ key: contact.id, error: 'CONTACT_MOVED_MEANWHILE' }] });
    // Without `seenIn` there is nothing to compare, so the contact is moved from wherever it is.
    expect(
      await ask('contacts:runWorkflow', {
        requestId: 'r',
        kind: 'assign',
        organizationId,
        contactIds,
        subgroupId,
      }),
    ).toMatchObject({
      contacts: [{ subgroupId }],
      succeeded: [contact.id],
      failures: [{ key: 'unknown', error: 'Contact assignment permissions changed' }],
    });
    // Two are completed out of three ids given, because the duplicate is not counted. A single
    // failure is enough for the final status to ask for attention.
    expect(core.page.received('contacts:workflowProgress').at(-1)).toMatchObject({
      completed: 2,
      status: 'needs_attention',
    });
  });
});

describe('notes', () => {
  const watch = () => ask('contacts:watchDetail', { ...scope, subscriptionId: 's', notesVisible: true });
  const pushed = () => core.page.received('contacts:detailChanged') as { snapshot: ContactDetailSnapshot }[];
  // Looks at the newest push only, and at its first note.
  const shownNote = () => pushed().at(-1)?.snapshot.notes.payload?.items[0]?.body;

  it('that were saved during a baseline are no failure, and the watch fetches them afterwards', async () => {
    await watch();
    requestReload();
    const release = backend.hold('SnapshotContacts');
    const running = runSync();
    // Waits for the held page request, so the note is certain to be saved while the baseline is
    // under way.
    await backend.arrived('SnapshotContacts', 2);
    expect(await addNote('Saved meanwhile')).toMatchObject({ discarded: true });
    release();
    await running;
    // The discarded answer was not shown, so the text can come only from a fetch that the watch
    // makes once the baseline is done.
    await vi.waitFor(() => expect(shownNote()).toBe('Saved meanwhile'), patiently);
  });

  it('stay on show while the rights to them are refreshed', async () => {
    await watch();
    await addNote('Kept');
    // The status drops to degraded, but the notes last pushed must not be blanked for it.
    sync.markContactFailure(userId, organizationId, 'Invalid JSON response (status 503)');
    expect(await status()).toBe('DEGRADED');
    expect(shownNote()).toBe('Kept');
  });

  it('that a newer one has overtaken are no failure either', async () => {
    await watch();
    // The first note is made on the server, then a second one runs from start to end before the
    // first answer is handed back. The limit of one use keeps the inner `addNote` from entering
    // this hook again.
    backend.answer(
      'AddContactNote',
      async ({ proceed }) => {
        const answer = await proceed();
        await addNote('Newer');
        return answer;
      },
      1,
    );
    expect(await addNote('Overtaken')).toMatchObject({ discarded: true });
    const bodies = pushed()
      .at(-1)
      ?.snapshot.notes.payload?.items.map(({ body }) => body);
    // Both notes have to be shown although one answer was discarded; their order is left open.
    expect(bodies).toEqual(expect.arrayContaining(['Newer', 'Overtaken']));
  });

  it('are watched until the page is loaded anew', async () => {
    await watch();
    await addNote('First');
    expect(shownNote()).toBe('First');
    // A reload ends the watch without an unsubscribe from the page, so the second note causes no
    // further push and the last one still shows the first.
    core.page.reload();
    await addNote('Second');
    expect(shownNote()).toBe('First');
    await expect(
      ask('contacts:watchDetail', { ...scope, subscriptionId: '', notesVisible: true }),
    ).rejects.toThrow('Invalid contact subscription');
  });

  it('are fetched once for all who ask, and not stored after a sign-out', async () => {
    // Holding the answer keeps the first fetch open while the second request arrives, which is
    // when the two can share it.
    const release = backend.hold('ContactNotes');
    const outcomes = Promise.allSettled([1, 2].map(() => ask('contacts:refreshNotes', scope)));
    await backend.arrived('ContactNotes');
    // The sign-out comes before the release, so the answer arrives for an account that is gone.
    // Both callers are rejected and the table has to stay empty.
    core.account.accountLifecycle.markIdentityPending();
    release();
    expect(await outcomes).toMatchObject(Array(2).fill({ reason: { message: 'CONTACT_NOTES_CANCELLED' } }));
    expect(backend.requests('ContactNotes')).toHaveLength(1);
    expect(core.db.prepare('SELECT * FROM workspace_contact_note_state').all()).toEqual([]);
  });

  it('are never replaced by older ones, and start a reconcile when the contact lags or is gone', async () => {
    const refresh = () => ask('contacts:refreshNotes', scope);
    await refresh();
    await addNote('Newer');
    // Gives the previous answer once more, from before the note "Newer". Its older revision must
    // not overwrite what the copy has stored since.
    backend.repeat('ContactNotes');
    await expect(refresh()).rejects.toThrow('CONTACT_NOTES_STALE_RESPONSE');
    // Made on the server directly, so the fetched notes are newer than the contact in the copy;
    // hence the status `ahead`.
    await backend.act(userId, 'addContactNote', {
      input: { ...scope, body: 'Elsewhere', visibility: 'only_me' },
    });
    expect((await refresh()).status).toBe('ahead');
    await backend.act(userId, 'deleteContact', { input: scope });
    expect(await refresh()).toEqual({ payload: null, status: 'missing' });
    // One reconcile for the contact that lagged and one for the contact that was gone; the stale
    // answer started none.
    expect(supervisor.reconcileOrganizationIfActive).toHaveBeenCalledTimes(2);
  });
});

describe('included people', () => {
  const people = () => ask('contacts:includedPeople', { ...scope, accessRevision: contact.accessRev });

  it('are fetched once for an access revision', async () => {
    // Two requests at the same time share one fetch, and the third below is answered from what was
    // stored.
    const [first, second] = await Promise.all([people(), people()]);
    expect(first).toHaveLength(contact.accessCount);
    expect([second, await people()]).toEqual([first, first]);
    expect(backend.requests('ContactAccessSnapshotStart')).toHaveLength(1);
  });

  // In the first case every page repeats the full list under a new token, so the second page
  // exceeds the announced count. In the second the tokens run 1, 0, 1, and the third page repeats
  // the first one's. In the last the list ends with nobody although people were announced. Without
  // these checks the first two would never end.
  it.each([
    [
      'more arrive than were announced',
      (items: unknown[], page: number) => ({ items, nextToken: `${page}` }),
    ],
    ['a token repeats', (_: unknown[], page: number) => ({ items: [], nextToken: `${page % 2}` })],
    ['none arrives', () => ({ items: [], nextToken: null })],
  ])('fail when %s', async (_case, pageOf) => {
    let items: unknown[] | undefined;
    let pages = 0;
    backend.answer('SnapshotContactAccess', async ({ proceed }) => {
      // The real entries are fetched a single time and reused, so every scripted page is made from
      // the same valid data.
      items ??= ((await proceed()).snapshotContactAccess as { items: unknown[] }).items;
      return { snapshotContactAccess: pageOf(items, ++pages) };
    });
    await expect(people()).rejects.toThrow('CONTACT_ACCESS_INTEGRITY_MISMATCH');
  });

  it('are not answered as nobody when what was stored does not read back', async () => {
    // Deletes the stored people as soon as the state row is written, so reading them back finds
    // nobody. The count then contradicts the state, which must be an error and not an empty list.
    core.db.exec(`CREATE TEMP TRIGGER damage AFTER INSERT ON workspace_contact_access_state
      BEGIN DELETE FROM workspace_contact_user_access; END`);
    await expect(people()).rejects.toThrow('CONTACT_ACCESS_INTEGRITY_MISMATCH');
  });

  it('are hidden, and asked for again, once the rights have changed; a failed fetch leaves nothing', async () => {
    const shown = async () => (await ask('contacts:get', scope))!.includedPeople.length;
    // Before the full list is fetched, the contact shows fewer people than its access count says.
    const own = await shown();
    expect(own).toBeLessThan(contact.accessCount);
    backend.fail('SnapshotContactAccess', { kind: 'graphql', message: 'Broken' });
    await expect(people()).rejects.toThrow('Broken');
    // The rows staged before the failure must be gone, or the next fetch would start among
    // leftovers.
    expect(core.db.prepare('SELECT * FROM workspace_contact_access_stage').all()).toEqual([]);
    await people();
    expect(await shown()).toBe(contact.accessCount);
    await backend.act(userId, 'createSubgroup', { input: { organizationId, name: 'New' } });
    await runSync();
    // The complete list belonged to the old rights, so after the policy change the contact shows
    // what it did before the fetch.
    expect(await shown()).toBe(own);
  });

  it('have the permissions checked again when the policy has changed', async () => {
    // No sync follows, so the copy keeps its old policy revision while the server announces the
    // new one.
    await backend.act(userId, 'createSubgroup', { input: { organizationId, name: 'New' } });
    await expect(people()).rejects.toThrow('CONTACT_POLICY_REVISION_CHANGED');
    expect(supervisor.reconcileOrganizationIfActive).toHaveBeenCalledOnce();
  });
});

describe('the people directory', () => {
  // Writes the user straight into the table. `INSERT OR REPLACE` lets a test call it again with
  // the same id to rename somebody.
  function meet(id: string, name: string | null, { isContact = true, type = 'userTypeRegular' } = {}): void {
    core.db
      .prepare(
        'INSERT OR REPLACE INTO td_users (user_id, first_name, is_contact, raw_json) VALUES (?, ?, ?, ?)',
      )
      .run(id, name, Number(isContact), JSON.stringify({ type: { _: type } }));
  }
  // Adds a membership under the user's own id. It is a plain insert, so a second call with the
  // same id would fail.
  function admit(id: string, status = 'active', role = 'member'): void {
    core.db
      .prepare(
        `INSERT INTO memberships (id, organizationId, entityId, entityType, telegramUserId, status, role,
           invitationStatus, rev, updated_at_ms)
         VALUES (@id, @organizationId, @organizationId, 'organization', @id, @status, @role, 'accepted', '1', 0)`,
      )
      .run({ id, organizationId, status, role });
  }
  const namesOf = ({ items }: { items: { name: string }[] }) => items.map(({ name }) => name);

  it('finds people without their accents, and restarts its pages when somebody changes', async () => {
    meet(userId, 'Me');
    meet('1', 'Ольга');
    meet('2', 'Élodie');
    meet('3', null);
    meet('4', 'Stranger', { isContact: false });
    meet('5', 'anna', { isContact: false });
    // Anna is no contact, but her private chat stands in a list, which is enough to be found. The
    // stranger has neither and stays out.
    core.db.exec(`INSERT INTO td_chats (chat_id, type, title) VALUES ('5', 'chatTypePrivate', 'anna');
      INSERT INTO td_chat_positions (list_kind, chat_id) VALUES ('archive', '5')`);
    // The search ignores the leading space and the case, also in Cyrillic letters.
    expect(namesOf(await ask('td:listPeople', { search: ' оЛЬ' }))).toEqual(['Ольга']);
    expect(namesOf(await ask('td:listPeople', { search: 'elodie' }))).toEqual(['Élodie']);
    // A fractional limit is cut down, so 2.7 gives two people. Sorting ignores case and accents,
    // which puts "anna" before "Élodie".
    const first = await ask('td:listPeople', { limit: 2.7 });
    expect(first.items).toMatchObject([
      { name: 'anna', chat: { chatId: '5' } },
      { name: 'Élodie', chat: null },
    ]);
    const next = () => ask('td:listPeople', { cursor: first.nextCursor });
    // The person without a name is listed under a substitute, and the user themselves does not
    // appear.
    expect(namesOf(await next())).toEqual(['Unnamed contact', 'Ольга']);
    // The cursor was made for the directory as it was. After a rename the remaining page could
    // skip or repeat somebody, so the caller is told to start again.
    meet('2', 'Renamed');
    expect(await next()).toMatchObject({ items: [], restartRequired: true });
  });

  it('is touched by new names and private chats that enter a list, but by no message', () => {
    meet('1', 'Olga');
    const changes = new DirectoryChanges(() => core.db);
    const touches = (...ids: string[]) => changes.touches(userId, ids);
    // The calls run from left to right and each remembers what it saw. The first meets a new
    // person, the second finds the same name, and the third is given no ids.
    expect([touches('1'), touches('1', '-100'), touches()]).toEqual([true, false, false]);
    meet('1', 'Helga');
    meet('2', 'Stranger', { isContact: false });
    // The stranger alone changes nothing, as they are not in the directory. The second call
    // notices the new name Helga, and the third finds it already known.
    expect([touches('2'), touches('1', '2'), touches('1', '2')]).toEqual([false, true, false]);
    core.db.exec(`INSERT INTO td_chats (chat_id, type, title) VALUES ('2', 'chatTypePrivate', 'Stranger');
      INSERT INTO td_chat_positions (list_kind, chat_id, order_key) VALUES ('main', '2', 1)`);
    expect(touches('2')).toBe(true);
    // Only the position within the list moves, as it does with each new message, so the directory
    // must not count as changed.
    core.db.exec(`UPDATE td_chat_positions SET order_key = 2`);
    expect(touches('2')).toBe(false);
  });

  it('offers for import whoever is no active member, and says why somebody cannot be picked', async () => {
    meet(contact.telegramUserId, 'a');
    meet('1', 'b', { type: 'userTypeBot' });
    meet('2', 'c');
    admit('2', 'removed');
    // An active member is not offered at all, which is why four people lead to three reasons.
    meet('3', 'member');
    admit('3');
    const reasons = async () =>
      (await ask('contacts:importCandidates', { organizationId })).items.map((item) => item.disabledReason);
    // The order follows the names a, b and c: already a contact, a bot, and a former member, who
    // can be picked again.
    expect(await reasons()).toEqual(['Already included', "Bots can't be added as contacts", null]);
    // While the contacts are loaded anew it is not known who is already included, so nobody can be
    // picked for the time being.
    requestReload();
    expect(await reasons()).toEqual(Array(3).fill('Workspace contacts are still syncing'));
    await expect(core.page.invoke('contacts:importCandidates')).rejects.toThrow('Organization is required');
  });

  it('tells a page once when candidates that were loading are there', async () => {
    peopleReadiness = 'loading';
    await ask('contacts:importCandidates', { organizationId });
    // Time passes while the people are still loading, and no event may come of it. After the
    // change to ready, five more seconds must bring exactly one.
    await core.clock.advance(2_000);
    peopleReadiness = 'ready';
    await core.clock.advance(5_000);
    expect(core.page.received('contacts:importReadinessChanged')).toEqual([
      { viewerId: userId, organizationId, readiness: 'ready' },
    ]);
  });

  it('keeps the import dialog open through a refresh, and closes it with the right to import', async () => {
    // Moves the clock first, because the snapshots are pushed after a delay, and then takes the
    // newest one.
    const latest = async (ms: number) => {
      await core.clock.advance(ms);
      return (core.page.received('contacts:importChanged').at(-1) as { snapshot: object }).snapshot;
    };
    // There is no membership and no organization in the database yet, so the access is unresolved
    // rather than denied.
    const first = await ask('contacts:watchImport', { organizationId, subscriptionId: 's' });
    expect(first).toMatchObject({ access: 'unresolved', readiness: 'loading', canOpen: false });

    admit(userId);
    core.db.exec(`INSERT INTO organizations (id, name, status, rev, updated_at_ms) VALUES ('${organizationId}', 'Ours', 'active', '1', 0);
      INSERT INTO org_sync_state (org_id, status, cursor, updated_at_ms) VALUES ('${organizationId}', 'SYNCED', 'c', 0)`);
    expect(await latest(1_000)).toMatchObject({
      access: 'allowed',
      canOpen: true,
      canSubmit: true,
      error: null,
    });
    // Once the dialog is ready no timer is left waiting, so it is not kept up to date by polling.
    expect(core.clock.pending).toBe(0);

    await ask('contacts:delete', scope);
    // The deleted contact can be imported again, so the candidates have changed and the dialog has
    // to be given their new revision.
    const { revision } = await ask('contacts:importCandidates', { organizationId });
    expect(await latest(100)).toMatchObject({ candidateRevision: revision });

    // A reload must not close a dialog in use: it stays open, but nothing can be submitted until
    // the contacts are known again.
    requestReload();
    expect(await latest(100)).toMatchObject({
      readiness: 'partial',
      canOpen: true,
      canSubmit: false,
      error: null,
    });
    // Losing the membership is different from a refresh: it takes away the right itself, so the
    // dialog closes.
    core.db.exec("UPDATE memberships SET status = 'removed'");
    expect(await latest(1_000)).toMatchObject({ access: 'denied', canOpen: false });

    core.account.accountLifecycle.markIdentityPending();
    expect(await latest(0)).toMatchObject({
      viewerId: null,
      error: 'Workspace access is no longer available.',
    });
    // A page may still end its watch after the sign-out, and that must not become an error.
    await expect(ask('contacts:unwatchImport', 's')).resolves.toBeUndefined();
  });
});
