import { beforeEach, describe, expect, it, vi } from 'vitest';
import { TaskDrainController } from '../../core/account';
import { ManualClock } from '../../shared/concurrency';
import type { BulkProgressEvent } from '../../shared/events';
import { GraphqlRequestError } from '../../sync';
import { runChunkedOperation } from './chunked';
import { bulkLabels } from './progress';
import { runServerJob } from './server-jobs';

const ids = (count: number) => Array.from({ length: count }, (_, index) => index + 1);
let clock: ManualClock;
let events: BulkProgressEvent[];
const broadcasts = { broadcastBulkProgress: (event: BulkProgressEvent) => void events.push(event) };
const progress = () =>
  events.map((it) => `${it.status} ${it.processedItems}/${it.failedItems}/${it.completedChunks}`);

beforeEach(() => {
  clock = new ManualClock();
  events = [];
});

it('keeps the chunks that were applied before one failed, and says how far it got', async () => {
  const backend = { apply: vi.fn(), announceChatTablesChanged: vi.fn() };
  const executeChunk = vi
    .fn()
    .mockResolvedValueOnce({ orgId: 'w', events: [] })
    .mockRejectedValue(new Error('No'));
  const request = { ...bulkLabels.onboardChats, organizationId: 'w', rawItems: ids(70), executeChunk };
  await expect(runChunkedOperation({ backend, broadcasts, clock }, request)).rejects.toThrow('No');
  expect(progress()).toEqual(['started 0/0/0', 'progress 50/0/1', 'failed 50/20/1']);
  expect([backend.apply.mock.calls.length, backend.announceChatTablesChanged.mock.calls.length]).toEqual([
    1, 0,
  ]);
});

describe('a job at the backend', () => {
  /** Starts a job whose polls get these answers, the last one again and again. */
  function start(polls: Array<object | Error>, count = 51, suppressBulkProgress = false) {
    const taskDrain = new TaskDrainController(clock);
    taskDrain.start();
    const request = async (document: string) => {
      const answer = document.startsWith('query')
        ? polls.length > 1
          ? polls.shift()
          : polls[0]
        : { jobId: 'j' };
      if (answer instanceof Error) throw answer;
      return answer as never;
    };
    const reconcileOrganizationIfActive = async () => {};
    const outcome = runServerJob(
      { backend: { request }, broadcasts, clock, taskDrain, reconcileOrganizationIfActive },
      { family: 'membership', scope: { organizationId: 'w' }, rawItems: ids(count), suppressBulkProgress },
    ).then(
      () => 'done',
      (error: Error) => error.message,
    );
    return { outcome, taskDrain };
  }

  it('is uploaded in slices, and outlasts polls that fail for the moment', async () => {
    const network = new GraphqlRequestError('NetworkError: fetch failed', { code: 'ECONNRESET' });
    const gateway = new GraphqlRequestError('Invalid JSON response (status 502)', { status: 502 });
    const { outcome } = start([network, gateway, { status: 'RUNNING' }, { status: 'COMPLETED' }], 600);
    await clock.advance(8_000);
    expect(await outcome).toBe('done');
    expect(progress()).toEqual([
      'started 0/0/0',
      'progress 500/0/1',
      'progress 600/0/2',
      'completed 600/0/2',
    ]);
    expect(new Set(events.map(({ operationId }) => operationId)).size).toBe(1);
  });

  it.each([
    [{ status: 'FAILED' }, 'Bulk member job failed (unknown)'],
    [
      new GraphqlRequestError('Forbidden', {
        status: 200,
        errorType: 'ForbiddenError',
        graphqlErrors: [{ message: 'Forbidden' }],
      }),
      'Forbidden',
    ],
    [
      { status: 'RUNNING' },
      'Bulk member job is still processing. It will continue safely in the background.',
    ],
  ])('ends with polls that answer %j', async (poll, message) => {
    const { outcome } = start([poll]);
    await clock.advance(15 * 60_000);
    expect(await outcome).toBe(message);
    expect(events.at(-1)).toMatchObject({
      status: 'failed',
      processedItems: 0,
      failedItems: 51,
      errorMessage: message,
    });
  });

  it('does not keep a sign-out waiting', async () => {
    const { outcome, taskDrain } = start([{ status: 'RUNNING' }], 51, true);
    await clock.advance(3_000);
    await taskDrain.stopAndDrain({ requireFullDrain: true });
    expect([await outcome, clock.pending, events]).toEqual(['ACCOUNT_IDENTITY_PENDING', 0, []]);
  });

  it('is refused beyond ten thousand items, before anything is told', async () => {
    expect(await start([], 10_001).outcome).toBe('Bulk membership jobs require 51-10000 unique members');
    expect(events).toEqual([]);
  });
});
