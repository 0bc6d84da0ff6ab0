/*
 * Tests the reports from the result pages up to the whole drawer, against a scripted bridge in
 * place of the backend. The hook tests hold answers back and release them in a chosen order, to
 * show which rows survive refreshes, retries and searches. The store tests send workflow events
 * directly. The card tests check wording, and the last two render the host to follow focus,
 * announcements and rendering.
 */
import { act, render, renderHook, screen } from '@testing-library/react';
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
import { TaskRow } from './JobResultsPanel';
import { OperationReportsHost } from './OperationReportsHost';
import { syncMembershipOperations } from './syncMembershipOperations';
import { useJobResults } from './useJobResults';

const bridge = scriptBridge();

/**
 * Sets just the two fields that merging reads: `taskId` as the key and `failedUsers` for removing
 * duplicates. The cast covers the rest.
 */
const task = (taskId: string) => ({ taskId, failedUsers: [] }) as unknown as BulkMembershipTaskRecord;

/**
 * Mounts the results hook with every report request left pending. `reads` holds them in the order
 * sent, so a test can answer them late or out of order.
 */
function openResults() {
  const reads: Array<ReturnType<typeof deferred<BulkMembershipJobReport>>> = [];
  bridge.answer('td:bulkMembershipJobs:report', () => {
    reads.push(deferred<BulkMembershipJobReport>());
    return reads.at(-1)!.promise;
  });
  const { result, rerender } = renderHook(
    ({ updatedAtMs, search }) => useJobResults({ ...jobRecord, updatedAtMs }, false, search),
    { initialProps: { updatedAtMs: 1, search: '' } },
  );
  let updatedAtMs = 1;
  return {
    reads,
    loadMore: () => act(async () => result.current.loadMore()),
    // Raises the time on each call, because the hook ignores a record that isn't newer than the
    // last one seen.
    change: () => act(async () => rerender({ updatedAtMs: ++updatedAtMs, search: '' })),
    search: (search: string) => act(async () => rerender({ updatedAtMs, search })),
    /** Resolves a read, by default the latest, and returns the rows shown afterwards. */
    async answer(ids: string, nextOffset: number | null, total = 9, read = reads.at(-1)) {
      // Each letter becomes a task: "bcd" stands for three rows with the ids b, c and d.
      await act(async () => read?.resolve({ items: [...ids].map(task), total, nextOffset }));
      return result.current.items.map(({ taskId }) => taskId).join('');
    },
  };
}

it('keeps later pages through a refresh, and drops rows that a whole answer lacks', async () => {
  const { reads, loadMore, change, answer } = openResults();
  await answer('ab', 2);
  await loadMore();
  await loadMore();
  // The first page and one further page: the second `loadMore` came while the first was pending
  // and sent nothing.
  expect(reads).toHaveLength(2);
  // Row b is in both pages but is listed once, since rows are merged by `taskId`.
  expect(await answer('bcd', 5)).toBe('abcd');
  await change();
  // The refreshed first page has a next offset and the total is still 9, so the rows c and d from
  // the later page are kept.
  expect(await answer('ab', 2)).toBe('abcd');
  await change();
  // A next offset of null means that the answer is the whole list, so a, b and c go.
  expect(await answer('d', null)).toBe('d');
});

it('starts over when a retry has taken failures out of a long list, and drops the page then under way', async () => {
  const { reads, loadMore, change, answer } = openResults();
  await answer('ab', 2);
  await loadMore();
  await answer('cd', 4);
  // Requests the page at offset 4 and leaves it pending while the refresh overtakes it.
  await loadMore();
  await change();
  // The total fell from 9 to 5, so the four rows shown are replaced and the next offset becomes 2.
  expect(await answer('bd', 2, 5)).toBe('bd');
  // The overtaken page was read at offset 4, but the list now goes on at 2. Appending it would
  // skip the rows between.
  expect(await answer('ef', 6, 9, reads.at(-2))).toBe('bd');
});

it('reads once more for changes during a read, and drops the answers to an earlier search', async () => {
  const { reads, change, search, answer } = openResults();
  await change();
  await change();
  await answer('a', null);
  // Two changes during the first read lead to one further read, not two.
  expect(reads).toHaveLength(2);
  await search('b');
  // `reads[1]` belongs to the search before, so its answer must not appear under the new one.
  expect(await answer('a', null, 1, reads[1])).toBe('');
  expect(await answer('b', null)).toBe('b');
});

