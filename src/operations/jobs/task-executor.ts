import type { AccountContext } from '../../core/account';
import type { Db } from '../../services/sqlite';
import { backoffMs, type Clock, delay } from '../../shared/concurrency';
import { logEvent } from '../../shared/log-record';
import type { FailedMembershipUser } from '../../shared/membership-jobs';
import {
  concernsUser,
  floodWaitDelayMs,
  isTransientTelegramError,
  telegramFailure,
} from '../../shared/telegram-failures';
import type { SendRequest } from '../../telegram/requests';
import type { WorkspacePeople } from '../../telegram/runtime';
import { randomIntBetween } from '../ids';
import { classifyMembershipError, membershipErrorText, OUTCOME_UNKNOWN } from './errors';
import {
  finishAttempt,
  haltJobs,
  holdJobUntil,
  moveTasks,
  type QueuedTask,
  setAsideUnseen,
  startTask,
} from './queue';
import { findSettled, resolveUpgradedChatId, sendMembershipChange } from './requests';
import { readTask } from './tables';
import { type AttemptResult, type FailedAttempt, nextUsers, type Task } from './task';
import type { JobWorkspaces } from './workspaces';

const MAX_ATTEMPTS = 3;
const FIRST_BACKOFF_MS = 500;
/** Until it is seen again whether Telegram's library has got to know a task's users. */
const UNSEEN_PAUSE_MS = 5_000;
const MAX_BACKOFF_MS = 8_000;

/** Whether Telegram may have made the change nevertheless. */
const isAnswerLost = (error: unknown) => isTransientTelegramError(error) && floodWaitDelayMs(error) === null;

const noChangeNeeded = { add: 'already_member', remove: 'not_member' };

export interface TaskExecutorOptions {
  account: AccountContext;
  send: SendRequest;
  commit<T>(work: (db: Db) => T): T;
  findUnseen: WorkspacePeople['findUnseen'];
  /** Null while no workspaces are served. */
  workspaces(): JobWorkspaces | null;
  /** Tells the page that these jobs have changed. */
  announce(jobIds: readonly string[]): void;
  clock: Clock;
  random?: () => number;
}

/** Makes one attempt at a task, after the pause between requests that all jobs share. */
export class TaskExecutor {
  private nextLaunchAt = 0;
  /** Before this time a request would follow the last one too closely. */
  private nextRequestAt = 0;
  /** The jobs of which the page knows that they wait for people. */
  private readonly waitingJobs = new Set<string>();

  constructor(private readonly options: TaskExecutorOptions) {}

  /**
   * Returns the ids of the jobs that changed. Nothing is written after a sign-out: the task stays marked as
   * running, and is recovered at the next start.
   */
  async execute(queued: QueuedTask): Promise<string[]> {
    const { account, clock, commit, findUnseen, send } = this.options;
    const signal = account.taskDrain.getSignal() ?? undefined;
    const now = clock.now();
    const unseen = commit((db) => setAsideUnseen(db, queued, findUnseen, now + UNSEEN_PAUSE_MS, now));
    if (!unseen) return this.noteWaiting(queued.jobId);
    const waitMs = this.reserveTurn(queued);
    if (waitMs > 0) await delay(clock, waitMs, signal);
    if (signal?.aborted || !this.isActive()) return [];
    const planned = commit((db) => readTask(db, queued.taskId));
    const workspaces = this.options.workspaces();
    if (planned?.status !== 'pending' || !workspaces) return [queued.jobId];
    // Looks up all users of the task: the lost request may have named others than the next one.
    const [settled] = await Promise.allSettled([
      findSettled(send, queued.action, planned, planned.userIds, clock),
    ]);
    if (planned.isJobCancelled) return this.endCancelled(queued, planned, settled);
    let isKnown: boolean;
    do {
      const earlyMs = this.nextRequestAt - clock.now();
      if (earlyMs > 0) await delay(clock, earlyMs, signal);
      if (signal?.aborted || !this.isActive()) return [];
      // Last, so that nobody's decision comes between this and the request.
      isKnown = await workspaces.refresh(queued, planned);
    } while (isKnown && clock.now() < this.nextRequestAt); // another task was faster
    if (!this.isActive()) return [];
    const task = isKnown && commit((db) => startTask(db, queued, workspaces, unseen, clock.now()));
    if (!task) return [queued.jobId];
    this.nextRequestAt = clock.now() + queued.minDelayMs;
    this.waitingJobs.delete(queued.jobId);
    if (queued.isJobQueued) this.options.announce([queued.jobId]);

    let sent = nextUsers(task, unseen);
    let refused: FailedMembershipUser[] = [];
    try {
      if (settled.status === 'rejected') throw settled.reason;
      // Recorded alone, so that whatever happens to the others' request, these are not sent again.
      const done = task.userIds.filter((userId) => settled.value.includes(userId));
      if (done.length > 0) sent = done;
      else refused = await sendMembershipChange(send, queued.action, task, sent);
    } catch (error) {
      const isUncertain = settled.status === 'rejected' ? planned.startedAtMs !== null : isAnswerLost(error);
      return this.settleFailure(error, queued, task, sent, isUncertain);
    }
    return this.finish(queued, sent, { kind: 'done', refused });
  }

  /** Returns the job if the page has yet to be told; its tasks look for their people again and again. */
  private noteWaiting(jobId: string): string[] {
    if (this.waitingJobs.has(jobId)) return [];
    this.waitingJobs.add(jobId);
    return [jobId];
  }

