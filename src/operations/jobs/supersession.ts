/**
 * Of two opposite decisions about one person in one chat, the later wins. Jobs can run in any order, pause
 * and be retried, so the person is removed from the earlier job at once.
 */
import { type Db, prepared } from '../../services/sqlite';
import { OPEN, RETRYABLE, readTasks, writeTask } from './tables';
import { withdrawn } from './task';

/** The other jobs of the same account with the opposite action; row ids tell which came first. */
const opposites = `
  FROM td_bulk_membership_jobs AS job JOIN td_bulk_membership_jobs AS other
    ON other.account_user_id = job.account_user_id AND other.action <> job.action
  WHERE job.job_id = @jobId`;

/**
 * Removes the job's users in these chats from all older opposite
 * jobs. Returns the ids of the jobs that changed.
 */
export function supersedeOlderJobs(db: Db, jobId: string, chatIds: readonly string[], now: number): string[] {
  const users = usersOf(db, jobId);
  return prepared<{ id: string }>(db, `SELECT other.job_id AS id ${opposites} AND other.rowid < job.rowid`)
    .all({ jobId })
    .map(({ id }) => id)
    .filter((olderId) => withdraw(db, olderId, users, chatIds, now));
}

/**
 * For a job whose tasks have just moved into the chat: removes the
 * users about whom newer opposite jobs have decided.
 */
export function yieldToNewerJobs(db: Db, jobId: string, chatId: string, now: number): void {
  const newer = prepared<{ id: string }>(
    db,
    `SELECT other.job_id AS id ${opposites} AND other.rowid > job.rowid
       AND EXISTS (SELECT 1 FROM td_bulk_membership_tasks WHERE job_id = other.job_id AND chat_id = @chatId)`,
  ).all({ jobId, chatId });
  for (const { id } of newer) withdraw(db, jobId, usersOf(db, id), [chatId], now);
}

function usersOf(db: Db, jobId: string): Set<number> {
  const sql = 'SELECT user_ids_json AS userIds FROM td_bulk_membership_jobs WHERE job_id = ?';
  return new Set(JSON.parse(prepared<{ userIds: string }>(db, sql).get(jobId)?.userIds ?? '[]'));
}

/** Returns whether users were removed from any task. */
function withdraw(
  db: Db,
  jobId: string,
  users: Set<number>,
  chatIds: readonly string[],
  now: number,
): boolean {
  const concerned = `job_id = ? AND (${OPEN} OR ${RETRYABLE}) AND +chat_id IN (SELECT value FROM json_each(?))`;
  const changed = readTasks(db, concerned, jobId, JSON.stringify(chatIds)).filter((task) => {
    const rest = withdrawn(task, users, now);
    if (rest !== task) writeTask(db, rest, now);
    return rest !== task;
  });
  return changed.length > 0;
}
