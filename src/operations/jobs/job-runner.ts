/*
 * Runs stored membership jobs for the signed-in account as a self-rescheduling loop. Public calls
 * write to the database in a durable commit, announce the job id and, where work may have
 * appeared, wake the loop. Each pass finds out the account, repairs and prunes stored state, then
 * starts queued tasks until the in-flight limit is reached. A task goes through the executor,
 * which shares this class's send and commit functions, and its end wakes the loop again. The
 * database holds the queue; memory holds just what is in flight, the last known account and the
 * timing.
 */
import { type AccountContext, identityPendingError } from '../../core/account';
import type { Broadcasts } from '../../core/ipc';
import { type Db, durably } from '../../services/sqlite';
import { type Clock, SingleFlight } from '../../shared/concurrency';
import { logEvent } from '../../shared/log-record';
import type {
  BulkMembershipJobInput,
  BulkMembershipJobRecord,
  BulkMembershipJobReport,
} from '../../shared/membership-jobs';
import { checked } from '../../telegram/requests';
import type { TelegramRuntime, WorkspacePeople } from '../../telegram/runtime';
import { getJob, listJobs, readReport } from './job-reads';
import {
  cancelJob,
  dismissJob,
  insertJob,
  makeBulkJobId,
  markWorkflowQueued,
  pauseJob,
  resumeJob,
  retryJobFailures,
} from './job-writes';
import { planJob } from './plan';
import {
  hasWork,
  holdForWorkspaces,
  nextTask,
  pruneJobs,
  type QueuedTask,
  recoverTasks,
  setBackFutureTimes,
  switchAccount,
  unfinishedJobs,
} from './queue';
import { TaskExecutor } from './task-executor';
import type { JobWorkspaces } from './workspaces';

const FIRST_PUMP_MS = 50;
const PUMP_INTERVAL_MS = 750;
const MAX_IN_FLIGHT = 3;
const ACCOUNT_ID_CACHE_MS = 5_000;
const PRUNE_INTERVAL_MS = 60 * 60_000;

export interface BulkMembershipJobRunnerOptions {
  runtime: Pick<TelegramRuntime, 'getClient'>;
  findUnseen: WorkspacePeople['findUnseen'];
  account: AccountContext;
  broadcasts: Pick<Broadcasts, 'sendToAll'>;
  /**
   * Called again for each read and commit, so the runner never keeps a database handle of its own.
   */
  getDb: () => Db;
  clock: Clock;
  /** From 0 up to, but not including, 1. */
  random?: () => number;
}

/** Applies membership decisions at Telegram's pace. Jobs are stored, and go on after a restart. */
export class BulkMembershipJobRunner {
  private readonly executor: TaskExecutor;
  /** The tasks being executed, by their chat: never two in one. */
  private readonly inFlight = new Map<string, string>();
  private readonly accountLookup = new SingleFlight<'me', string | null>();
  private knownAccount: { id: string; checkedAt: number } | null = null;
  /**
   * The account whose leftover tasks have been recovered. Null makes the next pass recover again
   * and also stops it from counting as idle.
   */
  private recoveredAccountId: string | null = null;
  private nextPruneAt = 0;
  private workspaces: JobWorkspaces | null = null;
  private running = false;
  private pumping = false;
  private cancelPump = () => {};

  constructor(private readonly options: BulkMembershipJobRunnerOptions) {
    // Field initialisers run before the constructor body, so send is already set although it is
    // declared further down. The workspaces go in as a function because setWorkspaces can replace
    // them later.
    this.executor = new TaskExecutor({
      ...options,
      send: this.send,
      commit: (work) => this.commit(work),
      workspaces: () => this.workspaces,
      announce: (jobIds) => this.emit(jobIds),
    });
  }

  start(): void {
    if (this.running) return;
    this.running = true;
    // A restart has to recover again; with the old id still here, the first pass could find itself
    // idle and skip it.
    this.recoveredAccountId = null;
    this.schedule(FIRST_PUMP_MS);
  }

  /** Starts no further tasks; requests already sent to Telegram are completed. */
  stop(): void {
    // With this false, schedule does nothing, so a pass or task that ends later cannot set a new
    // timer. Tasks in flight stay in the map, and a later start still counts them.
    this.running = false;
    this.cancelPump();
    this.knownAccount = null;
  }

  /** Sets the source of what the workspaces want now. Without one nothing is sent; null removes it. */
  setWorkspaces(workspaces: JobWorkspaces | null): void {
    this.workspaces = workspaces;
  }

