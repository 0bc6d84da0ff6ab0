/*
 * Runs whole workflows against a mocked `mutate` and checks both the final result and the progress
 * reported on the way. Time passes only through the manual clock, so a test starts a run, advances
 * the clock and only then awaits the result. Awaiting an interrupted run first would hang. The
 * runner is new for each test, but within one test it remembers request ids, which is why further
 * runs are given ids of their own.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { ManualClock } from '../../../shared/concurrency';
import type { ContactRecord } from '../../../shared/contact-records';
import type {
  ContactChangeResult,
  ContactWorkflowProgress,
  ContactWorkflowRequest,
} from '../../../shared/contact-requests';
import { ContactWorkflowRunner, type MutateStep, type WorkflowHost } from './workflow-runner';

/**
 * Names no contacts. That is enough for saving and assigning, but an import counts the people as
 * failed.
 */
const done: ContactChangeResult = { status: 'applied', events: [], contacts: [] };
const offline = new Error('Offline');
const mutate = vi.fn<MutateStep>();
const readAgain = vi.fn<WorkflowHost['readAgain']>();
let clock: ManualClock;
let runner: ContactWorkflowRunner;
let reports: ContactWorkflowProgress[];

beforeEach(() => {
  clock = new ManualClock();
  runner = new ContactWorkflowRunner(clock);
  reports = [];
  mutate.mockReset().mockResolvedValue(done);
});

/**
 * The request is spread last, so a test can replace the ids, and the cast admits malformed
 * requests on purpose.
 */
const run = (request: object) =>
  runner.run({ requestId: 'request', organizationId: 'workspace', ...request } as ContactWorkflowRequest, {
    mutate,
    // Only this very error object counts as an interruption; any other, such as 'Refused', is
    // final.
    isTransient: (error) => error === offline,
    readAgain,
    progress: (report) => reports.push(report),
  });
const save = (changes: unknown) => ({ kind: 'save', contactId: 'contact', changes });
const person = (telegramUserId: string, name = '') => ({ telegramUserId, name });

it.each<[string, object]>([
  ['INVALID_CONTACT_WORKFLOW', { kind: 'merge' }],
  ['INVALID_CONTACT_WORKFLOW', { ...save({}), organizationId: '' }],
  ['INVALID_CONTACT_IMPORT', { kind: 'import', contacts: Array(10_001).fill(person('1')) }],
  ['INVALID_CONTACT_IMPORT', { kind: 'import', contacts: [person('1'), null] }],
  ['INVALID_CONTACT_SAVE', save([])],
  ['INVALID_CONTACT_NAME', save({ name: { firstName: ' ', lastName: '' } })],
  ['INVALID_CONTACT_NAME', save({ name: { firstName: 'a'.repeat(40), lastName: 'b'.repeat(40) } })],
  ['INVALID_CONTACT_ATTRIBUTES', save({ position: [...'abcdefghijk'] })],
  ['INVALID_SUBGROUP', save({ subgroupId: '' })],
  ['INVALID_CONTACT_ASSIGNMENT', { kind: 'assign', contactIds: ['contact'] }],
  ['INVALID_REQUEST_ID', { ...save({}), requestId: '' }],
])('refuses with %s before anything runs (%#)', (code, request) => {
  // The refusal is thrown by the call itself, not delivered as a rejected promise.
  expect(() => run(request)).toThrow(code);
  expect(reports).toEqual([]);
});

it('saves step by step, stops at the first that fails, and does so once for a request id', async () => {
  mutate.mockResolvedValueOnce(done).mockRejectedValueOnce(new Error('Refused'));
  // The subgroup is written first but planned last, after name and company. The name has exactly
  // the 80 code points allowed.
  const request = save({ subgroupId: null, company: [], name: { firstName: '🙂'.repeat(80), lastName: '' } });
  const result = await run(request);
  expect(result).toMatchObject({ succeeded: ['name'], failures: [{ key: 'company', error: 'Refused' }] });
  // The failed step counts as completed: one saved and one failed make 2 of 3, and the subgroup is
  // never sent.
  expect(reports.at(-1)).toMatchObject({ completed: 2, total: 3, failed: 1, status: 'needs_attention' });
  // The same id yields the very same result object, and `mutate` stays at two calls.
  expect(await run(request)).toBe(result);
  expect(mutate).toHaveBeenCalledTimes(2);
});

it('counts what was saved while the contacts are loaded anew as saved, goes on, and reads the contact again', async () => {
  // Only the answer to the name is marked as discarded; the subgroup after it gets the plain
  // `done`.
  mutate.mockResolvedValueOnce({ ...done, discarded: true });
  // The contact in the result can only come from here, since neither mutation returns one.
  readAgain.mockResolvedValue({ id: 'contact' } as ContactRecord);
  const result = await run(save({ subgroupId: null, name: { firstName: 'Ada', lastName: '' } }));
  expect(result).toMatchObject({
    contacts: [{ id: 'contact' }],
    succeeded: ['name', 'subgroup'],
    failures: [],
  });
});

