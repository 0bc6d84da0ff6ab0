/** The tasks of all jobs as one queue: which is next, and how one starts and ends. All run in the caller's transaction. */
import { type Db, prepared } from '../../services/sqlite';
import { DAY_MS } from '../../shared/time-units';
import type { WorkspacePeople } from '../../telegram/runtime';
import type { MembershipAction } from './plan';
import { OPEN, PEOPLE_UNSEEN, readTask, readTasks, writeTask } from './tables';
import {
  type AttemptResult,
  afterAttempt,
  cancelled,
  moved,
  nextUsers,
  started,
  type Task,
  waiting,
  withdrawn,
} from './task';
import type { DecisionView, JobKind } from './workspaces';

/** How many of a job's tasks are searched for one whose chat is free. */
const CANDIDATES = 50;
const KEEP_FINISHED_MS = 30 * DAY_MS;

const MAY_RUN = "status IN ('queued', 'running') AND pause_until_ms <= @now";
/** Cancelled, but it is not known yet what became of a request that had been sent. */
const IS_IN_DOUBT = "status = 'cancelled' AND completed_at_ms IS NULL";

/** A task that is due, with the settings of its job that it needs. */
export interface QueuedTask {
  taskId: string;
  jobId: string;
  chatId: string;
  organizationId: string;
  subgroupId: string;
  action: MembershipAction;
  minDelayMs: number;
  maxDelayMs: number;
  /** 0 once the page has been told that the job is running. */
  isJobQueued: number;
}

/** Whether any job has tasks left that could start without the user or another account. */
export function hasWork(db: Db): boolean {
  const sql = `SELECT 1 FROM td_bulk_membership_jobs WHERE status IN ('queued', 'running') OR ${IS_IN_DOUBT}`;
  return prepared(db, sql).get() !== undefined;
}

/** The account's jobs that could continue. */
export function unfinishedJobs(db: Db, accountId: string): Array<JobKind & { jobId: string }> {
  return prepared<JobKind & { jobId: string }>(
    db,
    `SELECT job_id AS jobId, organization_id AS organizationId, action FROM td_bulk_membership_jobs
     WHERE account_user_id = ? AND status IN ('queued', 'running')`,
  ).all(accountId);
}

/** Records which jobs wait for workspaces. Returns the ids of those for which this has changed. */
export function holdForWorkspaces(db: Db, accountId: string, waitingIds: readonly string[]): string[] {
  return prepared<{ id: string }>(
    db,
    `UPDATE td_bulk_membership_jobs SET hold_reason = iif(hold_reason IS NULL, 'workspace_unknown', NULL)
     WHERE account_user_id = @accountId AND status IN ('queued', 'running')
       AND (hold_reason IS NULL) = (job_id IN (SELECT value FROM json_each(@waiting)))
     RETURNING job_id AS id`,
  )
    .all({ accountId, waiting: JSON.stringify(waitingIds) })
    .map(({ id }) => id);
}

/** The earliest slice of any job of the account whose chat is not busy, the oldest job's first. */
export function nextTask(db: Db, accountId: string, busyChatIds: string[], now: number): QueuedTask | null {
  const next = prepared<QueuedTask>(
    db,
    `SELECT task_id AS taskId, job.job_id AS jobId, chat_id AS chatId, organization_id AS organizationId,
       subgroup_id AS subgroupId, action, min_delay_ms AS minDelayMs, max_delay_ms AS maxDelayMs,
       job.status = 'queued' AS isJobQueued
     FROM (SELECT rowid AS position, * FROM td_bulk_membership_jobs
           WHERE account_user_id = @accountId AND (hold_reason IS NULL AND ${MAY_RUN} OR ${IS_IN_DOUBT})) AS job
     CROSS JOIN td_bulk_membership_tasks AS task ON task.rowid = (
       SELECT id FROM (
         SELECT rowid AS id, chat_id FROM td_bulk_membership_tasks
         WHERE job_id = job.job_id AND ${OPEN} AND status = 'pending' AND next_attempt_at_ms <= @now
         ORDER BY chunk_index, chat_id LIMIT ${CANDIDATES})
       WHERE chat_id NOT IN (SELECT value FROM json_each(@busy)) LIMIT 1)
     ORDER BY chunk_index, created_at_ms, position LIMIT 1`,
  ).get({ accountId, now, busy: JSON.stringify(busyChatIds) });
  return next ?? null;
}

/**
 * Marks the task as running and returns its current state, without the users about whom the
 * workspace has decided otherwise since. Returns null when no seen users are left, when the workspace's
 * decisions are unknown, or when the task can no longer start: after a pause, a cancellation, a
 * flood wait, or a newer job that took its users.
 */
export function startTask(
  db: Db,
  queued: QueuedTask,
  decisions: DecisionView,
  unseen: ReadonlySet<number>,
  now: number,
): Task | null {
  const { taskId, jobId } = queued;
  const planned = readTask(db, taskId);
  if (planned?.status !== 'pending') return null;
  const overruled = decisions.findOverruled(queued, planned);
  if (!overruled) return null;
  const task = withdrawn(planned, overruled, now);
  if (task.status !== 'pending' || nextUsers(task, unseen).length === 0) {
    writeTask(db, task, now);
    return null;
  }
  const { changes } = prepared(
    db,
    `UPDATE td_bulk_membership_jobs SET status = 'running' WHERE job_id = @jobId AND ${MAY_RUN}`,
  ).run({ jobId, now });
  if (changes === 0) return null;
  const running = started(task, now);
  writeTask(db, running, now);
  return running;
}

/**
 * Returns the task's users whom Telegram's library has yet to see. If these are all, the task waits until the given
 * time, and the result is null.
 */
