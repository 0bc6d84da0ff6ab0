import { beforeEach, expect, it, vi } from 'vitest';
import type {
  ContactChangeResult,
  ContactWorkflowProgress,
  ContactWorkflowRequest,
} from '../../../shared/contact-requests';
import { ContactWorkflowRunner, type MutateStep } from './workflow-runner';

const done: ContactChangeResult = { status: 'applied', events: [], contacts: [] };
const mutate = vi.fn<MutateStep>();
let runner: ContactWorkflowRunner;
let reports: ContactWorkflowProgress[];

beforeEach(() => {
  runner = new ContactWorkflowRunner();
  reports = [];
  mutate.mockReset().mockResolvedValue(done);
});

const run = (request: object) =>
  runner.run(
    { requestId: 'request', organizationId: 'workspace', ...request } as ContactWorkflowRequest,
    mutate,
    (report) => reports.push(report),
  );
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
  expect(() => run(request)).toThrow(code);
  expect(reports).toEqual([]);
});

it('saves step by step, stops at the first that fails, and does so once for a request id', async () => {
  mutate.mockResolvedValueOnce(done).mockResolvedValueOnce({ ...done, discarded: true });
  const request = save({ subgroupId: null, company: [], name: { firstName: '🙂'.repeat(80), lastName: '' } });
  const result = await run(request);
  expect(result).toMatchObject({
    succeeded: ['name'],
    failures: [{ key: 'company', error: 'Projection changed; refresh to confirm the saved state.' }],
  });
  expect(reports.at(-1)).toMatchObject({ completed: 2, total: 3, failed: 1, status: 'needs_attention' });
  expect(await run(request)).toBe(result);
  expect(mutate).toHaveBeenCalledTimes(2);
});

it('imports a person named twice once, and reports nobody as imported who did not come back', async () => {
  const result = await run({
    kind: 'import',
    contacts: [person('1', 'old'), person('2'), person('1', 'new')],
  });
  expect(mutate.mock.calls[0]?.[0].args).toMatchObject({ contacts: [person('1', 'new'), person('2')] });
  expect(result).toMatchObject({ succeeded: [], failures: [{ key: '1' }, { key: '2' }] });
});

it('runs the workflows of one workspace in turn, and ends them when the account changes', async () => {
  let finish = (_: ContactChangeResult) => {};
  mutate.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)));
  const request = save({ subgroupId: null });
  const outcomes = Promise.allSettled([run(request), run({ ...request, requestId: 'waiting' })]);
  await run({ ...request, requestId: 'elsewhere', organizationId: 'other' });
  expect(reports.map(({ requestId }) => requestId)).not.toContain('waiting');

  runner.reset();
  await run(request);
  finish(done);
  expect(await outcomes).toMatchObject(Array(2).fill({ reason: { message: 'ACCOUNT_CHANGED' } }));
});
