/**
 * A task and its transitions, without I/O. Each user planned for a task is, at any time, exactly one of: done
 * (`successCount`), failed (`failedUsers`), waiting (`userIds` of an open task), or else cancelled.
 */
import {
  type BulkMembershipTaskRecord,
  type FailedMembershipUser,
  isRetryableMembershipFailure,
  type MembershipExecutionMode,
} from '../../shared/membership-jobs';

export interface Task {
  taskId: string;
  jobId: string;
  chatId: string;
  chunkIndex: number;
  executionMode: MembershipExecutionMode;
  /** The waiting users while the task is open; afterwards, the users of its last attempt. */
  userIds: number[];
  successCount: number;
  failedUsers: FailedMembershipUser[];
  status: BulkMembershipTaskRecord['status'];
  /** Since the user's last retry. */
  attemptCount: number;
  nextAttemptAtMs: number;
  errorCode: string | null;
  errorMessage: string | null;
  /** When the first request was sent whose outcome is not on record. */
  startedAtMs: number | null;
  completedAtMs: number | null;
  /**
   * The id under which the workspace knew the chat, if the task has moved to the supergroup that replaced it.
   */
  managedChatId: string | null;
  /** Whether the job has been cancelled, so that no users wait in it any more. */
  isJobCancelled: boolean;
}

type Failure = Pick<FailedMembershipUser, 'errorCode' | 'errorMessage'>;

export type FailedAttempt = { kind: 'failed'; isUncertain: boolean } & Failure;

/** How one request to Telegram ended. */
export type AttemptResult =
  /** Telegram made the change for all but the refused users. */
  | { kind: 'done'; refused: FailedMembershipUser[] }
  | FailedAttempt
  /** `isUncertain`: Telegram may have made the change nevertheless. */
  | { kind: 'transient'; errorMessage: string; retryAtMs: number; isUncertain: boolean }
  /** Telegram was not asked, or has restricted the account: this doesn't count as an attempt. */
  | { kind: 'halted' }
  /** Telegram refused a slice because of one of its users. */
  | { kind: 'split' };

const noError = { errorCode: null, errorMessage: null };
const reopened = { ...noError, status: 'pending', nextAttemptAtMs: 0, completedAtMs: null } as const;

const isOpen = ({ status }: Task): boolean => status === 'pending' || status === 'running';

/** The users of the task's next request, which leaves out those who have to wait. */
export function nextUsers({ executionMode, userIds }: Task, waiting: ReadonlySet<number>): number[] {
  const ready = userIds.filter((userId) => !waiting.has(userId));
  return executionMode === 'single' ? ready.slice(0, 1) : ready;
}

export function started(task: Task, now: number): Task {
  return {
    ...task,
    status: 'running',
    attemptCount: task.attemptCount + 1,
    startedAtMs: task.startedAtMs ?? now,
  };
}

export function cancelled(task: Task, now: number): Task {
  return { ...task, status: 'cancelled', completedAtMs: now };
}

/** The task after a request for the users `sent`. Users may have been removed or added during the request. */
export function afterAttempt(before: Task, sent: number[], result: AttemptResult, now: number): Task {
  const isUncertain = 'isUncertain' in result && result.isUncertain;
  const task = isUncertain ? before : { ...before, startedAtMs: null };
  if (result.kind === 'split') return waiting({ ...task, executionMode: 'single', attemptCount: 0 }, now);
  if (result.kind === 'halted') return waiting({ ...task, attemptCount: task.attemptCount - 1 }, now);
  if (result.kind === 'transient') {
    const { errorMessage, retryAtMs } = result;
    return { ...waiting(task, now), errorCode: 'transient', errorMessage, nextAttemptAtMs: retryAtMs };
  }
  const failure = result.kind === 'failed' && {
    errorCode: result.errorCode,
    errorMessage: result.errorMessage,
  };
  const refused = result.kind === 'done' ? result.refused : [];
  const failed = failure ? sent.map((userId) => ({ userId, ...failure })) : refused;
  const counted: Task = {
    ...task,
    successCount: task.successCount + sent.length - failed.length,
    // Users who were withdrawn meanwhile must not return as failures that can be retried.
    failedUsers: [...task.failedUsers, ...failed.filter(({ userId }) => task.userIds.includes(userId))],
  };
  const rest = task.userIds.filter((userId) => !sent.includes(userId));
  if (rest.length > 0) return waiting({ ...counted, userIds: rest, attemptCount: 0 }, now);
  const ended = { ...counted, ...noError, completedAtMs: now };
  return failure ? { ...ended, ...failure, status: 'failed' } : { ...ended, status: 'completed' };
}

/**
 * The task back in the queue, unless it has no users left or its job has been cancelled. Even then it waits until the
 * outcome of its request is known.
 */
export function waiting(task: Task, now: number): Task {
  const isWanted = task.userIds.length > 0 && (!task.isJobCancelled || task.startedAtMs !== null);
  return isWanted ? { ...task, ...reopened } : cancelled(task, now);
}

const mayRetry = ({ errorCode }: FailedMembershipUser) => isRetryableMembershipFailure(errorCode);

export const isRetryable = ({ failedUsers }: Task): boolean => failedUsers.some(mayRetry);

/** The task with those of its failed users waiting again for whom another attempt can help. */
export function retried(task: Task): Task {
  const userIds = task.failedUsers.filter(mayRetry).map(({ userId }) => userId);
  const failedUsers = task.failedUsers.filter((user) => !mayRetry(user));
  if (isOpen(task)) return { ...task, userIds: [...task.userIds, ...userIds], failedUsers };
  return { ...task, ...reopened, userIds, failedUsers, attemptCount: 0 };
}

/** The task without these users, who count as cancelled; the same object if it has none of them. */
export function withdrawn(task: Task, users: ReadonlySet<number>, now: number): Task {
  const userIds = isOpen(task) ? task.userIds.filter((userId) => !users.has(userId)) : task.userIds;
  const failedUsers = task.failedUsers.filter(({ userId }) => !users.has(userId));
  if (userIds.length === task.userIds.length && failedUsers.length === task.failedUsers.length) return task;
  const rest = { ...task, userIds, failedUsers };
  // A running task ends with its answer.
  const isEmpty =
    task.status === 'pending' ? userIds.length === 0 : task.status === 'failed' && !failedUsers[0];
  return isEmpty ? cancelled({ ...rest, ...noError }, now) : rest;
}

/** The task in the supergroup that replaced its basic group. */
export function moved(task: Task, chatId: string, now: number): Task {
  const managedChatId = task.managedChatId ?? task.chatId;
  return waiting({ ...task, chatId, managedChatId, executionMode: 'bulk', startedAtMs: null }, now);
}
