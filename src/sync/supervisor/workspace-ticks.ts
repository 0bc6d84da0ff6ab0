import { codedError } from '../../shared/coded-error';
import { type Clock, CoalescingTimer } from '../../shared/concurrency';
import { errorName } from '../../shared/error-text';
import type { ActivityMode } from '../../shared/graphql';
import { logEvent } from '../../shared/log-record';
import type { ActivityFetcher } from '../caches/activity-fetcher';
import {
  classifySyncError,
  extractGraphqlErrorInfo,
  isTransientSyncError,
  type SyncErrorCode,
} from '../graphql/classify-error';
import type { DatabaseCheck } from '../integrity/database-check';
import { retryDelayMs } from '../retry-delay';
import { every } from '../timers';
import type { Activation } from './active-org';
import type { ContactPart, ContactSync } from './contact-sync';
import { FailureStreak } from './failure-streak';
import type { ProjectionLock } from './projection-lock';
import type { SyncSession } from './session';
import { TickSlot } from './tick-slot';
import { TokenProviderDiagnostics } from './token-provider-diagnostics';
import { WorkspaceAudit, type WorkspaceAuditServices } from './workspace-audit';

const PERIODIC_TICK_MS = 45_000;
/** Gathers what arrives in a burst into one tick. */
const BURST_DELAY_MS = 75;

const repairingCodes: ReadonlySet<SyncErrorCode> = new Set(['CURSOR_TOO_OLD', 'SQLITE', 'SNAPSHOT_EXPIRED']);

/** Whether the workspace has to be loaded again after the failure; every other one leaves it degraded. */
export const needsReload = (code: SyncErrorCode): boolean => repairingCodes.has(code);

/** After these, trying again helps only once something else has changed. */
const waitingCodes: ReadonlySet<SyncErrorCode> = new Set([
  'NO_AUTH_TOKEN',
  'UNAUTHORIZED',
  'CLIENT_UNAVAILABLE',
  'OFFLINE',
]);
const MIN_REPAIR_DELAY_MS = 500;
const MIN_RETRY_DELAY_MS = 250;
/** A timer may fire a moment early; the pass would find that its time has not come, and do nothing. */
const TIMER_SLACK_MS = 50;

export interface PassOutcome {
  /** Whether everything that the backend knew is applied. */
  didSync: boolean;
  error?: unknown;
}

export interface WorkspaceTickServices extends WorkspaceAuditServices {
  session: SyncSession;
  /** Held while contacts are written. */
  contactLock: ProjectionLock;
  isProviderReady(): boolean;
  /** Waits for a list of workspaces that is being loaded, if any. */
  settleWorkspaceList(): Promise<void>;
  /** Null in a program without contacts. */
  contactSync: ContactSync | null;
  activity: ActivityFetcher;
  checkDatabase(): DatabaseCheck;
  clock: Clock;
}

/**
 * Brings the open workspace up to date again and again: at a steady pace, when something asks for it, and after a
 * failure with growing pauses. One tick runs at a time.
 */
export class WorkspaceTicks {
  private readonly slot = new TickSlot<Activation>(
    (activation) => this.runTick(activation),
    ({ token }) => !token.cancelled,
  );
  /** Loading many contacts takes a while, in which the workspace's own changes must not wait. */
  private readonly contactSlot = new TickSlot<Activation>(
    (activation) => this.services.contactLock.run(() => this.runContacts(activation)),
    ({ token }) => !token.cancelled,
  );
  private contactsSettled = Promise.resolve();
  private readonly audit: WorkspaceAudit;
  private readonly burst: CoalescingTimer;
  private readonly scheduled = new Set<() => void>();
  private cancelPeriodic: (() => void) | null = null;
  private cancelContactRetry: (() => void) | null = null;
  /** Failed ticks of the open workspace, and failures of its contacts, in a row. */
  private failureCount = 0;
  private contactFailureCount = 0;
  private readonly transientFailures = new FailureStreak();
  private readonly tokenProviderDiagnostics = new TokenProviderDiagnostics();
  private waitingForTokenProvider = false;

  constructor(private readonly services: WorkspaceTickServices) {
    this.audit = new WorkspaceAudit(services, (orgId, delayMs) => this.scheduleTick(orgId, delayMs));
    this.burst = new CoalescingTimer(services.clock, BURST_DELAY_MS, () => this.tickOpenWorkspace());
  }

  /** Whether the open workspace is checked at a steady pace. */
  get isRunning(): boolean {
    return this.cancelPeriodic !== null;
  }

  /** Begins the steady pace for a workspace that was just opened. */
  start(): void {
    this.failureCount = 0;
    this.clearContactRetry();
    this.stopPeriodic();
    this.startPeriodic();
  }

  /** Ends every timer; a tick under way goes on. */
  stop(): void {
    this.stopPeriodic();
    this.clearContactRetry();
    this.burst.cancel();
    for (const cancel of this.scheduled) cancel();
    this.scheduled.clear();
  }

