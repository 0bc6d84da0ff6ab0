/** Jobs and their tasks as the page sees them. */
import { clampLimit, containsPattern, type Db, prepared } from '../../services/sqlite';
import {
  type BulkMembershipJobRecord,
  type BulkMembershipJobReport,
  type BulkMembershipReportRequest,
  type BulkMembershipTaskRecord,
  type FailedMembershipUser,
  nonRetryableMembershipErrorCodes,
} from '../../shared/membership-jobs';
import { type DecisionNamesRow, decisionNames, withPeople } from '../decision-names';
import { HAS_FAILURES, OPEN, PEOPLE_UNSEEN } from './tables';

const MAX_LISTED_JOBS = 100;
const DEFAULT_PAGE_SIZE = 100;
const MAX_PAGE_SIZE = 200;

/**
 * Callers append their own WHERE to this head. A reason stored with the job wins as holdReason;
 * without one, a single open, pending task that waits for unseen people supplies theirs. The
 * retryable count unpacks the failed users of the job's tasks and leaves out the codes that a
 * retry cannot help: 12 failures, 5 of them with such a code, give 7.
 */
const jobRecords = `
  SELECT job_id AS jobId, account_user_id AS accountUserId, organization_id AS organizationId,
    subgroup_id AS subgroupId, action, status, COALESCE(hold_reason, (
      SELECT error_code FROM td_bulk_membership_tasks
      WHERE job_id = job.job_id AND ${OPEN} AND status = 'pending' AND error_code = '${PEOPLE_UNSEEN}' LIMIT 1
    )) AS holdReason,
    ${decisionNames('subgroup_id', 'user_ids_json')},
    total_assignments AS totalAssignments, total_tasks AS totalTasks,
    completed_tasks AS completedTasks, succeeded_assignments AS succeededAssignments,
    failed_assignments AS failedAssignments,
    (SELECT count(*) FROM td_bulk_membership_tasks, json_each(failed_users_json) AS failed
     WHERE job_id = job.job_id AND ${HAS_FAILURES} AND failed.value ->> 'errorCode' NOT IN (
       ${nonRetryableMembershipErrorCodes.map((code) => `'${code}'`).join(', ')})) AS retryableFailedAssignments,
    cancelled_assignments AS cancelledAssignments, min_delay_ms AS minDelayMs, max_delay_ms AS maxDelayMs,
    pause_until_ms AS pauseUntilMs, error_message AS errorMessage, created_at_ms AS createdAtMs,
    updated_at_ms AS updatedAtMs, completed_at_ms AS completedAtMs
  FROM td_bulk_membership_jobs AS job`;

type JobRow = Omit<BulkMembershipJobRecord, 'people'> & DecisionNamesRow;

const readJobs = (db: Db, selection: string, ...values: unknown[]): BulkMembershipJobRecord[] =>
  prepared<JobRow>(db, `${jobRecords} ${selection}`)
    .all(...values)
    .map(withPeople);

/**
 * The rowid settles the order of jobs created in the same millisecond, so that the list does not
 * change between two reads.
 */
export const listJobs = (db: Db): BulkMembershipJobRecord[] =>
  readJobs(
    db,
    `WHERE dismissed_at_ms IS NULL ORDER BY created_at_ms DESC, rowid DESC LIMIT ${MAX_LISTED_JOBS}`,
  );

export const getJob = (db: Db, jobId: string): BulkMembershipJobRecord | null =>
  readJobs(db, 'WHERE job_id = ?', jobId)[0] ?? null;

const contains = (column: string) => `fold(${column}) LIKE @pattern ESCAPE '\\'`;

/**
 * The stored failures are searched as raw JSON text, so their error codes and messages match as
 * well as the user ids. The cast is needed because td_users keeps ids as text while the JSON holds
 * numbers.
 */
