/*
 * Drives `ContactImport` against a scripted bridge. Before each test, 120 people in revision `a`
 * are loaded and all selected. The bridge reads `people` and `revision` at the time of each
 * request, so a test changes the backend by assigning them and then calls `follow` to let the
 * import state catch up.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { ContactImportAvailability } from '../../../shared/people-directory';
import { deferred, scriptBridge } from '../../foundation/testing';
import { ContactImport } from './contactImport';

const bridge = scriptBridge();
const ALLOWED: ContactImportAvailability = {
  organizationId: 'w',
  viewerId: '1',
  revision: 1,
  access: 'allowed',
  canImport: true,
  canOpen: true,
  canSubmit: true,
  readiness: 'ready',
  refreshing: false,
  candidateRevision: 'a',
  error: null,
};

let people: { telegramUserId: string; name: string; disabledReason: string | null }[];
/**
 * A function, so that a test can give each page read a different revision.
 */
let revision: () => string;
let flow: ContactImport;
const state = () => flow.store.getState();

beforeEach(async () => {
  people = Array.from({ length: 120 }, (_, place) => ({
    telegramUserId: String(place),
    name: `P${place}`,
    disabledReason: null,
  }));
  revision = () => 'a';
  bridge.answer('contacts:importCandidates', ({ cursor }) => {
    // The cursor holds the next start index. For 120 people the pages start at 0, 50 and 100; the
    // last would end at 150, so it has no next cursor.
    const start = Number(cursor?.userId ?? 0);
    const end = start + 50;
    return {
      items: people.slice(start, end),
      nextCursor: end < people.length ? { userId: String(end) } : null,
      revision: revision(),
      readiness: 'ready',
    };
  });
  flow = new ContactImport('w');
  // Must finish first: `addAll` does nothing until the list is settled and belongs to the current
  // search.
  await flow.follow(ALLOWED, '');
  await flow.addAll();
});

it('keeps the one who was refused selected, and the reason shown after the reload', async () => {
  const onDone = vi.fn();
  const progress: unknown[] = [];
  bridge.answer('contacts:runWorkflow', async ({ requestId }) => {
    bridge.emit('contacts:workflowProgress', { requestId, completed: 1, total: 3 });
    // Belongs to another request and must not change the progress recorded below.
    bridge.emit('contacts:workflowProgress', { requestId: 'another', completed: 2, total: 9 });
    progress.push(state().progress);
    people = people.map((person, place) =>
      place === 7 ? person : { ...person, disabledReason: 'Already included' },
    );
    revision = () => 'b';
    // Arrives while saving, so it loads nothing; the reload comes after the import has ended.
    await flow.follow({ ...ALLOWED, candidateRevision: 'b' }, '');
    const succeeded = people.filter((person) => person.disabledReason).map((person) => person.telegramUserId);
    return { contacts: [{}], succeeded, failures: [{ key: '7', error: 'Refused' }] };
  });
  await flow.submit(onDone);

  expect(progress).toEqual(['Importing 1 of 3 batches…']);
  expect([...state().selection.keys()]).toEqual(['7']);
  // The reload clears `error` but leaves `importError`, so the name of the refused person survives
  // it.
  expect(state()).toMatchObject({
    importError: 'Some contacts need attention. P7: Refused',
    notice: null,
    loaded: { revision: 'b' },
  });
  expect(onDone).not.toHaveBeenCalled();

  bridge.answer('contacts:runWorkflow', { contacts: [], succeeded: ['7'], failures: [] });
  // With an import error shown and no loading error, `retry` submits the remaining selection
  // again.
  await flow.retry(onDone);
  expect(bridge.calls('contacts:runWorkflow').at(-1)).toMatchObject({ contacts: [{ telegramUserId: '7' }] });
  expect(onDone).toHaveBeenCalled();
});

it('drops selected people who are no longer eligible, and keeps the choices for the others', async () => {
  flow.setSharing('private', '119');
  people = people.slice(1);
  // Without a new revision the list would count as unchanged, and person 0, who was just taken out
  // of `people`, would stay selected. The recheck leaves 119 of 120.
  revision = () => 'b';
  await flow.follow(ALLOWED, '');
  expect([state().selection.size, state().selection.get('119')?.sharingMode]).toEqual([119, 'private']);
  expect(state().notice).toMatch(/no longer eligible/);
});

it('never mixes pages of different revisions', async () => {
  let reads = 0;
  // Each pass sees a change on its second page: 0 then 1, 2 then 3, 4 then 5. After three passes
  // the read gives up, and the list of revision `a` stays.
  revision = () => String(reads++);
  await flow.follow(ALLOWED, 'p');
  expect(state()).toMatchObject({
    error: 'Contacts changed while refreshing. Please retry.',
    loaded: { revision: 'a' },
  });
});

it('ends an import that waits when the dialog is closed, and names who was left out', async () => {
  const reportLate = vi.fn();
  const left = new ContactImport('w', reportLate);
  await left.follow(ALLOWED, '');
  left.add(left.store.getState().candidates.slice(0, 2));
  const answer = deferred<object>();
  bridge.answer('contacts:runWorkflow', answer.promise);
  bridge.answer('contacts:abandonWorkflow', undefined);
  // Not awaited here, because the import cannot finish until `answer` is resolved below.
  const submitted = left.submit(vi.fn());
  left.stop();
  expect(bridge.calls('contacts:abandonWorkflow')).toEqual([
    bridge.calls('contacts:runWorkflow').at(-1)!.requestId,
  ]);
  answer.resolve({
    contacts: [],
    succeeded: [],
    failures: [{ key: '0', error: 'CONTACT_WORKFLOW_ABANDONED' }],
  });
  await submitted;
  // After `stop` the failures go to `reportLate` instead of the state, with key 0 translated to
  // the name taken at submission.
  expect(reportLate).toHaveBeenCalledWith(expect.stringMatching(/^P0: Not done/));
});

it('forgets everything, a running import included, when access is denied', async () => {
  const answer = deferred<{ contacts: object[]; succeeded: string[]; failures: [] }>();
  bridge.answer('contacts:runWorkflow', answer.promise);
  const onDone = vi.fn();
  const submitted = flow.submit(onDone);
  // Denial resets the state and outdates the running submission, so its late success neither
  // touches the selection nor calls `onDone`.
  await flow.follow({ ...ALLOWED, access: 'denied' }, '');
  answer.resolve({ contacts: [{}], succeeded: ['1'], failures: [] });
  await submitted;
  expect([state().selection.size, state().candidates.length]).toEqual([0, 0]);
  expect(onDone).not.toHaveBeenCalled();
});
