import type { AccountContext } from '../../core/account';
import { type Clock, Epoch, SingleFlight } from '../../shared/concurrency';
import type { ActivityMode } from '../../shared/graphql';
import { logFailure } from '../../shared/log-record';
import { subjectFromToken, telegramIdFromToken } from '../../shared/token-claims';
import type { RecoveryState } from '../../shared/workspace-records';
import type { AccountDatabase } from '../account-database';
import { ActivityFetcher } from '../caches/activity-fetcher';
import type { AvatarCache } from '../caches/avatar-cache';
import { classifySyncError, isTransientSyncError } from '../graphql/classify-error';
import type { GraphqlClient } from '../graphql/client';
import { SyncApi } from '../graphql/sync-api';
import { IntegrityRunner } from '../integrity/audit';
import type { DatabaseCheck } from '../integrity/database-check';
import { BootstrapApplier } from '../projection/bootstrap';
import { SyncStateRepository } from '../projection/sync-state';
import { workspaceTables } from '../projection/tables';
import type { ProjectionWriter } from '../projection/writer';
import type { SubscriptionState, SubscriptionStatus } from '../realtime/status';
import { SubscriptionClient } from '../realtime/subscription-client';
import { ActiveOrg } from './active-org';
import { SyncCancelToken } from './cancel-token';
import { CatchUpRunner } from './catch-up-runner';
import type { ContactPart, ContactSync, CreateContactSync } from './contact-sync';
import { DatabaseRebuild, type RestartHost } from './database-rebuild';
import type { SyncEventEmitter } from './events';
import { ProjectionLock } from './projection-lock';
import { Reconnection } from './reconnection';
import type { SyncReporter } from './reporter';
import { SyncSession } from './session';
import { SnapshotRunner } from './snapshot-runner';
import { SyncStateMachine } from './state-machine';
import { combineSubscriptionStates } from './subscription-states';
import { KeyedThrottle } from './throttle';
import { WorkspaceList } from './workspace-list';
import { WorkspaceStreams } from './workspace-streams';
import { needsReload, type PassOutcome, WorkspaceTicks } from './workspace-ticks';

/** How long the end of a session waits for work on the workspaces, unless the account is being locked. */
const DRAIN_TIMEOUT_MS = 5_000;
const MAX_REPAIR_REASON_LENGTH = 120;
/** A workspace in which the backend goes on refusing things is checked again no more often than this. */
const REFUSAL_INTERVAL_MS = 45_000;

export interface SyncSupervisorOptions {
  gql: GraphqlClient;
  /** Called with the combined state of the streams that the session needs. */
  onSubscriptionStatus(state: SubscriptionState): void;
  account: AccountContext;
  database: AccountDatabase;
  writer: ProjectionWriter;
  emitter: SyncEventEmitter;
  avatarCache: AvatarCache;
  checkDatabase(): DatabaseCheck;
  restartHost: RestartHost;
  reporter: SyncReporter;
  clock: Clock;
  /** Makes the contact half; a program without it syncs the workspaces alone. */
  createContactSync?: CreateContactSync;
}

/**
 * Keeps the local copy of the user's workspaces in step with the backend for as long as a session lasts: the list of
 * workspaces by bootstraps, the open workspace by streams, ticks and audits. Outlives networks, tokens and windows.
 */
export class SyncSupervisor {
  private readonly session = new SyncSession();
  private readonly active = new ActiveOrg();
  private readonly lock: ProjectionLock;
  private readonly contactLock: ProjectionLock;
  private readonly gqlApi: SyncApi;
  private readonly syncStateRepo: SyncStateRepository;
  private readonly stateMachine: SyncStateMachine;
  private readonly contactSync: ContactSync | null;
  private readonly workspaceList: WorkspaceList;
  private readonly streams: WorkspaceStreams;
  private readonly ticks: WorkspaceTicks;
  private readonly reconnection: Reconnection;

  private tokenProviderReady = false;
  private readonly subscriptionStates = {
    user: 'disconnected' as SubscriptionState,
    org: 'disconnected' as SubscriptionState,
  };

  /** The workspace that the window last selected; restored after interruptions. */
  private requestedOrgId: string | null = null;
  private readonly selection = new Epoch();
  private readonly repairs = new SingleFlight<string, void>();
  private readonly refusals: KeyedThrottle;
  private readonly lifecycleObservers = new Set<() => void>();