  // ----------------------------------------------------------------------------------------------------- jobs

  /** Queues a job. A workflow has only one job: further calls return the same one. */
  async create(input: BulkMembershipJobInput, workflowId?: string): Promise<BulkMembershipJobRecord> {
    const accountId = await this.accountId();
    // Checked after the await, since the account may have stopped being active in the meantime.
    if (!this.isActive()) throw identityPendingError();
    if (!accountId) throw new Error('Telegram must be authorized before starting this job.');
    const plan = planJob(input);
    const now = this.options.clock.now();
    // A workflow's id gives a fixed job id, which is how a repeated call finds the first job.
    // Nothing is awaited from here to the insert, so two calls cannot both miss it.
    const jobId = workflowId ? `workflow:${workflowId}` : makeBulkJobId('tdjob', now);
    const existing = this.get(jobId);
    if (existing) return existing;

    // Both writes share one commit, so that a workflow is not marked as queued without its job.
    this.commitDurably((db) => {
      if (workflowId) markWorkflowQueued(db, workflowId, accountId, jobId, now);
      insertJob(db, jobId, accountId, plan, now);
    });
    this.emit([jobId]);
    this.schedule(0);
    const job = this.get(jobId);
    if (!job) throw new Error('The membership job could not be persisted.');
    return job;
  }

  /** The newest jobs that the user has not dismissed. */
  list(): BulkMembershipJobRecord[] {
    return this.read(listJobs);
  }

  get(jobId: string): BulkMembershipJobRecord | null {
    return this.read((db) => getJob(db, jobId));
  }

  report(
    jobId: string,
    offset?: number,
    limit?: number,
    failuresOnly?: boolean,
    search?: string,
  ): BulkMembershipJobReport {
    return this.read((db) => readReport(db, { jobId, offset, limit, failuresOnly, search }));
  }

  pause(jobId: string): void {
    this.change(jobId, pauseJob);
  }

  resume(jobId: string): void {
    this.change(jobId, resumeJob);
    this.schedule(0);
  }

  cancel(jobId: string): void {
    this.change(jobId, cancelJob);
    this.schedule(0);
  }

  /** Removes the job from the list; its remaining tasks still run. */
  dismiss(jobId: string): void {
    this.change(jobId, dismissJob);
  }

  retryFailures(jobId: string): void {
    // A falsy result skips both the announcement and the wake-up.
    if (!this.commitDurably((db) => retryJobFailures(db, jobId, this.options.clock.now()))) return;
    this.emit([jobId]);
    this.schedule(0);
  }

  /**
   * The announcement follows the commit, so a write that throws announces nothing.
   */
  private change(jobId: string, write: (db: Db, jobId: string, now: number) => void): void {
    this.commitDurably((db) => write(db, jobId, this.options.clock.now()));
    this.emit([jobId]);
  }

  // ----------------------------------------------------------------------------------------------------- pump

  private schedule(delayMs: number): void {
    if (!this.running) return;
    // Replaces the pending timer, so there is at most one and the latest call decides the delay.
    this.cancelPump();
    this.cancelPump = this.options.clock.after(delayMs, () => void this.pump());
  }

  private async pump(): Promise<void> {
    // Passes never overlap. Work added while one awaits the account is still found, because that
    // pass reads the queue afterwards.
    if (this.pumping) return;
    this.pumping = true;
    let pauseMs = PUMP_INTERVAL_MS;
    try {
      if (!this.isActive()) return;
      if (this.isIdle()) {
        pauseMs = this.nextPruneAt - this.options.clock.now(); // whoever adds work calls earlier
        return;
      }
      const accountId = await this.accountId();
      // stop or an account change may have happened during the await, so both conditions are
      // tested again before anything is written.
      if (!accountId || !this.running || !this.isActive()) return;
      this.tidyUp(accountId);
      while (this.inFlight.size < MAX_IN_FLIGHT) {
        const now = this.options.clock.now();
        const task = this.read((db) => nextTask(db, accountId, [...this.inFlight.keys()], now));
        if (!task) break;
        // execute enters the chat in the map before its first await, so the next turn of the loop
        // already sees it. With two tasks in flight, one more is started, the size becomes 3 and
        // the loop ends.
        void this.options.account.taskDrain.track(this.execute(task));
      }
    } catch (error) {
      logEvent('error', 'membership_job.pump_failed', { error }); // the next pump tries again
    } finally {
      this.pumping = false;
      this.schedule(pauseMs);
    }
  }

