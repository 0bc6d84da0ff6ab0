/** Changes of a job by the user or a workflow. All functions run in the caller's transaction. */
import { type Db, prepared } from '../../services/sqlite';
import { createSuffixSource, randomSuffix } from '../ids';
import type { JobPlan, MembershipTaskPlan } from './plan';
import { HAS_FAILURES, OPEN, readTasks, refreshJob, writeTask } from './tables';
import { isRetryable, retried } from './task';

const ID_SUFFIX_LENGTH = 8;

/** Has a failure if planning has found that the task cannot succeed. */
type PlannedTask = MembershipTaskPlan & Partial<JobPlan['failedTasks'][number]>;

export const makeBulkJobId = (prefix: string, now: number, suffix = randomSuffix(ID_SUFFIX_LENGTH)): string =>
  `${prefix}_${now}_${suffix}`;

/** Whether Telegram has stopped the account's additions, and the user has not resumed any since. */
const isRestricted = (accountId: string) => `EXISTS (SELECT 1 FROM td_bulk_membership_jobs AS halted
  WHERE halted.account_user_id = ${accountId} AND halted.hold_reason = 'account_restricted')`;

/** While the account may not add anybody, an addition that starts or restarts waits for the user to resume it. */
const beginning = (accountId: string, action: string) => {
  const waits = `${action} = 'add' AND ${isRestricted(accountId)}`;
  return {
    status: `iif(${waits}, 'paused', 'queued')`,
    holdReason: `iif(${waits}, 'account_restricted', NULL)`,
  };
};

export function insertJob(db: Db, jobId: string, accountId: string, plan: JobPlan, now: number): void {
  const { status, holdReason } = beginning('@accountId', '@action');
  prepared(
    db,
    `INSERT INTO td_bulk_membership_jobs (job_id, account_user_id, organization_id, subgroup_id, action, status,
       total_assignments, min_delay_ms, max_delay_ms, created_at_ms, updated_at_ms, user_ids_json, hold_reason)
     VALUES (@jobId, @accountId, @organizationId, @subgroupId, @action, ${status}, @assignments, @minDelayMs,
       @maxDelayMs, @now, @now, @userIds, ${holdReason})`,
  ).run({
    ...plan,
    jobId,
    accountId,
    now,
    assignments: plan.peopleCount * plan.chatIds.length,
    userIds: JSON.stringify(plan.userIds),
  });

  insertTasks(db, jobId, plan, now);
  refreshJob(db, jobId, now);
}

/** The tasks of a slice differ only in their chats, so one statement writes them all: thousands would take longer. */
function insertTasks(db: Db, jobId: string, { tasks, failedTasks }: JobPlan, now: number): void {
  const insert = prepared(
    db,
    `INSERT INTO td_bulk_membership_tasks (task_id, job_id, chat_id, chunk_index, execution_mode, user_ids_json,
       logical_count, status, failed_users_json, error_code, error_message, completed_at_ms)
     SELECT value ->> 0, @jobId, value ->> 1, @chunkIndex, @executionMode, @userIds, @count, @status, @failedUsers,
       @errorCode, @errorMessage, @completedAtMs
     FROM json_each(@chats)`,
  );
  const nextSuffix = createSuffixSource(ID_SUFFIX_LENGTH);
  const slices = new Map<number[], PlannedTask[]>();
  for (const task of [...tasks, ...failedTasks]) {
    const slice = slices.get(task.userIds);
    if (slice) slice.push(task);
    else slices.set(task.userIds, [task]);
  }
  for (const [userIds, slice] of slices) {
    const { chunkIndex, executionMode, errorCode = null, errorMessage = null } = slice[0]!;
    const hasFailed = errorCode !== null;
    insert.run({
      jobId,
      chunkIndex,
      executionMode,
      userIds: JSON.stringify(userIds),
      count: userIds.length,
      status: hasFailed ? 'failed' : 'pending',
      failedUsers: hasFailed
        ? JSON.stringify(userIds.map((userId) => ({ userId, errorCode, errorMessage })))
        : null,
      errorCode,
      errorMessage,
      completedAtMs: hasFailed ? now : null,
      chats: JSON.stringify(
        slice.map(({ chatId }) => [makeBulkJobId('tdtask', now, nextSuffix()), String(chatId)]),
      ),
    });
  }
}

/** Written with the job itself, so that a workflow is "job_queued" exactly when its job exists. */
export function markWorkflowQueued(db: Db, id: string, viewerId: string, jobId: string, now: number): void {
  const { changes } = prepared(
    db,
    `UPDATE membership_workflows SET payload_json = json_set(payload_json, '$.jobId', @jobId, '$.stage', 'job_queued',
       '$.updatedAt', CAST(@now AS INTEGER), '$.revision', json_extract(payload_json, '$.revision') + 1)
     WHERE id = @id AND viewer_id = @viewerId`,
  ).run({ id, viewerId, jobId, now });
  if (changes === 0) throw new Error('Operation not found');
}

function updateJob(db: Db, jobId: string, now: number, changes: string, condition = 'TRUE'): void {
  prepared(
    db,
    `UPDATE td_bulk_membership_jobs SET ${changes}, updated_at_ms = @now WHERE job_id = @jobId AND ${condition}`,
  ).run({ jobId, now });
}

export function pauseJob(db: Db, jobId: string, now: number): void {
  updateJob(db, jobId, now, "status = 'paused'", "status IN ('queued', 'running', 'waiting_auth')");
}

/** Resuming also ends a restriction of the account; a waiting time set by Telegram stays. */
export function resumeJob(db: Db, jobId: string, now: number): void {
  prepared(
    db,
    `UPDATE td_bulk_membership_jobs SET hold_reason = NULL WHERE hold_reason = 'account_restricted'
       AND account_user_id = (SELECT account_user_id FROM td_bulk_membership_jobs WHERE job_id = ?)`,
  ).run(jobId);
  updateJob(db, jobId, now, "status = 'queued'", "status = 'paused'");
}

export function dismissJob(db: Db, jobId: string, now: number): void {
  updateJob(db, jobId, now, 'dismissed_at_ms = @now');
}

/** A task whose request has been sent still records the answer, or what became of it if that is lost. */
export function cancelJob(db: Db, jobId: string, now: number): void {
  prepared(
    db,
    `UPDATE td_bulk_membership_tasks SET status = 'cancelled', completed_at_ms = ?
     WHERE job_id = ? AND ${OPEN} AND status = 'pending' AND started_at_ms IS NULL`,
  ).run(now, jobId);
  updateJob(db, jobId, now, "status = 'cancelled', completed_at_ms = @now");
  refreshJob(db, jobId, now);
}

/** Queues the failed users again; returns whether there were any. */
export function retryJobFailures(db: Db, jobId: string, now: number): boolean {
  const tasks = readTasks(db, `job_id = ? AND ${HAS_FAILURES}`, jobId).filter(isRetryable);
  if (tasks.length === 0) return false;
  const { status, holdReason } = beginning('td_bulk_membership_jobs.account_user_id', 'action');
  updateJob(db, jobId, now, `status = ${status}, hold_reason = ${holdReason}, completed_at_ms = NULL`);
  for (const task of tasks) writeTask(db, retried(task), now);
  return true;
}