it('takes only the viewer’s workflows, and only higher revisions', () => {
  useUserStore.setState({ user_id: '1' });
  bridge.answer('membershipWorkflow:list', []);
  const stop = syncMembershipOperations();
  // Of the three events only the first is taken: the second has a lower revision than the one
  // held, and the third belongs to another viewer.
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
  // A dismissed record gets revision 2, since one with the revision already held would be ignored.
  const record = (id: string, startedAt: number, dismissedAt: number | null = null) =>
    ({ id, viewerId: '1', revision: dismissedAt ? 2 : 1, startedAt, dismissedAt }) as MembershipWorkflow;
  bridge.answer('membershipWorkflow:list', [record('c', 3), record('b', 2), record('a', 1)]);
  const ids = () => useMembershipOperationsStore.getState().operations.map(({ id }) => id);
  const stop = syncMembershipOperations();
  // Sent before the list has been answered, so d is stored first and the listed records must be
  // sorted in behind it.
  bridge.emit('membershipWorkflow:changed', record('d', 4));
  await vi.waitFor(() => expect(ids()).toEqual(['d', 'c', 'b', 'a']));
  // Replaces the c held at revision 1. Being dismissed, it is taken out of the list instead of
  // being put back.
  bridge.emit('membershipWorkflow:changed', record('c', 3, 5));
  stop();
  expect(ids()).toEqual(['d', 'b', 'a']);
});

/**
 * A queued job that the tests vary by spreading changes over it. It has three names and a total of
 * 33 people, hence the "30 others" below. `openResults` may use it although it stands further up,
 * because it reads it when a test runs.
 */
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

// Pairs changes to the job with the reason its card must give; null means that no reason may
// appear. The pause case lies an hour ahead, so that it is still running when the card is drawn.
it.each<[Partial<BulkMembershipJobRecord>, RegExp | null]>([
  [{}, null],
  [{ pauseUntilMs: Date.now() + 3_600_000 }, /^Telegram asks for a pause until /],
  [{ status: 'paused', holdReason: 'account_restricted' }, /restricted this account for spam/],
  [{ holdReason: 'workspace_unknown', action: 'add' }, /latest changes of the workspace/],
  [{ holdReason: 'workspace_unknown', action: 'remove' }, /latest changes of your workspaces/],
  [{ holdReason: 'people_unseen' }, /found some of these people/],
  [{ status: 'paused', holdReason: 'workspace_unknown' }, null],
  [{ status: 'cancelled', holdReason: 'account_restricted', completedAtMs: 2 }, null],
  [{ status: 'cancelled' }, /yet to tell what became of the last request/],
])('a job’s card names whom it concerns and, with %j, why it waits', (changes, reason) => {
  renderInPage(<BulkJobReportCard job={{ ...jobRecord, ...changes }} view={null} onViewChange={() => {}} />);
  screen.getByText('Ada, Bo, Cy, and 30 others · Tenors');
  // Looks for a line by its opening words, so the same query finds a reason or proves that there
  // is none.
  const waiting = screen.queryByText(/^(Telegram (asks|has)|Waiting)/);
  if (reason) expect(waiting?.textContent).toMatch(reason);
  else expect(waiting).toBeNull();
});

it.each([
  ['completed', 'Left out because of a later decision: 26 assignments'],
  ['cancelled', 'Cancelled: 26 assignments'],
] as const)('a %s job’s card accounts for every assignment', (status, text) => {
  // The parts must add up to the total: 70 succeeded, 0 failed and 26 cancelled make 96.
  const job = { ...jobRecord, status, totalAssignments: 96, succeededAssignments: 70 };
  const view = (
    <BulkJobReportCard job={{ ...job, cancelledAssignments: 26 }} view={null} onViewChange={() => {}} />
  );
  renderInPage(view);
  screen.getByText('96/96 assignments');
  expect(screen.queryByText(/requests$/)).toBeNull(); // it counts those that were never sent, too
  screen.getByText(text);
});

it('cancels a job only after a question that says what is left out', async () => {
  bridge.answer('td:bulkMembershipJobs:cancel', undefined);
  bridge.answer('td:bulkMembershipJobs:list', []);
  const job = { ...jobRecord, succeededAssignments: 10 };
  const card = (status: BulkMembershipJobRecord['status']) => (
    <BulkJobReportCard job={{ ...job, status }} view={null} onViewChange={() => {}} />
  );
  const { rerender } = renderInPage(card('running'));
  const press = (name: string) => act(async () => screen.getByRole('button', { name }).click());
  await press('Cancel');
  // 33 assignments less the 10 that have succeeded leave 23.
  screen.getByText(/^23 of 33 assignments will be left out/);
  await press('Go on');
  // Declining must both close the dialog and send nothing.
  expect([screen.queryByRole('dialog'), bridge.calls('td:bulkMembershipJobs:cancel')]).toEqual([null, []]);
  await press('Cancel');
  // The job ends while the question is open. The question must not come back when a retry makes
  // the job cancellable again.
  rerender(card('completed'));
  rerender(card('queued')); // retried
  expect(screen.queryByRole('dialog')).toBeNull();
  await press('Cancel');
  await press('Cancel operation');
  expect(bridge.calls('td:bulkMembershipJobs:cancel')).toEqual([{ jobId: 'j' }]);
});