  /** Records whom the lost request of a cancelled job has changed. */
  private endCancelled(
    queued: QueuedTask,
    { userIds }: Task,
    settled: PromiseSettledResult<number[]>,
  ): string[] {
    if (settled.status === 'fulfilled') {
      return this.finish(queued, settled.value, { kind: 'done', refused: [] });
    }
    const error: unknown = settled.reason;
    if (!isTransientTelegramError(error)) {
      return this.finish(queued, userIds, { kind: 'failed', ...OUTCOME_UNKNOWN, isUncertain: true });
    }
    const retryAtMs = this.options.clock.now() + (floodWaitDelayMs(error) ?? MAX_BACKOFF_MS);
    const errorMessage = membershipErrorText(error);
    return this.finish(queued, [], { kind: 'transient', errorMessage, retryAtMs, isUncertain: true });
  }

  private async settleFailure(
    error: unknown,
    queued: QueuedTask,
    task: Task,
    sent: number[],
    isUncertain: boolean,
  ): Promise<string[]> {
    const { clock, commit } = this.options;
    const failure = telegramFailure(error);
    if (failure === 'account_restricted' && queued.action === 'add') return this.halt(queued, sent);
    const replacement =
      this.isActive() && failure === 'chat_unavailable' ? await this.findReplacement(queued) : null;
    if (!this.isActive()) return [];
    if (replacement) {
      commit((db) => moveTasks(db, queued, replacement, clock.now()));
      return [queued.jobId];
    }
    const floodWaitMs = floodWaitDelayMs(error);
    if (floodWaitMs) commit((db) => holdJobUntil(db, queued.jobId, clock.now() + floodWaitMs, clock.now()));
    const result = this.judgeFailure(error, queued, task, sent, isUncertain);
    const isLast = result.kind === 'failed' && result.isUncertain;
    return this.finish(queued, sent, isLast ? await this.lookUp(queued, task, sent, result) : result);
  }

  /** Returns what became of the last attempt, whose answer was lost. */
  private async lookUp(
    { action }: QueuedTask,
    task: Task,
    sent: number[],
    failure: FailedAttempt,
  ): Promise<AttemptResult> {
    const { clock, send } = this.options;
    try {
      const done = await findSettled(send, action, task, sent, clock);
      if (done.length === 0) return { ...failure, isUncertain: false };
      const { errorCode, errorMessage } = failure;
      const others = sent.filter((userId) => !done.includes(userId));
      return { kind: 'done', refused: others.map((userId) => ({ userId, errorCode, errorMessage })) };
    } catch {
      return { ...failure, ...OUTCOME_UNKNOWN };
    }
  }

  private finish({ jobId, taskId }: QueuedTask, sent: number[], result: AttemptResult): string[] {
    const { clock, commit } = this.options;
    if (!this.isActive()) return [];
    commit((db) => finishAttempt(db, taskId, sent, result, clock.now()));
    return [jobId];
  }

  private halt({ jobId, taskId }: QueuedTask, sent: number[]): string[] {
    const { clock, commit } = this.options;
    if (!this.isActive()) return [];
    return commit((db) => {
      finishAttempt(db, taskId, sent, { kind: 'halted' }, clock.now());
      return haltJobs(db, jobId, clock.now());
    });
  }

  private isActive(): boolean {
    return this.options.account.accountLifecycle.isAccountActive();
  }

  /** Returns how long the task must wait, in milliseconds. */
  private reserveTurn({ minDelayMs, maxDelayMs }: QueuedTask): number {
    const now = this.options.clock.now();
    const launchAt = Math.max(now, this.nextLaunchAt);
    this.nextLaunchAt = launchAt + randomIntBetween(minDelayMs, maxDelayMs, this.options.random);
    return launchAt - now;
  }

  private judgeFailure(
    error: unknown,
    { action }: QueuedTask,
    task: Task,
    sent: number[],
    isUncertain: boolean,
  ): AttemptResult {
    const isTransient = isTransientTelegramError(error);
    // An answer that concerns one person, even that they are a member already, says nothing about the others.
    if (sent.length > 1 && !isTransient && concernsUser(error)) return { kind: 'split' };
    if (telegramFailure(error) === noChangeNeeded[action]) return { kind: 'done', refused: [] };
    if (isTransient && task.attemptCount < MAX_ATTEMPTS) {
      const pauseMs =
        floodWaitDelayMs(error) ?? backoffMs(task.attemptCount, FIRST_BACKOFF_MS, MAX_BACKOFF_MS);
      const retryAtMs = this.options.clock.now() + pauseMs;
      return { kind: 'transient', errorMessage: membershipErrorText(error), retryAtMs, isUncertain };
    }
    const { code, message } = classifyMembershipError(error);
    return { kind: 'failed', errorCode: code, errorMessage: message, isUncertain };
  }

  private async findReplacement({ organizationId, chatId }: QueuedTask): Promise<string | null> {
    const { send, workspaces } = this.options;
    const askWorkspace = () =>
      workspaces()
        ?.findReplacement(organizationId, chatId)
        .catch((error) => {
          logEvent('warn', 'membership_job.redirect_failed', { error }); // the task fails with the chat's error
          return null;
        });
    const replacement = (await resolveUpgradedChatId(send, chatId)) ?? (await askWorkspace()) ?? null;
    return replacement === chatId ? null : replacement;
  }
}
