/**
 * A task and the ways in which it changes, without I/O. Each user planned for a task is, at any time, exactly one of:
 * done (`successCount`), failed (`failedUsers`), waiting (`userIds` of an open task), or else cancelled.
 */
import type {
  BulkMembershipTaskRecord,
  FailedMembershipUser,
  MembershipExecutionMode,
} from '../../shared/membership-jobs';

export interface Task {
  taskId: string;
  jobId: string;
  chatId: string;
  chunkIndex: number;
  executionMode: MembershipExecutionMode;
  /** Who waits while the task is open; afterwards, whom its last attempt named. */
  userIds: number[];
  successCount: number;
  failedUsers: FailedMembershipUser[];
  status: BulkMembershipTaskRecord['status'];
  attemptCount: number;
  nextAttemptAtMs: number;
  errorCode: string | null;
  errorMessage: string | null;
  startedAtMs: number | null;
  completedAtMs: number | null;
  /** Under which the workspace knew the chat, where the task has moved to the supergroup that it became. */
  managedChatId: string | null;
  /** Whether the job has been cancelled: nothing waits in it any more. */
  isJobCancelled: boolean;
}

type Failure = Pick<FailedMembershipUser, 'errorCode' | 'errorMessage'>;

/** How one request to Telegram ended. */
export type AttemptResult =
  /** Telegram did it, for all but those refused. */
  | { kind: 'done'; refused: FailedMembershipUser[] }
  | ({ kind: 'failed' } & Failure)
  | { kind: 'transient'; errorMessage: string; retryAtMs: number }
  /** Telegram has said that the account must stop: the request counts for nothing. */
  | { kind: 'halted' }
  /** Telegram refused a slice because of somebody in it. */
  | { kind: 'split' };

const noError = { errorCode: null, errorMessage: null };
const reopened = { ...noError, status: 'pending', nextAttemptAtMs: 0, completedAtMs: null } as const;

const isOpen = ({ status }: Task): boolean => status === 'pending' || status === 'running';

/** Whom the task's next request names. */
export function nextUsers({ executionMode, userIds }: Task): number[] {
  return executionMode === 'single' ? userIds.slice(0, 1) : userIds;
}

export function started(task: Task, now: number): Task {
  return { ...task, status: 'running', attemptCount: task.attemptCount + 1, startedAtMs: now };
}

export function cancelled(task: Task, now: number): Task {
  return { ...task, status: 'cancelled', completedAtMs: now };
}

/** The task after a request that named `sent`. It may have lost or gained users while the request was under way. */
export function afterAttempt(task: Task, sent: number[], result: AttemptResult, now: number): Task {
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
    // Somebody who was withdrawn meanwhile must not come back as a failure to retry.
    failedUsers: [...task.failedUsers, ...failed.filter(({ userId }) => task.userIds.includes(userId))],
  };
  const rest = task.userIds.filter((userId) => !sent.includes(userId));
  if (rest.length > 0) return waiting({ ...counted, userIds: rest, attemptCount: 0 }, now);
  const ended = { ...counted, ...noError, completedAtMs: now };
  return failure ? { ...ended, ...failure, status: 'failed' } : { ...ended, status: 'completed' };
}

/** The task back in the queue, unless nobody is left in it or its job has been cancelled. */
export function waiting(task: Task, now: number): Task {
  const isWanted = task.userIds.length > 0 && !task.isJobCancelled;
  return isWanted ? { ...task, ...reopened } : cancelled(task, now);
}

/** The task with its failed users waiting again. */
export function retried(task: Task): Task {
  const failedIds = task.failedUsers.map(({ userId }) => userId);
  if (isOpen(task)) return { ...task, userIds: [...task.userIds, ...failedIds], failedUsers: [] };
  return { ...task, ...reopened, userIds: failedIds, failedUsers: [], attemptCount: 0 };
}

/** The task without these users, who thereby count as cancelled; the very same task when it has none of them. */
export function withdrawn(task: Task, users: ReadonlySet<number>, now: number): Task {
  const userIds = isOpen(task) ? task.userIds.filter((userId) => !users.has(userId)) : task.userIds;
  const failedUsers = task.failedUsers.filter(({ userId }) => !users.has(userId));
  if (userIds.length === task.userIds.length && failedUsers.length === task.failedUsers.length) return task;
  const rest = { ...task, userIds, failedUsers };
  // A running task is left to its answer.
  const isEmpty =
    task.status === 'pending' ? userIds.length === 0 : task.status === 'failed' && !failedUsers[0];
  return isEmpty ? cancelled({ ...rest, ...noError }, now) : rest;
}

/** The task in the supergroup that its basic group has become. */
export function moved(task: Task, chatId: string, now: number): Task {
  const managedChatId = task.managedChatId ?? task.chatId;
  return waiting({ ...task, chatId, managedChatId, executionMode: 'bulk', startedAtMs: null }, now);
}
