import type { AccountLifecycle } from '../../core/account';
import { type Clock, delay } from '../../shared/concurrency';
import { workspaceSubscriptions } from '../../shared/graphql';
import { logEvent } from '../../shared/log-record';
import { isUserOrgPatchBatch, type RecoveryState } from '../../shared/workspace-records';
import { needsLegalAcceptance } from '../graphql/request-error';
import type { BootstrapAnswer, SyncApi } from '../graphql/sync-api';
import type { BootstrapApplier } from '../projection/bootstrap';
import { type SubscriptionStatus, statusDetail } from '../realtime/status';
import type { SubscriptionClient } from '../realtime/subscription-client';
import { retryDelayMs } from '../retry-delay';
import { every } from '../timers';
import { BootstrapQueue } from './bootstrap-queue';
import type { SyncEventEmitter } from './events';
import type { ProjectionLock } from './projection-lock';
import type { SyncReporter } from './reporter';
import type { SyncSession } from './session';

const RECONCILE_INTERVAL_MS = 300_000;
/** The window's focus asks for the list of workspaces no more often than this. */
const RECONCILE_SPACING_MS = 30_000;
/** How long a start that has a stored list waits for a newer one. */
const STORED_LIST_PATIENCE_MS = 3_000;
const FIRST_BOOTSTRAP_ATTEMPTS = 3;
const FIRST_BOOTSTRAP_PAUSE_MS = 2_000;
const LATER_BOOTSTRAP_PAUSE_MS = 5_000;

/** What a new list of workspaces may have changed. */
const bootstrapTables = [
  'organizations',
  'memberships',
  'subgroups',
  'group_chats',
  'org_sync_state',
  'workspace_contacts',
  'workspace_contact_subgroups',
  'contact_projection_state',
  'contact_attribute_options',
  'contact_attribute_projection_state',
];

export interface WorkspaceListServices {
  session: SyncSession;
  lock: ProjectionLock;
  api: SyncApi;
  bootstrapRepo: BootstrapApplier;
  emitter: SyncEventEmitter;
  accountLifecycle: Pick<AccountLifecycle, 'isAccountActive'>;
  reporter: SyncReporter;
  clock: Clock;
  /** The connection of the stream that announces changes of the list. */
  userSubs: SubscriptionClient;
  /** Called with the status of that stream. */
  onStatus(status: SubscriptionStatus): void;
  /** Called when the list could not be had and none is stored. */
  onMissing(): void;
}

/** Which workspaces the user has: asked for at the session's start, and whenever the list may have changed. */
export class WorkspaceList {
  private readonly bootstraps: BootstrapQueue;
  /** The session's first bootstrap: null before it has started, and when it has failed. */
  private firstBootstrap: Promise<void> | null = null;
  private hasBootstrapped = false;
  private hasFailed = false;
  /** Ends the pause before the next attempt at the first bootstrap. */
  private endBootstrapPause = () => {};
  private cancelReconciliation: (() => void) | null = null;
  private lastReconcileAt = 0;
  /** The stream was connected, failed or dropped before: what it has missed must be asked for. */
  private streamMayHaveMissed = false;
  /** Aborted when the announced list need not be requested any more. */
  private announcement = new AbortController();

  constructor(private readonly services: WorkspaceListServices) {
    this.bootstraps = new BootstrapQueue((reasons) =>
      services.reporter
        .span('sync_bootstrap_user', 'sync.bootstrap', () => this.runBootstrap(reasons))
        .catch((error: unknown) => {
          this.hasFailed = true;
          if (this.getFirstListState() === 'error') services.onMissing();
          throw error;
        }),
    );
  }

  /** Whether the session has its list. */
  get isLoaded(): boolean {
    return this.hasBootstrapped;
  }

  /** "idle" once there is a list, if only that of an earlier start. */
  getFirstListState(): RecoveryState {
    const { bootstrapRepo, session } = this.services;
    if (this.hasBootstrapped || bootstrapRepo.isListStored()) return 'idle';
    return this.hasFailed || !session.isOnline ? 'error' : 'loading';
  }