  constructor(private readonly options: SyncSupervisorOptions) {
    const { gql, account, database, writer, emitter, avatarCache, reporter, clock, checkDatabase } = options;
    const { accountLifecycle } = account;
    const { session, active } = this;
    const api = new SyncApi(gql, clock);
    const syncStateRepo = new SyncStateRepository(database, clock);
    const lock = new ProjectionLock(accountLifecycle, clock);
    const contactLock = new ProjectionLock(accountLifecycle, clock);
    const runners = { api, syncStateRepo, writer, emitter, avatarCache, clock };
    const stateMachine = new SyncStateMachine({
      syncStateRepo,
      snapshotRunner: new SnapshotRunner(runners),
      catchUpRunner: new CatchUpRunner(runners),
      emitter,
      clock,
      onBaseline: () => {
        this.workspaceList
          .load('baseline')
          .catch((error) => logFailure('workspace.reconciliation_failed', error));
      },
    });
    const contactSync = options.createContactSync?.(gql, emitter) ?? null;
    const isProviderReady = () => this.tokenProviderReady;
    const createClient = () =>
      new SubscriptionClient({
        appsyncHttpUrl: gql.endpoint,
        getIdToken: (forceRefresh) => gql.getFreshToken(forceRefresh),
        clock,
      });

    this.refusals = new KeyedThrottle(clock);
    this.gqlApi = api;
    this.syncStateRepo = syncStateRepo;
    this.lock = lock;
    this.contactLock = contactLock;
    this.stateMachine = stateMachine;
    this.contactSync = contactSync;
    this.workspaceList = new WorkspaceList({
      session,
      lock,
      api,
      emitter,
      accountLifecycle,
      reporter,
      clock,
      bootstrapRepo: new BootstrapApplier(database, avatarCache, clock),
      userSubs: createClient(),
      onStatus: (status) => this.setSubscriptionStatus('user', status),
      onMissing: () => this.emitLifecycleChanged(),
    });
    this.ticks = new WorkspaceTicks({
      accountLifecycle,
      session,
      active,
      lock,
      contactLock,
      syncStateRepo,
      stateMachine,
      contactSync,
      reporter,
      clock,
      checkDatabase,
      isProviderReady,
      settleWorkspaceList: () => this.workspaceList.settle(),
      activity: new ActivityFetcher({ gql, database, emitter, clock }),
      integrityRunner: new IntegrityRunner({ api, database, writer, clock, checkDatabase }),
      databaseRebuild: new DatabaseRebuild({
        syncStateRepo,
        stateMachine,
        clock,
        restartHost: options.restartHost,
      }),
    });
    this.streams = new WorkspaceStreams({
      session,
      active,
      lock,
      syncStateRepo,
      writer,
      avatarCache,
      emitter,
      contactSync,
      createClient,
      onStatus: (status) => this.setSubscriptionStatus('org', status),
      onChanged: () => this.ticks.scheduleBurstTick(),
    });
    this.reconnection = new Reconnection({
      restore: (isCurrent) => this.restoreNetworkWork(isCurrent),
      canConnect: () => session.isOnline && session.isOpen,
      isProviderReady,
      reporter,
      clock,
    });
  }

  // -------------------------------------------------------------------------------------------------- session

  /**
   * Opens the session of the active account, or renews its token. Resolves when the list of workspaces is there, if
   * only the one of an earlier start, or could not be had; at once while offline. Fails while there are terms to accept.
   */
  async setSession({ idToken }: { idToken: string }): Promise<void> {
    const { session, contactSync } = this;
    this.options.account.accountLifecycle.assertActive();
    if (!subjectFromToken(idToken)) throw new Error('ID_TOKEN_SUB_MISSING');
    const isSameSession = session.begin();
    session.idToken = idToken;
    this.gqlApi.setIdToken(idToken);
    this.workspaceList.startReconciliation();

    const telegramUserId = telegramIdFromToken(idToken);
    if (telegramUserId) contactSync?.activateViewer(telegramUserId);
    session.telegramUserId = telegramUserId;
    if (telegramUserId && session.isOnline) {
      void this.workspaceList.startStream(telegramUserId);
    } else {
      this.workspaceList.stopStream();
      this.setSubscriptionStatus('user', { state: 'disconnected' });
      if (!telegramUserId) {
        console.warn('[user-org-subscription] ID token is missing custom:telegram_id');
      }
    }

    if (session.isOnline) await this.workspaceList.awaitFirst();
    if (!isSameSession()) return;
    this.emitLifecycleChanged();
    this.reconnection.onSessionRenewed();
    if (!this.workspaceList.isLoaded) this.reconnection.request();
  }

  /** Ends the session, and waits for what still changes the workspaces. */
  async clearSession(): Promise<void> {
    this.session.end();
    this.workspaceList.forget();
    this.stop();
    this.options.gql.clearIdToken();
    // A locked account is being left: nothing of it may be written once this has returned.
    const isBeingLeft = this.options.account.accountLifecycle.getState().state === 'locked';
    const timeoutMs = isBeingLeft ? undefined : DRAIN_TIMEOUT_MS;
    await Promise.all([this.lock.drain(timeoutMs), this.contactLock.drain(timeoutMs)]);
    this.emitLifecycleChanged();
  }

