import { act, screen } from '@testing-library/react';
import { Profiler } from 'react';
import { expect, it, vi } from 'vitest';
import type { BulkProgressEvent } from '../../../shared/events';
import type { BulkMembershipJobReport, BulkMembershipTaskRecord } from '../../../shared/membership-jobs';
import type { MembershipWorkflow } from '../../../shared/membership-workflows';
import {
  useMembershipOperationsStore,
  useOperationProgressStore,
  useUserStore,
} from '../../foundation/stores';
import { deferred, renderInPage, scriptBridge } from '../../foundation/testing';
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
  /** Answers the latest read, and returns the rows shown after it. */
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