const matchesSearch = `(${contains('task.chat_id')} OR ${contains('failed_users_json')}
  OR EXISTS (SELECT 1 FROM td_chats WHERE chat_id = task.chat_id AND ${contains('title')})
  OR EXISTS (
    SELECT 1 FROM json_each(failed_users_json) AS failed
    JOIN td_users ON user_id = CAST(failed.value ->> 'userId' AS TEXT)
    WHERE ${['first_name', 'last_name', 'username'].map(contains).join(' OR ')}))`;

type ReportRow = Omit<BulkMembershipTaskRecord, 'failedUsers'> & { failedUsers: string | null };

/** One page of a job's tasks, in the order of their execution. */
export function readReport(db: Db, request: BulkMembershipReportRequest): BulkMembershipJobReport {
  // A search of nothing but spaces becomes empty and adds no filter.
  const search = request.search?.trim();
  const offset = clampLimit(request.offset, 0, Number.MAX_SAFE_INTEGER);
  const limit = clampLimit(request.limit, DEFAULT_PAGE_SIZE, MAX_PAGE_SIZE);
  const values = { jobId: request.jobId, pattern: containsPattern(search ?? ''), offset, limit };
  const filters = [...(request.failuresOnly ? [HAS_FAILURES] : []), ...(search ? [matchesSearch] : [])];
  const matching = `FROM td_bulk_membership_tasks AS task WHERE ${['job_id = @jobId', ...filters].join(' AND ')}`;

  // Without a filter the total stored with the job spares counting its tasks. An unknown job has
  // no such row and gets 0 below.
  const counting =
    filters.length > 0
      ? `SELECT count(*) AS total ${matching}`
      : 'SELECT total_tasks AS total FROM td_bulk_membership_jobs WHERE job_id = @jobId';
  const total = prepared<{ total: number }>(db, counting).get(values)?.total ?? 0;
  const items = prepared<ReportRow>(
    db,
    `SELECT task_id AS taskId, chat_id AS chatId, execution_mode AS executionMode,
       (SELECT title FROM td_chats WHERE chat_id = task.chat_id) AS chatTitle, chunk_index AS chunkIndex,
       logical_count AS logicalCount, success_count AS successCount, failed_users_json AS failedUsers, status,
       attempt_count AS attemptCount, error_message AS errorMessage
     ${matching} ORDER BY chunk_index, chat_id LIMIT @limit OFFSET @offset`,
  )
    .all(values)
    .map((row): BulkMembershipTaskRecord => ({ ...row, failedUsers: JSON.parse(row.failedUsers ?? '[]') }));
  labelUsers(
    db,
    items.flatMap(({ failedUsers }) => failedUsers),
  );
  // With 2 tasks and a limit of 1, offset 0 ends at 1, which is the next offset; offset 1 ends at
  // 2 and gives null. An offset beyond the end gives no items and null too.
  const end = offset + items.length;
  return { items, total, nextOffset: end < total ? end : null };
}

/**
 * Writes the labels into the given objects, which are those inside the report's items. The ids
 * travel as one JSON array, so the statement's text stays the same for one user or thousands.
 */
function labelUsers(db: Db, users: FailedMembershipUser[]): void {
  if (users.length === 0) return;
  const rows = prepared<{ id: string; name: string; username: string | null }>(
    db,
    `SELECT user_id AS id, trim(COALESCE(first_name, '') || ' ' || COALESCE(last_name, '')) AS name, username
     FROM td_users WHERE user_id IN (SELECT value FROM json_each(?))`,
  ).all(JSON.stringify(users.map(({ userId }) => String(userId))));
  // Keys become numbers again to match the userId of the failures. Without a first or last name
  // the username serves, then the bare id.
  const labels = new Map(
    rows.map(({ id, name, username }) => [Number(id), name || (username ? `@${username}` : `User ${id}`)]),
  );
  // Somebody without a row in td_users keeps whatever label the stored failure had, possibly none.
  for (const user of users) {
    if (labels.has(user.userId)) user.userLabel = labels.get(user.userId);
  }
}