  /** Asks for the list; requests that come up meanwhile share the next run. */
  load(reason: string): Promise<void> {
    return this.bootstraps.request(reason);
  }

  /** Waits for what is being loaded, if anything; its own caller handles a failure. */
  async settle(): Promise<void> {
    await this.bootstraps.inFlight?.catch(() => {});
  }

  /** Resolves when the session has its list, or must do with the stored one for now. */
  async awaitFirst(): Promise<void> {
    if (this.hasBootstrapped) {
      // The list is there already: a token's renewal must not fail for want of a newer one.
      await this.bootstraps.inFlight?.catch((error) =>
        logEvent('warn', 'sync.bootstrap_failed', { error, renewal: true }),
      );
      return;
    }
    this.firstBootstrap ??= this.loadFirst();
    const { bootstrapRepo, clock } = this.services;
    const patience = new AbortController();
    const waits: Promise<void>[] = [this.firstBootstrap];
    if (bootstrapRepo.isListStored()) waits.push(delay(clock, STORED_LIST_PATIENCE_MS, patience.signal));
    try {
      await Promise.race(waits);
    } finally {
      patience.abort();
    }
  }

  /** Asks for the list if a session can, and unless forced only once in a while. */
  async reconcile(reason: string, force: boolean, requireSession = false): Promise<void> {
    const { clock, session } = this.services;
    if (!session.isOnline || !session.isOpen) {
      if (requireSession) throw new Error('Workspace reconciliation requires a connected session');
      return;
    }
    const now = clock.now();
    if (!force && now - this.lastReconcileAt < RECONCILE_SPACING_MS) return;
    this.lastReconcileAt = now;
    await this.load(reason);
  }

  /** Asks for the list every few minutes from now on. */
  startReconciliation(): void {
    const { clock, session } = this.services;
    if (this.cancelReconciliation || !session.isOnline || !session.isOpen) return;
    this.cancelReconciliation = every(clock, RECONCILE_INTERVAL_MS, () => {
      this.reconcile('workspace-periodic', true).catch((error) =>
        logEvent('warn', 'workspace.reconciliation_failed', { error }),
      );
    });
  }

  stopReconciliation(): void {
    this.cancelReconciliation?.();
    this.cancelReconciliation = null;
    this.lastReconcileAt = 0;
  }

  /** Opens the stream that announces changes of the list. Never fails: the list is also polled. */
  async startStream(telegramUserId: string, isCurrent: () => boolean = () => true): Promise<void> {
    const { clock, onStatus, session, userSubs } = this.services;
    const isSameSession = session.begin();
    const isLive = () => isCurrent() && isSameSession() && session.isOnline && session.isOpen;
    /** Nothing announces a change again, so the list is asked for until it comes. */
    const load = async (reason: string, failure: string) => {
      this.announcement.abort(); // the list that comes now includes what was announced before
      this.announcement = new AbortController();
      const { signal } = this.announcement;
      for (let attempt = 0; isLive() && !signal.aborted; attempt++) {
        try {
          return await this.load(reason);
        } catch (error) {
          logEvent('error', failure, { error });
          await delay(clock, retryDelayMs(attempt), signal);
        }
      }
    };
    try {
      await userSubs.setSubscription({
        scopeId: 'current-user',
        query: workspaceSubscriptions.onMyOrgsChange,
        variables: { telegramUserId },
        responseField: 'onMyOrgsChange',
        isBatch: isUserOrgPatchBatch,
        onBatch: () => {
          if (isLive()) void load('user-org-event', '[user-org-subscription] reconciliation failed');
        },
        onStatus: (status) => {
          if (!isLive()) return;
          onStatus(status);
          if (status.state === 'connected') {
            const mayHaveMissed = this.streamMayHaveMissed;
            this.streamMayHaveMissed = true; // at the next connection
            if (mayHaveMissed) {
              void load(
                'user-subscription-reconnected',
                '[user-org-subscription] reconnect reconciliation failed',
              );
            }
          } else if (status.state !== 'connecting') {
            this.streamMayHaveMissed = true;
            if (status.state === 'error' && status.detail) {
              logEvent('warn', '[user-org-subscription] error', { detail: status.detail });
            }
          }
        },
      });
    } catch (error) {
      if (!isLive()) return;
      this.streamMayHaveMissed = true;
      onStatus({ state: 'error', detail: statusDetail(error) });
      logEvent('warn', '[user-org-subscription] initial connection failed; polling will reconcile');
    }
  }

