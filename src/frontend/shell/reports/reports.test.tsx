import { act, screen } from '@testing-library/react';
import { Profiler } from 'react';
import { expect, it, vi } from 'vitest';
import type { BulkProgressEvent } from '../../../shared/events';
import type {
  BulkMembershipJobRecord,
  BulkMembershipJobReport,
  BulkMembershipTaskRecord,
} from '../../../shared/membership-jobs';
import type { MembershipWorkflow } from '../../../shared/membership-workflows';
import {
  useMembershipOperationsStore,
  useOperationProgressStore,
  useUserStore,
} from '../../foundation/stores';
import { deferred, renderInPage, scriptBridge } from '../../foundation/testing';
import { BulkJobReportCard } from './BulkJobReportCard';
import { emptyReportPage, openJobResults } from './jobResults';
import { OperationReportsHost } from './OperationReportsHost';
import { syncMembershipOperations } from './syncMembershipOperations';

const bridge = scriptBridge();

const task = (taskId: string) => ({ taskId, failedUsers: [] }) as unknown as BulkMembershipTaskRecord;

function openResults() {
  const reads: Array<ReturnType<typeof deferred<BulkMembershipJobReport>>> = [];
  let page = emptyReportPage;
  const results = openJobResults(
    () => {
      const read = deferred<BulkMembershipJobReport>();
      reads.push(read);
      return read.promise;
    },
    (next) => {
      page = next;
    },
  );
  /** Resolves the latest read, and returns the rows shown afterwards. */
  async function answer(ids: string, nextOffset: number | null, total = 9) {
    await act(async () => reads.at(-1)?.resolve({ items: [...ids].map(task), total, nextOffset }));
    return page.items.map(({ taskId }) => taskId).join('');
  }
  return { results, reads, answer };
}

it('keeps later pages through a refresh, and drops rows that a whole answer lacks', async () => {
  const { results, reads, answer } = openResults();
  await answer('ab', 2);
  results.loadMore();
  results.loadMore();
  expect(reads).toHaveLength(2);
  expect(await answer('bcd', 5)).toBe('abcd');
  results.refresh();
  expect(await answer('ab', 2)).toBe('abcd');
  results.refresh();
  expect(await answer('d', null)).toBe('d');
});

it('starts over when a retry has taken failures out of a long list, and drops the page then under way', async () => {
  const { results, reads, answer } = openResults();
  await answer('ab', 2);
  results.loadMore();
  await answer('cd', 4);
  results.loadMore();
  results.refresh();
  expect(await answer('bd', 2, 5)).toBe('bd');
  reads.pop();
  expect(await answer('ef', 6)).toBe('bd');
});

it('reads once more for changes during a read, and shows nothing after disposal', async () => {
  const { results, reads, answer } = openResults();
  results.refresh();
  results.refresh();
  await answer('a', null);
  expect(reads).toHaveLength(2);
  results.dispose();
  expect(await answer('b', null)).toBe('a');
});

it('takes only the viewer’s workflows, and only higher revisions', () => {
  useUserStore.setState({ user_id: '1' });
  bridge.answer('membershipWorkflow:list', []);
  const stop = syncMembershipOperations();
  for (const [id, viewerId, revision] of [
    ['a', '1', 2],
    ['a', '1', 1],
    ['b', '2', 1],
  ]) {
    bridge.emit('membershipWorkflow:changed', { id, viewerId, revision } as MembershipWorkflow);
  }
  stop();
  expect(useMembershipOperationsStore.getState().operations).toEqual([
    { id: 'a', viewerId: '1', revision: 2 },
  ]);
});

it('lists workflows by their beginning, however they arrive, until they are dismissed', async () => {
  useUserStore.setState({ user_id: '1' });
  const record = (id: string, startedAt: number, dismissedAt: number | null = null) =>
    ({ id, viewerId: '1', revision: dismissedAt ? 2 : 1, startedAt, dismissedAt }) as MembershipWorkflow;
  bridge.answer('membershipWorkflow:list', [record('c', 3), record('b', 2), record('a', 1)]);
  const ids = () => useMembershipOperationsStore.getState().operations.map(({ id }) => id);
  const stop = syncMembershipOperations();
  bridge.emit('membershipWorkflow:changed', record('d', 4));
  await vi.waitFor(() => expect(ids()).toEqual(['d', 'c', 'b', 'a']));
  bridge.emit('membershipWorkflow:changed', record('c', 3, 5));
  stop();
  expect(ids()).toEqual(['d', 'b', 'a']);
});

const jobRecord: BulkMembershipJobRecord = {
  jobId: 'j',
  accountUserId: '1',
  organizationId: 'w',
  subgroupId: 's',
  subgroupName: 'Tenors',
  people: { names: ['Ada', 'Bo', 'Cy'], total: 33 },
  action: 'add',
  status: 'queued',
  totalAssignments: 33,
  totalTasks: 2,
  completedTasks: 0,
  succeededAssignments: 0,
  failedAssignments: 0,
  retryableFailedAssignments: 0,
  cancelledAssignments: 0,
  minDelayMs: 500,
  maxDelayMs: 1_500,
  pauseUntilMs: 0,
  holdReason: null,
  errorMessage: null,
  createdAtMs: 1,
  updatedAtMs: 1,
  completedAtMs: null,
};

it.each<[Partial<BulkMembershipJobRecord>, RegExp | null]>([
  [{}, null],
  [{ pauseUntilMs: Date.now() + 3_600_000 }, /^Telegram asks for a pause until /],
  [{ status: 'paused', holdReason: 'account_restricted' }, /restricted this account for spam/],
  [{ holdReason: 'workspace_unknown' }, /latest changes of the workspace/],
  [{ status: 'paused', holdReason: 'workspace_unknown' }, null],
  [{ status: 'cancelled', holdReason: 'account_restricted' }, null],
])('a job’s card names whom it concerns and, with %j, why it waits', (changes, reason) => {
  renderInPage(<BulkJobReportCard job={{ ...jobRecord, ...changes }} view={null} onViewChange={() => {}} />);
  screen.getByText('Ada, Bo, Cy, and 30 others · Tenors');
  const waiting = screen.queryByText(/^(Telegram (asks|has)|Waiting)/);
  if (reason) expect(waiting?.textContent).toMatch(reason);
  else expect(waiting).toBeNull();
});

it('draws progress only while the drawer is open', async () => {
  bridge.answer('membershipWorkflow:list', []);
  bridge.answer('org:listLegacyChatRepairReports', []);
  bridge.answer('td:bulkMembershipJobs:list', []);
  const onRender = vi.fn();
  await act(async () =>
    renderInPage(
      <Profiler id="reports" onRender={onRender}>
        <OperationReportsHost />
      </Profiler>,
    ),
  );
  const progress = (status: string) => {
    const event = {
      operationId: 'o',
      label: 'Adding chats',
      itemLabel: 'chats',
      processedItems: 3,
      totalItems: 8,
      status,
    };
    act(() => bridge.emit('bulk:progress', event as BulkProgressEvent));
  };
  onRender.mockClear();
  progress('progress');
  expect(onRender).not.toHaveBeenCalled();

  act(() => useOperationProgressStore.getState().setDrawerOpen(true));
  await screen.findByText('running · 3/8 chats');
  progress('completed');
  await screen.findByText('No operation reports yet.');
});
