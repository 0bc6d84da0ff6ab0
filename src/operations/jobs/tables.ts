/** Reads and writes jobs, their tasks and counters, always in the caller's transaction. */
import { type Db, prepared } from '../../services/sqlite';
import type { Task } from './task';

/**
 * Conditions on tasks; the first two must be spelt exactly as in the partial indexes, or these are not used.
 */
export const OPEN = "status IN ('pending', 'running')";
/**
 * Relies on writeTask storing NULL, not '[]', for a task without failures.
 */
export const HAS_FAILURES = 'failed_users_json IS NOT NULL';

/** The code of a task that waits because Telegram's library has yet to see all of its users. */
export const PEOPLE_UNSEEN = 'people_unseen';

/**
 * A task as SQLite returns it: the lists are JSON text, and EXISTS yields 0 or 1.
 */
type TaskRow = Omit<Task, 'userIds' | 'failedUsers' | 'isJobCancelled'> & {
  userIds: string;
  failedUsers: string | null;
  isJobCancelled: number;
};

/**
 * The condition becomes part of the SQL text, so it must be fixed text with a `?` for each of the
 * values, in the same order. Nothing sorts the rows unless the condition ends in its own ORDER BY.
 */
export function readTasks(db: Db, condition: string, ...values: unknown[]): Task[] {
  return prepared<TaskRow>(
    db,
    `SELECT task_id AS taskId, job_id AS jobId, chat_id AS chatId, chunk_index AS chunkIndex,
       execution_mode AS executionMode, user_ids_json AS userIds, success_count AS successCount,
       failed_users_json AS failedUsers, status, attempt_count AS attemptCount, next_attempt_at_ms AS nextAttemptAtMs,
       error_code AS errorCode, error_message AS errorMessage, started_at_ms AS startedAtMs,
       completed_at_ms AS completedAtMs, managed_chat_id AS managedChatId,
       EXISTS (SELECT 1 FROM td_bulk_membership_jobs AS job
               WHERE job.job_id = task.job_id AND job.status = 'cancelled') AS isJobCancelled
     FROM td_bulk_membership_tasks AS task WHERE ${condition}`,
  )
    .all(...values)
    .map((row) => ({
      ...row,
      userIds: JSON.parse(row.userIds),
      failedUsers: JSON.parse(row.failedUsers ?? '[]'),
      isJobCancelled: row.isJobCancelled === 1,
    }));
}

export const readTask = (db: Db, taskId: string): Task | undefined => readTasks(db, 'task_id = ?', taskId)[0];

/**
 * Writes a task and adjusts its job's counters by the difference, which costs the same for a job of any size.
 */
export function writeTask(db: Db, task: Task, now: number): void {
  // Must run before the UPDATE, because it subtracts what the stored row contributes now. Say a
  // task has five users waiting, and four succeed while one fails: taking out the old row and
  // adding the new one raises the ended tasks by 1, the successes by 4 and the failures by 1.
  addToCounters(db, task.jobId, -1, 'task_id', task.taskId);
  prepared(
    db,
    `UPDATE td_bulk_membership_tasks SET chat_id = @chatId, execution_mode = @executionMode, user_ids_json = @userIds,
       success_count = @successCount, failed_users_json = @failedUsers, status = @status,
       attempt_count = @attemptCount, next_attempt_at_ms = @nextAttemptAtMs, error_code = @errorCode,
       error_message = @errorMessage, started_at_ms = @startedAtMs, completed_at_ms = @completedAtMs,
       managed_chat_id = @managedChatId
     WHERE task_id = @taskId`,
  ).run({
    ...task,
    userIds: JSON.stringify(task.userIds),
    failedUsers: task.failedUsers.length > 0 ? JSON.stringify(task.failedUsers) : null,
  });
  addToCounters(db, task.jobId, 1, 'task_id', task.taskId);
  // Only now are the counters whole again. With two of three tasks ended, taking out the open
  // third leaves 2 of 2, which would pass for a completed job.
  settleJob(db, task.jobId, now);
}

/** Recounts a job's tasks after many of them were written at once. */
export function refreshJob(db: Db, jobId: string, now: number): void {
  // Starts from zero, so that adding the sums of all the job's tasks gives the full counts.
  prepared(
    db,
    `UPDATE td_bulk_membership_jobs SET total_tasks = 0, completed_tasks = 0, succeeded_assignments = 0,
       failed_assignments = 0, cancelled_assignments = 0 WHERE job_id = ?`,
  ).run(jobId);
  addToCounters(db, jobId, 1, 'job_id', jobId);
  settleJob(db, jobId, now);
}

function addToCounters(db: Db, jobId: string, sign: 1 | -1, key: 'task_id' | 'job_id', id: string): void {
  // Cancelled users are stored nowhere; they are what remains of the planned ones: 10 planned, 6
  // succeeded, 1 failed and 2 waiting leave 1. Only open tasks count as waiting, since an ended
  // task still lists the users of its last attempt. `total` skips NULLs and gives 0 when no row
  // matches, where `sum` would turn the counters into NULL.
  prepared(
    db,
    `UPDATE td_bulk_membership_jobs SET
       total_tasks = total_tasks + @sign * tasks,
       completed_tasks = completed_tasks + @sign * ended,
       succeeded_assignments = succeeded_assignments + @sign * succeeded,
       failed_assignments = failed_assignments + @sign * failed,
       cancelled_assignments = cancelled_assignments + @sign * (planned - succeeded - failed - waiting)
     FROM (
       SELECT count(*) AS tasks, total(NOT ${OPEN}) AS ended, total(logical_count) AS planned,
         total(success_count) AS succeeded, total(json_array_length(failed_users_json)) AS failed,
         total(CASE WHEN ${OPEN} THEN json_array_length(user_ids_json) END) AS waiting
       FROM td_bulk_membership_tasks WHERE ${key} = @id)
     WHERE job_id = @jobId`,
  ).run({ jobId, sign, id });
}

/**
 * Expects up-to-date counters. The first completion time is kept on later writes, and cleared once
 * a task is open again; a cancelled job keeps its status.
 */
function settleJob(db: Db, jobId: string, now: number): void {
  prepared(
    db,
    `UPDATE td_bulk_membership_jobs SET updated_at_ms = @now,
       status = CASE WHEN completed_tasks = total_tasks AND status <> 'cancelled' THEN 'completed' ELSE status END,
       completed_at_ms = CASE WHEN completed_tasks = total_tasks THEN COALESCE(completed_at_ms, @now) END
     WHERE job_id = @jobId`,
  ).run({ jobId, now });
}