  /** Whether there is nothing to do, which saves asking Telegram who is signed in. */
  private isIdle(): boolean {
    const isSettled = this.recoveredAccountId !== null && this.options.clock.now() < this.nextPruneAt;
    return isSettled && !this.read(hasWork);
  }

  /** Resumes what an earlier run left unfinished, and deletes jobs that finished long ago. */
  private tidyUp(accountId: string): void {
    const now = this.options.clock.now();
    const isRecoveryDue = accountId !== this.recoveredAccountId;
    // The prune time may stem from another account, so a newly recovered account is pruned at
    // once.
    const isPruningDue = isRecoveryDue || now >= this.nextPruneAt;
    const changed = this.commit((db) => {
      if (isRecoveryDue) setBackFutureTimes(db, accountId, now);
      const recovered = isRecoveryDue
        ? recoverTasks(db, accountId, new Set(this.inFlight.values()), now)
        : [];
      if (isPruningDue) pruneJobs(db, accountId, now);
      const switched = switchAccount(db, accountId, now);
      // With no workspaces set, the optional call gives undefined, so every unfinished job counts
      // as waiting.
      const waiting = unfinishedJobs(db, accountId).filter((job) => !this.workspaces?.isCurrent(job));
      const waitingIds = waiting.map(({ jobId }) => jobId);
      return [...recovered, ...switched, ...holdForWorkspaces(db, accountId, waitingIds)];
    });
    // Set after the commit: if it throws, recovery and pruning stay due and the next pass repeats
    // them.
    this.recoveredAccountId = accountId;
    if (isPruningDue) this.nextPruneAt = now + PRUNE_INTERVAL_MS;
    this.emit(changed);
  }

  private async execute(task: QueuedTask): Promise<void> {
    this.inFlight.set(task.chatId, task.taskId);
    try {
      this.emit(await this.executor.execute(task));
    } catch (error) {
      logEvent('error', 'membership_job.task_not_recorded', { error });
      this.recoveredAccountId = null; // the task may still count as running
    } finally {
      // The chat must be released before the wake-up, or its next task would still be excluded.
      this.inFlight.delete(task.chatId);
      this.schedule(0);
    }
  }

  // --------------------------------------------------------------------------------------------------- ground

  /** The user as whom Telegram is signed in, or null. Callers continue in the order of their calls. */
  private accountId(): Promise<string | null> {
    return this.accountLookup.run('me', async () => {
      const { clock, runtime } = this.options;
      const known = this.knownAccount;
      // An id checked at 10,000 ms is reused up to 14,999 and asked for again at 15,000. Without a
      // client the cached id is not used.
      if (known && runtime.getClient() && clock.now() - known.checkedAt < ACCOUNT_ID_CACHE_MS)
        return known.id;
      const me = await this.send('getMe').catch(() => null); // not signed in: the jobs wait
      // A failed lookup stores null, so failure is not cached and the next call asks again.
      this.knownAccount = me && { id: String(me.id), checkedAt: clock.now() };
      return this.knownAccount?.id ?? null;
    });
  }

  /**
   * Looks up the client on every request, so a replaced client is picked up. The method name comes
   * after the spread so that no field can override it.
   */
  private readonly send = checked(async (method, fields) => {
    const client = this.options.runtime.getClient();
    if (!client) throw new Error('TDLIB_NOT_AUTHORIZED');
    return client.invoke({ ...fields, _: method });
  });

  private isActive(): boolean {
    return this.options.account.accountLifecycle.isAccountActive();
  }

  private read<T>(work: (db: Db) => T): T {
    return this.options.account.accountStore.read(this.options.getDb(), work);
  }

  private commit<T>(work: (db: Db) => T): T {
    return this.options.account.accountStore.commit(this.options.getDb(), work);
  }

  /** For the user's decisions, which must survive a power cut. */
  private commitDurably<T>(work: (db: Db) => T): T {
    return durably(this.options.getDb(), () => this.commit(work));
  }

  private emit(jobIds: readonly string[]): void {
    // The set drops repeats: a job both recovered and held in one pass is announced once. Only the
    // id is sent, so receivers have to read the job themselves.
    for (const jobId of new Set(jobIds)) {
      this.options.broadcasts.sendToAll('td:bulkMembershipJobsChanged', { jobId });
    }
  }
}