  /**
   * Runs a tick, or lets it wait for the one that runs; resolves once the contacts are up to date too. Failures of the
   * sync end in the workspace's state; only an account that stopped being active fails the tick.
   */
  async tick(activation: Activation): Promise<void> {
    if (!this.services.session.isOnline) return;
    await this.slot.run(activation);
    await this.contactsSettled;
  }

  /** A tick of the workspace after a while, if it is open then. */
  scheduleTick(orgId: string, delayMs: number): void {
    this.schedule(delayMs, () => this.tickInBackground(orgId));
  }

  /** A tick of the open workspace soon, one for a whole burst of calls. */
  scheduleBurstTick(): void {
    this.burst.schedule();
  }

  /** A window gives out tokens again. */
  onProviderReady(): void {
    const { active, session } = this.services;
    this.tokenProviderDiagnostics.onProviderReady();
    if (!this.waitingForTokenProvider || !session.isOnline) return;
    this.waitingForTokenProvider = false;
    if (active.current) this.scheduleTick(active.current.orgId, 0);
  }

  async fetchActivity(orgId: string, mode: ActivityMode = 'sync', cursor?: string): Promise<void> {
    const { activity, active, session, accountLifecycle } = this.services;
    const { telegramUserId } = session;
    const activation = active.activationOf(orgId);
    if (!telegramUserId || !activation) return;
    const isSameSession = session.begin();
    const isCurrent = () =>
      isSameSession() && active.isLive(activation) && accountLifecycle.isAccountActive();
    await activity.run(telegramUserId, orgId, isCurrent, mode, cursor);
  }

  /** Calls back once unless everything is stopped first; the returned function cancels it. */
  private schedule(delayMs: number, callback: () => void): () => void {
    if (!this.services.session.isOnline) return () => {};
    const cancelTimer = this.services.clock.after(delayMs, () => {
      this.scheduled.delete(cancel);
      callback();
    });
    const cancel = () => {
      this.scheduled.delete(cancel);
      cancelTimer();
    };
    this.scheduled.add(cancel);
    return cancel;
  }

  private startPeriodic(): void {
    if (this.cancelPeriodic || !this.services.session.isOnline) return;
    this.cancelPeriodic = every(this.services.clock, PERIODIC_TICK_MS, () => this.tickOpenWorkspace());
  }

  private stopPeriodic(): void {
    this.cancelPeriodic?.();
    this.cancelPeriodic = null;
  }

  private tickOpenWorkspace(): void {
    const { current } = this.services.active;
    if (current) this.tickInBackground(current.orgId);
  }

  private tickInBackground(orgId: string): void {
    const activation = this.services.active.activationOf(orgId);
    if (!activation) return;
    this.tick(activation).catch((error) => {
      // No caller waits for this tick, and a signed-out account needs none.
      logEvent('debug', 'sync.tick_refused', { code: (error as { code?: string }).code });
    });
  }

  /** Takes the open workspace to the backend's newest change. A failure is stored in the workspace's state, and returned. */
  pass(activation: Activation, isQuiet = false): Promise<PassOutcome> {
    const { reporter, lock, stateMachine, active } = this.services;
    return lock.run(async () => {
      try {
        const pass = () => stateMachine.tickOnce({ ...activation, isActiveOrg: active.isActiveOrg, isQuiet });
        return await reporter.span('sync_tick', 'sync.tick', pass);
      } catch (error) {
        // Still under the lock: stored any later, the failure would replace a repair that waits for it.
        this.onPassFailed(activation, error);
        return { didSync: false, error };
      }
    });
  }

  private async runTick(activation: Activation): Promise<void> {
    const { session, syncStateRepo } = this.services;
    const { orgId } = activation;
    if (!session.isOnline) return;
    const { didSync, error } = await this.pass(activation);
    if (error !== undefined) return;
    this.contactsSettled = this.contactSlot.run(activation);
    this.fetchActivity(orgId).catch((error) => logEvent('warn', 'sync.activity_failed', { error }));
    this.transientFailures.reset();
    this.waitingForTokenProvider = false;
    if (!didSync) return;
    this.failureCount = 0;
    if (!this.services.active.isLive(activation)) return;
    this.startPeriodic();
    const state = syncStateRepo.get(orgId);
    if (state?.status !== 'SYNCED' || !state.cursor) return;
    // The workspace's own record comes with the list; audited before that, it would spend a repair in vain.
    this.services
      .settleWorkspaceList()
      .then(() => this.audit.run(activation))
      .catch((error) => logEvent('warn', 'sync.audit_not_recorded', { error }));
  }

  /** Outside of any tick, which leaves the contacts out when anything before them has failed. */
  async refreshContacts(orgId: string, part: ContactPart): Promise<void> {
    const { active, contactLock, contactSync, session } = this.services;
    const activation = active.activationOf(orgId);
    const viewerId = session.telegramUserId;
    if (!activation || !contactSync || !viewerId || !session.isOnline) throw codedError('OFFLINE');
    try {
      await contactLock.run(() =>
        contactSync.refresh(part, orgId, viewerId, activation.token, active.isActiveOrg),
      );
    } catch (error) {
      this.scheduleContactRetry(activation, error); // contacts that are being loaded anew cannot be changed
      throw error;
    }
    if (!active.isLive(activation)) await this.refreshContacts(orgId, part); // opened again, or left, meanwhile
  }