  stopStream(): void {
    this.announcement.abort();
    this.services.userSubs.stop();
  }

  /** Forgets the session that has ended; callers that wait for its list resume. */
  forget(): void {
    this.firstBootstrap = null;
    this.hasBootstrapped = false;
    this.hasFailed = false;
    this.bootstraps.forget();
    this.endBootstrapPause();
    this.streamMayHaveMissed = false;
  }

  private async loadFirst(): Promise<void> {
    const isSameSession = this.services.session.begin();
    try {
      await this.loadWithRetry(FIRST_BOOTSTRAP_ATTEMPTS, 'session-start');
    } catch (error) {
      logEvent('error', '[bootstrapUser] all retries exhausted:', { error });
      throw error;
    } finally {
      if (isSameSession()) this.firstBootstrap = null;
    }
  }

  /** Fails only while the user has terms to accept. Without a list the session goes on, as it would offline. */
  private async loadWithRetry(maxAttempts: number, reason: string): Promise<void> {
    const { bootstrapRepo, session } = this.services;
    const isSameSession = session.begin();
    const isStored = bootstrapRepo.isListStored();
    for (let attempt = 1; session.isOnline && isSameSession(); attempt++) {
      try {
        await this.load(reason);
        return;
      } catch (error) {
        if (!isSameSession()) return;
        logEvent('error', 'sync.bootstrap_failed', { attempt, maxAttempts, error });
        if (this.hasBootstrapped) return; // what has failed was a further run, for a newer list
        const isLast = attempt === maxAttempts;
        if ((isStored || isLast) && !needsLegalAcceptance(error)) return;
        if (isLast) throw error;
        const pauseMs = attempt === 1 ? FIRST_BOOTSTRAP_PAUSE_MS : LATER_BOOTSTRAP_PAUSE_MS;
        console.log(`[bootstrapUser] retrying in ${pauseMs}ms...`);
        await this.pauseBootstrap(pauseMs);
      }
    }
  }

  private pauseBootstrap(pauseMs: number): Promise<void> {
    return new Promise((resolve) => {
      const cancel = this.services.clock.after(pauseMs, resolve);
      this.endBootstrapPause = () => {
        cancel();
        resolve();
      };
    });
  }

  private async runBootstrap(reasons: string): Promise<void> {
    const { accountLifecycle, api, bootstrapRepo, emitter, lock, session } = this.services;
    const isSameSession = session.begin();
    const isWanted = () => isSameSession() && session.isOpen;
    console.log(`[bootstrapUser] reason=${reasons}`);
    const asked = bootstrapRepo.noteAskedState(session.telegramUserId);
    let answer: BootstrapAnswer;
    try {
      answer = await api.bootstrap();
    } catch (error) {
      if (!isWanted()) return; // the request has ended with its session
      throw error;
    }
    const { organizations, memberships } = answer.bootstrap ?? {};
    console.log('[bootstrapUser] orgs=', organizations?.length, 'memberships=', memberships?.length);
    if (!isWanted()) return;
    await lock.run(async () => {
      if (!isWanted()) return;
      const isCurrent = () => isWanted() && accountLifecycle.isAccountActive();
      await bootstrapRepo.applyBootstrap(answer, session.telegramUserId, isCurrent, asked);
      this.hasBootstrapped = true;
      emitter.emitDbChanged({ tables: bootstrapTables });
    });
  }
}