it('words Telegram’s codes, and promises a retry only where it can help', async () => {
  // Each entry holds the error code, the message, the start of the expected sentence and the
  // expected tag, where null stands for no tag.
  const failures = [
    ['telegram_error', 'USER_NOT_MUTUAL_CONTACT', /^They have left before/, 'Retry available'],
    ['membership_changed', 'Has left the subgroup.', /^Has left the subgroup/, null],
    ['telegram_error', 'CHAT_MEMBER_ADD_FAILED', /^Telegram did not accept/, 'Retry available'],
    ['legacy_repair_deferred', 'Repair it first.', /^Repair it first/, 'Rerun subgroup action'],
  ] as const;
  // The index serves as the user id, which keeps the four failures distinct.
  const failedUsers = failures.map(([errorCode, errorMessage], userId) => ({
    userId,
    errorCode,
    errorMessage,
  }));
  render(<TaskRow isRetryOffered task={{ ...task('a'), failedUsers }} />);
  for (const [, , sentence, tag] of failures) {
    const row = screen.getByText(sentence).parentElement!;
    // A missing element gives undefined through `?.`, which `?? null` turns into the null used in
    // the table.
    expect(row.querySelector('small')?.textContent ?? null).toBe(tag);
  }
});

it('keeps the focus at a job whose buttons change, and announces its rest', async () => {
  bridge.answer('membershipWorkflow:list', []);
  bridge.answer('org:listLegacyChatRepairReports', []);
  // Plays the backend's record: the actions below replace it, and the list answer reads it anew on
  // each call.
  let job: BulkMembershipJobRecord = { ...jobRecord, status: 'running' };
  const ended: BulkMembershipJobRecord = { ...jobRecord, jobId: 'k', action: 'remove', status: 'cancelled' };
  let dismissed = '';
  bridge.answer('td:bulkMembershipJobs:list', () => [job, ended].filter(({ jobId }) => jobId !== dismissed));
  bridge.answer('td:bulkMembershipJobs:dismiss', ({ jobId }) => {
    dismissed = jobId;
  });
  // Returns a function, so the change happens when the bridge is asked and not when the answer is
  // set up.
  const changeTo = (changes: Partial<BulkMembershipJobRecord>) => () => {
    job = { ...job, ...changes };
  };
  bridge.answer('td:bulkMembershipJobs:pause', changeTo({ status: 'paused' }));
  bridge.answer(
    'td:bulkMembershipJobs:resume',
    changeTo({ status: 'completed', retryableFailedAssignments: 1 }),
  );
  bridge.answer('td:bulkMembershipJobs:retryFailures', changeTo({ status: 'queued' }));
  await act(async () => renderInPage(<OperationReportsHost />));
  act(() => useOperationProgressStore.getState().setDrawerOpen(true));

  // Focuses the button before pressing it, then waits until the focus is on the button that took
  // its place.
  const press = async (name: string, next: string) => {
    const button = await screen.findByRole('button', { name });
    button.focus();
    await act(async () => button.click());
    await vi.waitFor(() => expect(document.activeElement?.textContent).toBe(next));
  };
  await press('Pause', 'Resume');
  screen.getByText('Add members to chats: paused');
  await press('Resume', 'Retry failed');
  screen.getByText('Add members to chats: completed');
  await press('Retry failed', 'Pause');

  // Called at once, to change the job without a button. The event after it makes the store read
  // the list again.
  changeTo({ status: 'completed', failedAssignments: 2 })();
  await act(async () => bridge.emit('td:bulkMembershipJobsChanged', { jobId: 'j' }));
  screen.getByText('Add members to chats: completed, 2 failed');
  const dismiss = screen.getAllByRole('button', { name: 'Dismiss' })[0]!;
  dismiss.focus();
  await act(async () => dismiss.click());
  // With the first card gone, the focus goes to the remaining card itself, recognized by its
  // label.
  await vi.waitFor(() => expect(document.activeElement?.ariaLabel).toBe('Offboard member from chats'));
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
  // Discards the renders of mounting, so that the next check sees just those caused by the event.
  onRender.mockClear();
  progress('progress');
  expect(onRender).not.toHaveBeenCalled();

  act(() => useOperationProgressStore.getState().setDrawerOpen(true));
  await screen.findByText('running · 3/8 chats');
  // An ended operation leaves the progress list, and with nothing else to report the empty state
  // appears.
  progress('completed');
  await screen.findByText('No operation reports yet.');
});