it('sends a step again after an interruption, and gives up one that lasts too long only once', async () => {
  const contactIds = ['a', 'b', 'c'];
  // Both failures hit the first contact, so three contacts take five calls.
  mutate.mockRejectedValueOnce(offline).mockRejectedValueOnce(offline);
  const short = run({ kind: 'assign', contactIds, subgroupId: null });
  await clock.advance(5_000);
  expect(await short).toMatchObject({ succeeded: contactIds, failures: [] });
  const interruptions = reports.map(({ isInterrupted }) => isInterrupted);
  expect(interruptions).toEqual([false, true, true, false, false, false, false]);

  mutate.mockRejectedValue(offline);
  const saving = run({ ...save({ subgroupId: null }), requestId: 'save' });
  await clock.advance(1_500);
  expect(await saving).toMatchObject({ failures: [{ key: 'subgroup' }] });
  // Five calls belong to the assignment, which leaves two for the save: it tries once more within
  // 1.5 seconds and then gives up.
  expect(mutate).toHaveBeenCalledTimes(7);
  const long = run({ kind: 'assign', contactIds, subgroupId: null, requestId: 'long' });
  // These seven minutes must do for all three contacts together, otherwise the line below would
  // wait forever.
  await clock.advance(7 * 60_000);
  expect(await long).toMatchObject({ succeeded: [], failures: contactIds.map((key) => ({ key })) });
});

it('lets others go first while it is interrupted, and ends there once nobody waits for it', async () => {
  const assign = { kind: 'assign', contactIds: ['a', 'b'], subgroupId: null };
  mutate.mockResolvedValueOnce(done).mockRejectedValueOnce(offline);
  const interrupted = run({ ...assign, requestId: 'interrupted' });
  // Belongs to the same workspace, so it would have to wait if the interrupted run kept its turn.
  const next = run({ ...save({ subgroupId: null }), requestId: 'next' });
  // Lets settled promises continue without any time passing, so the interrupted run is still
  // waiting to try again.
  await clock.advance(0);
  expect(await next).toMatchObject({ succeeded: ['subgroup'] });
  runner.abandon('interrupted');
  const dropped = { key: 'b', error: 'CONTACT_WORKFLOW_ABANDONED' };
  expect(await interrupted).toMatchObject({ succeeded: ['a'], failures: [dropped] });

  const unhindered = run({ ...assign, requestId: 'unhindered' });
  const inTurn = run({ ...assign, requestId: 'in turn' });
  const discarded = run({ ...save({ subgroupId: null }), requestId: 'discarded' });
  // Abandons all three from within a mutation. Both assignments are still carried out to the end,
  // whereas the save that has not begun is dropped.
  mutate.mockImplementationOnce(async () => {
    for (const requestId of ['unhindered', 'in turn', 'discarded']) runner.abandon(requestId);
    return done;
  });
  expect(await unhindered).toMatchObject({ succeeded: ['a', 'b'] });
  expect(await inTurn).toMatchObject({ succeeded: ['a', 'b'] });
  expect(await discarded).toMatchObject({ succeeded: [] });
  // Three calls come from the first half, a, b and the save, and two from each assignment; the
  // discarded save adds none.
  expect(mutate).toHaveBeenCalledTimes(7);
});

it('imports a person named twice once, and reports nobody as imported who did not come back', async () => {
  const result = await run({
    kind: 'import',
    contacts: [person('1', 'old'), person('2'), person('1', 'new')],
  });
  // Person '1' keeps the first place but takes the later name.
  expect(mutate.mock.calls[0]?.[0].args).toMatchObject({ contacts: [person('1', 'new'), person('2')] });
  // The mutation succeeded, yet its answer lists no contacts, so both people are reported as
  // failures.
  expect(result).toMatchObject({ succeeded: [], failures: [{ key: '1' }, { key: '2' }] });
});

it('runs the workflows of one workspace in turn, and ends them when the account changes', async () => {
  let finish = (_: ContactChangeResult) => {};
  // The promise's callback runs immediately, so `finish` is already the real one. Until it is
  // called, the first run holds the turn of its workspace.
  mutate.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)));
  const request = save({ subgroupId: null });
  const outcomes = Promise.allSettled([run(request), run({ ...request, requestId: 'waiting' })]);
  await run({ ...request, requestId: 'elsewhere', organizationId: 'other' });
  // A different workspace has finished meanwhile, while the second run of this one has not even
  // reported a start.
  expect(reports.map(({ requestId }) => requestId)).not.toContain('waiting');

  runner.reset();
  // After the reset the same request id runs afresh, and does not wait for the old mutation that
  // is still open.
  await run(request);
  // The late answer must not turn the old run into a success: it and the one that waited are both
  // rejected.
  finish(done);
  expect(await outcomes).toMatchObject(Array(2).fill({ reason: { message: 'ACCOUNT_CHANGED' } }));
});