  /** Ends all streams and timers and closes the workspace; the session stays. */
  stop(): void {
    this.reconnection.invalidate();
    this.requestedOrgId = null;
    this.selection.raise();
    this.refusals.reset();
    this.workspaceList.stopReconciliation();
    this.ticks.stop();
    this.active.close();
    this.subscriptionStates.user = 'disconnected';
    this.subscriptionStates.org = 'disconnected';
    this.options.onSubscriptionStatus('disconnected');
    this.emitLifecycleChanged();
    this.stopStreams();
  }

  // ---------------------------------------------------------------------------------- the list of workspaces

  /** Asks for the user's workspaces; requests that come up meanwhile share the next run. */
  bootstrapUser(reason = 'manual'): Promise<void> {
    return this.workspaceList.load(reason);
  }

  /** The state of the first list of workspaces: "idle" once there is one. */
  getFirstListState(): RecoveryState {
    return this.workspaceList.getFirstListState();
  }

  /** Asks for the user's workspaces if a session can, and unless forced only once in a while. */
  reconcileWorkspaceList(reason = 'workspace-focus', force = false, requireSession = false): Promise<void> {
    return this.workspaceList.reconcile(reason, force, requireSession);
  }

  // ------------------------------------------------------------------------------------- the open workspace

  /** Opens a workspace in place of the present one; resolves after its first tick. */
  async setActiveOrg(orgId: string | null | undefined): Promise<void> {
    if (!orgId?.trim()) throw new Error(`Invalid orgId: ${orgId}`);
    this.requestedOrgId = orgId;
    this.selection.raise();
    const isSelected = this.selection.begin();
    const isSameSession = this.session.begin();
    await this.activateOrg(orgId, () => isSelected() && isSameSession());
  }

  private async activateOrg(orgId: string, isCurrent: () => boolean): Promise<void> {
    const { session, active, ticks } = this;
    if (!isCurrent()) return;
    await this.workspaceList.settle();
    if (!isCurrent()) return;

    const activation = active.open(orgId);
    this.emitLifecycleChanged();
    if (!session.isOpen) throw new Error('NO_AUTH_TOKEN');
    // Before the first write: should that fail, as on a full disk, the steady pace brings the workspace back.
    ticks.start();
    if (session.isOnline) this.streams.start(activation);
    this.syncStateRepo.ensureExists(orgId);
    // Opened by the user, or because the backend can be reached again: either way the next pass must not wait
    // for a pause to end.
    this.syncStateRepo.endPause(orgId);
    if (!session.isOnline) return; // the network's return opens the workspace again
    await ticks.tick(activation);
    if (active.isLive(activation)) this.options.emitter.emitDbChanged({ orgId, tables: workspaceTables });
  }

  /** Brings the workspace up to date if it is open. The outcome is stored in its sync state. */
  async reconcileOrganizationIfActive(orgId: string): Promise<void> {
    const activation = this.active.activationOf(orgId);
    if (activation) await this.ticks.tick(activation);
  }

  /**
   * Applies everything that the backend knows of a workspace at the time of the call, be the workspace open or not.
   * Fails when that is not possible, so that nobody decides by an old copy.
   */
  async refreshOrganization(orgId: string, mayLoad = true): Promise<void> {
    const { active, lock, session, stateMachine, syncStateRepo } = this;
    const activation = active.activationOf(orgId);
    const isSameSession = session.begin();
    const isWanted = () => isSameSession() && session.isOnline && active.activationOf(orgId) === activation;
    if (!isWanted()) throw new Error('The workspace cannot be refreshed without a connection');
    syncStateRepo.endPause(orgId);
    const pass = () =>
      stateMachine.tickOnce({ orgId, token: new SyncCancelToken(), isActiveOrg: isWanted, isQuiet: true });
    const outcome: PassOutcome = activation
      ? await this.ticks.pass(activation, true)
      : await lock.run(pass).catch((error) => {
          const code = classifySyncError(error);
          if (needsReload(code)) syncStateRepo.requestRepair(orgId, code);
          return { didSync: false, error };
        });
    if (outcome.didSync) return;
    if (isSameSession() && !isWanted()) return this.refreshOrganization(orgId, mayLoad); // opened or closed meanwhile
    if (mayLoad && syncStateRepo.get(orgId)?.status === 'REPAIRING')
      return this.refreshOrganization(orgId, false);
    throw outcome.error ?? new Error('The latest changes of the workspace could not be read');
  }

  /**
   * Applies everything that the backend knows of the open workspace's contacts, or of their labels, at the time of the
   * call. Fails when that is not possible, so that nobody decides by an old copy.
   */
  refreshContacts(orgId: string, part: ContactPart = 'contacts'): Promise<void> {
    return this.ticks.refreshContacts(orgId, part);
  }