  /** A failure of the contacts does not affect the rest of the workspace. */
  private async runContacts(activation: Activation): Promise<void> {
    const { active, contactSync: contacts, session } = this.services;
    const { orgId, token } = activation;
    const viewerId = session.telegramUserId;
    if (!contacts || !viewerId || !active.isLive(activation)) return;
    const steps = [
      {
        run: () => contacts.runAttributes(orgId, viewerId, token, active.isActiveOrg),
        markFailure: (message: string) => contacts.markAttributeFailure(viewerId, orgId, message),
        event: 'sync.contact_attributes_failed',
      },
      {
        run: () => contacts.runContacts(orgId, viewerId, token, active.isActiveOrg),
        markFailure: (message: string) => contacts.markContactFailure(viewerId, orgId, message),
        event: 'sync.contacts_failed',
      },
    ];
    for (const { run, markFailure, event } of steps) {
      try {
        await run();
      } catch (error) {
        if (!active.isLive(activation)) return;
        markFailure(String((error as Error | null)?.message ?? error));
        this.scheduleContactRetry(activation, error);
        logEvent('warn', event, { error });
        return;
      }
    }
    if (active.isLive(activation)) this.clearContactRetry();
  }

  private scheduleContactRetry(activation: Activation, error: unknown): void {
    const { session, active } = this.services;
    if (waitingCodes.has(classifySyncError(error))) return;
    if (!session.isOnline || !active.isLive(activation) || this.cancelContactRetry) return;
    this.contactFailureCount += 1;
    this.cancelContactRetry = this.schedule(retryDelayMs(this.contactFailureCount), () => {
      this.cancelContactRetry = null;
      this.tickInBackground(activation.orgId);
    });
  }

  private clearContactRetry(): void {
    this.cancelContactRetry?.();
    this.cancelContactRetry = null;
    this.contactFailureCount = 0;
  }

  private onPassFailed(activation: Activation, error: unknown): void {
    const { accountLifecycle, active, stateMachine, syncStateRepo, databaseRebuild, clock } = this.services;
    const { orgId } = activation;
    accountLifecycle.assertActive(); // work that is cut off by a sign-out has not failed
    logEvent('error', 'sync.tick_failed', {
      errorName: errorName(error),
    });
    const { errorMessage, errorType } = extractGraphqlErrorInfo(error);
    stateMachine.setLastErrorMessage(orgId, errorMessage);
    stateMachine.setLastErrorType(orgId, errorType);
    const code = classifySyncError(error);
    this.reportSyncFailure(error, code);
    if (code === 'CLIENT_UNAVAILABLE') {
      this.waitingForTokenProvider = true;
      this.tokenProviderDiagnostics.onRefreshParked();
    }
    logEvent('info', 'sync.error_classified', { code });
    if (active.isLive(activation)) this.failureCount += 1;

    if (code === 'SQLITE') {
      const { corrupt, findings } = this.services.checkDatabase();
      if (corrupt) {
        databaseRebuild.schedule(orgId, `sync SQLite failure; quick_check=${findings}`);
        return;
      }
    }
    const delayMs = waitingCodes.has(code) ? null : retryDelayMs(this.failureCount);
    const retryAtMs = delayMs === null ? null : clock.now() + delayMs;
    if (needsReload(code)) {
      console.log(`[sync] Triggering REPAIRING for code=${code}`);
      syncStateRepo.requestRepair(orgId, code, retryAtMs);
    } else {
      syncStateRepo.markDegraded(orgId, code, retryAtMs);
    }
    stateMachine.publishState(orgId);
    if (delayMs === null) return;
    const shortest = needsReload(code) ? MIN_REPAIR_DELAY_MS : MIN_RETRY_DELAY_MS;
    this.scheduleTick(orgId, Math.max(shortest, delayMs + TIMER_SLACK_MS));
  }

  /** Reports what is wrong with the program at once, and what is wrong with the network only when it lasts. */
  private reportSyncFailure(error: unknown, code: SyncErrorCode): void {
    const { reporter, session, clock, isProviderReady } = this.services;
    if (!isTransientSyncError(code)) {
      reporter.captureException(error, { syncPhase: 'tick', syncErrorCode: code });
      return;
    }
    reporter.addBreadcrumb({
      category: 'sync.retry',
      level: 'warning',
      message: 'transient sync failure',
      data: {
        code,
        attempt: this.transientFailures.count + 1,
        online: session.isOnline,
        token_provider_ready: isProviderReady(),
      },
    });
    if (code === 'CLIENT_UNAVAILABLE' || code === 'OFFLINE') return;
    const { attempts, durationMs, shouldReport } = this.transientFailures.fail(clock.now());
    if (!shouldReport) return;
    reporter.captureMessage('Sustained sync connectivity failure', {
      fingerprint: ['sync-connectivity-degraded'],
      tags: { syncErrorCode: code },
      extra: { attempts, durationMs },
    });
  }
}