export function setAsideUnseen(
  db: Db,
  { taskId, organizationId }: QueuedTask,
  findUnseen: WorkspacePeople['findUnseen'],
  untilMs: number,
  now: number,
): ReadonlySet<number> | null {
  const task = readTask(db, taskId);
  const unseen = new Set(task && findUnseen(organizationId, task.userIds));
  if (task?.status !== 'pending' || unseen.size < task.userIds.length) return unseen;
  writeTask(db, { ...task, nextAttemptAtMs: untilMs, errorCode: PEOPLE_UNSEEN }, now);
  return null;
}

export function finishAttempt(
  db: Db,
  taskId: string,
  sent: number[],
  result: AttemptResult,
  now: number,
): void {
  const task = readTask(db, taskId);
  if (task) writeTask(db, afterAttempt(task, sent, result, now), now);
}

/** Stops all unfinished additions of the job's account until the user resumes them. Returns their ids. */
export function haltJobs(db: Db, jobId: string, now: number): string[] {
  return prepared<{ id: string }>(
    db,
    `UPDATE td_bulk_membership_jobs SET status = 'paused', hold_reason = 'account_restricted', updated_at_ms = ?
     WHERE account_user_id = (SELECT account_user_id FROM td_bulk_membership_jobs WHERE job_id = ?)
       AND action = 'add' AND status IN ('queued', 'running', 'paused') RETURNING job_id AS id`,
  )
    .all(now, jobId)
    .map(({ id }) => id);
}

/** Keeps the job's tasks from starting before the given time. */
export function holdJobUntil(db: Db, jobId: string, untilMs: number, now: number): void {
  prepared(
    db,
    `UPDATE td_bulk_membership_jobs SET pause_until_ms = max(pause_until_ms, ?), updated_at_ms = ? WHERE job_id = ?`,
  ).run(untilMs, now, jobId);
}

/** Moves the job's open tasks from a basic group to its supergroup. */
export function moveTasks(db: Db, { jobId, chatId }: QueuedTask, toChatId: string, now: number): void {
  const covered = new Set(
    readTasks(db, 'job_id = ? AND chat_id = ?', jobId, toChatId).map((it) => it.chunkIndex),
  );
  const duplicate = {
    errorCode: 'canonical_task_already_exists',
    errorMessage: 'A canonical task already covers this assignment.',
  };
  for (const task of readTasks(db, `job_id = ? AND ${OPEN} AND chat_id = ?`, jobId, chatId)) {
    const isCovered = covered.has(task.chunkIndex);
    writeTask(db, isCovered ? cancelled({ ...task, ...duplicate }, now) : moved(task, toChatId, now), now);
  }
}

/**
 * Sets back the times that were written while the computer's clock was ahead, by how far it was at least: otherwise the
 * jobs would wait until then. A pause that Telegram has asked for still lasts as long as it should.
 */
export function setBackFutureTimes(db: Db, accountId: string, now: number): void {
  const isAhead = 'account_user_id = @accountId AND updated_at_ms > @now';
  prepared(
    db,
    `UPDATE td_bulk_membership_tasks SET next_attempt_at_ms = next_attempt_at_ms - aheadMs,
       started_at_ms = started_at_ms - aheadMs
     FROM (SELECT job_id AS id, updated_at_ms - @now AS aheadMs FROM td_bulk_membership_jobs WHERE ${isAhead})
     WHERE job_id = id AND ${OPEN}`,
  ).run({ accountId, now });
  prepared(
    db,
    `UPDATE td_bulk_membership_jobs SET pause_until_ms = pause_until_ms - (updated_at_ms - @now),
       created_at_ms = created_at_ms - (updated_at_ms - @now), updated_at_ms = @now WHERE ${isAhead}`,
  ).run({ accountId, now });
}

/** Requeues tasks marked as running for which no request is in progress; returns their jobs' ids. */
export function recoverTasks(
  db: Db,
  accountId: string,
  underWay: ReadonlySet<string>,
  now: number,
): string[] {
  const abandoned = readTasks(
    db,
    `job_id IN (SELECT job_id FROM td_bulk_membership_jobs WHERE account_user_id = ?)
     AND ${OPEN} AND status = 'running'`,
    accountId,
  ).filter(({ taskId }) => !underWay.has(taskId));
  for (const task of abandoned) writeTask(db, waiting(task, now), now);
  const requeued = changeStatus(
    db,
    'queued',
    "account_user_id = @accountId AND status = 'running'",
    accountId,
    now,
  );
  return [...abandoned.map(({ jobId }) => jobId), ...requeued];
}

/**
 * Suspends the jobs of other accounts and resumes this account's. Returns the ids of the jobs that changed.
 */
export function switchAccount(db: Db, accountId: string, now: number): string[] {
  const foreign = "account_user_id <> @accountId AND status IN ('queued', 'running')";
  const own = "account_user_id = @accountId AND status = 'waiting_auth'";
  return [
    ...changeStatus(db, 'waiting_auth', foreign, accountId, now),
    ...changeStatus(db, 'queued', own, accountId, now),
  ];
}

export function pruneJobs(db: Db, accountId: string, now: number): void {
  prepared(
    db,
    `DELETE FROM td_bulk_membership_jobs WHERE account_user_id = ? AND updated_at_ms < ?
       AND (dismissed_at_ms IS NOT NULL OR status IN ('completed', 'cancelled', 'failed'))`,
  ).run(accountId, now - KEEP_FINISHED_MS);
}

function changeStatus(db: Db, status: string, condition: string, accountId: string, now: number): string[] {
  return prepared<{ id: string }>(
    db,
    `UPDATE td_bulk_membership_jobs SET status = @status, updated_at_ms = @now WHERE ${condition}
     RETURNING job_id AS id`,
  )
    .all({ status, accountId, now })
    .map(({ id }) => id);
}