  /** Loads the workspace again if it is open; requests that come up meanwhile share the repair. */
  async repairOrganizationProjectionIfActive(orgId: string, reason: string): Promise<void> {
    const activation = this.active.activationOf(orgId);
    if (!activation) return;
    await this.repairs.run(orgId, async () => {
      await this.lock.run(() => {
        if (!this.active.isLive(activation)) return;
        this.syncStateRepo.requestRepair(orgId, reason.slice(0, MAX_REPAIR_REASON_LENGTH));
        this.stateMachine.publishState(orgId);
      });
      if (this.active.isLive(activation)) await this.ticks.tick(activation);
    });
  }

  /**
   * To be called when the backend has refused something in a workspace: somebody's rights there may have
   * changed. The check that follows asks the backend too, and must not trigger itself again and again
   * when it is refused as well.
   */
  onAuthorizationFailure(orgId: string): void {
    this.refusals.throttleByKey(orgId, REFUSAL_INTERVAL_MS, () => {
      if (this.active.isActiveOrg(orgId)) this.ticks.scheduleBurstTick();
    });
  }

  /** Fetches the open workspace's activity feed: what is new, the next older page, or a mark that it was read. */
  fetchActivity(orgId: string, mode: ActivityMode = 'sync', cursor?: string): Promise<void> {
    return this.ticks.fetchActivity(orgId, mode, cursor);
  }

  // ------------------------------------------------------------------------------------------- connectivity

  /** To be called when the window reports whether there is a network. */
  setOnline(online: boolean): void {
    const { session } = this;
    if (online === session.isOnline) return;
    session.isOnline = online;
    this.options.reporter.addBreadcrumb({
      category: 'sync.connectivity',
      level: 'info',
      message: online ? 'sync resumed online' : 'sync paused offline',
    });
    if (online) {
      this.reconnection.request();
      return;
    }
    this.reconnection.invalidate();
    this.workspaceList.stopReconciliation();
    this.ticks.stop();
    this.stopStreams();
    this.setSubscriptionStatus('user', { state: 'disconnected' });
    this.setSubscriptionStatus('org', { state: 'disconnected' });
    this.options.onSubscriptionStatus('disconnected');
  }

  /** To be called when a window can, or no longer can, supply identity tokens; the same value may come twice. */
  setTokenProviderReady(ready: boolean): void {
    this.tokenProviderReady = ready;
    if (!ready) return;
    this.reconnection.onProviderReady();
    this.ticks.onProviderReady();
  }

  private async restoreNetworkWork(isCurrent: () => boolean): Promise<void> {
    const { session, ticks, workspaceList } = this;
    workspaceList.startReconciliation();
    const listFailure = await workspaceList.reconcile('connectivity-restored', true).then(
      () => null,
      (error) => ({ error }),
    );
    if (!isCurrent()) return;
    // The open workspace does not wait for a list that a reachable backend fails to return.
    if (listFailure && isTransientSyncError(classifySyncError(listFailure.error))) throw listFailure.error;
    if (session.telegramUserId) await workspaceList.startStream(session.telegramUserId, isCurrent);
    if (!isCurrent()) return;
    const orgId = this.requestedOrgId ?? this.active.current?.orgId;
    const isSelected = this.selection.begin(); // what the window selects meanwhile wins
    if (orgId) await this.activateOrg(orgId, () => isCurrent() && isSelected() && !ticks.isRunning);
    if (listFailure) throw listFailure.error;
  }

  private stopStreams(): void {
    this.workspaceList.stopStream();
    this.streams.stop();
  }

  private setSubscriptionStatus(kind: 'user' | 'org', { state }: SubscriptionStatus): void {
    this.subscriptionStates[kind] = state;
    const { user, org } = this.subscriptionStates;
    this.options.onSubscriptionStatus(
      combineSubscriptionStates([
        ...(this.session.telegramUserId ? [user] : []),
        ...(this.active.current ? [org] : []),
      ]),
    );
  }

  // ---------------------------------------------------------------------------------------------- for others

  getGqlClient(): GraphqlClient {
    return this.options.gql;
  }

  hasAuthenticatedSession(): boolean {
    return this.session.isOpen;
  }

  /** Whether the session knows which workspaces the user has. */
  hasWorkspaceList(): boolean {
    return this.session.isOpen && this.workspaceList.isLoaded;
  }

  getActiveOrganizationId(): string | null {
    return this.active.current?.orgId ?? null;
  }

  getCurrentTelegramUserId(): string | null {
    return this.session.telegramUserId;
  }

  /** Calls the listener now and whenever the session or the open workspace may have changed. */
  onLifecycleChanged(listener: () => void): () => void {
    this.lifecycleObservers.add(listener);
    listener();
    return () => this.lifecycleObservers.delete(listener);
  }

  private emitLifecycleChanged(): void {
    for (const listener of [...this.lifecycleObservers]) listener();
  }
}
