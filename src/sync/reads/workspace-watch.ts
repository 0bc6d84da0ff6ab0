/*
 * Sends the windows that watch the workspaces a new snapshot when something that may have changed
 * it happens. Database changes, sync states, account states and supervisor events all end in
 * `requestPush`, which merges them into one pass over the watches. That pass reads through the
 * presentation service and sends only where the revision differs from the one the window has. The
 * same closure runs the recovery loop, which repeats the user bootstrap with growing pauses and
 * puts its progress into the snapshots. Registration subscribes to everything at once, and
 * `dispose` takes it all back.
 */
import type { AccountContext, AccountLifecycleState } from '../../core/account';
import type { FileAccessGuard } from '../../core/files';
import type { Broadcasts, ChannelRegistry } from '../../core/ipc';
import type { DesktopShell, ShellContents, Undo } from '../../platform/shell';
import type { Db } from '../../services/sqlite';
import { type Clock, Epoch } from '../../shared/concurrency';
import type { OrgSyncStatus } from '../../shared/events';
import { logFailure } from '../../shared/log-record';
import type { WorkspacePresentationSnapshot } from '../../shared/workspace-records';
import { workspaceTables } from '../projection/tables';
import type { SyncSupervisor } from '../supervisor/supervisor';
import { WorkspacePresentationService } from './presentation-service';

const FIRST_RETRY_MS = 1_000;
const MAX_RETRY_MS = 30_000;

/** A change of any of these may change a snapshot. */
const watchedTables: ReadonlySet<string> = new Set([...workspaceTables, 'contact_projection_state']);

export interface WorkspaceWatchServices {
  shell: Pick<DesktopShell, 'app' | 'windows'>;
  registry: ChannelRegistry;
  account: AccountContext;
  broadcasts: Pick<Broadcasts, 'onDbChanged' | 'onSyncState'>;
  files: Pick<FileAccessGuard, 'allowEmbeddedLocalFiles'>;
  getDb(): Db;
  supervisor: Pick<
    SyncSupervisor,
    'bootstrapUser' | 'reconcileWorkspaceList' | 'getFirstListState' | 'onLifecycleChanged'
  >;
  clock: Clock;
}

export interface WorkspaceWatch {
  service: WorkspacePresentationService;
  /** Asks for the list of workspaces until it is there, and shows the progress in the windows. */
  recover(): void;
  dispose(): void;
}

interface Watch {
  contents: ShellContents;
  organizationId: string | null;
  /**
   * Given by the window and sent back with each push, so that the window can tell which of its
   * subscriptions a snapshot answers.
   */
  subscriptionId: string;
  /** The last revision that the window has got; -1 for none of this account. */
  revision: number;
}

/** Keeps every window informed of the workspaces as its user sees them, one watch a window. */
export function registerWorkspaceWatch(services: WorkspaceWatchServices): WorkspaceWatch {
  const { registry, account, broadcasts, files, supervisor, clock, shell } = services;
  const { accountLifecycle } = account;
  const service = new WorkspacePresentationService(
    services.getDb,
    () => accountLifecycle.getActiveTelegramUserId(),
    () => supervisor.getFirstListState(),
  );
  // Keyed by the id of the window's contents: a second watch from the same window replaces the
  // first.
  const watches = new Map<number, Watch>();
  // The listeners for 'destroyed', one a window. They outlive an unwatch, so that watching again
  // does not add another.
  const watchedWindows = new Map<number, Undo>();
  const shownStatuses = new Map<string, OrgSyncStatus | undefined>();
  let isPushScheduled = false;
  let isDisposed = false;

  // Pushing ------------------------------------------------------------------------------------------------

  /** Any number of calls in one turn of the event loop give one pass. */
  function requestPush(): void {
    if (isPushScheduled) return;
    isPushScheduled = true;
    queueMicrotask(() => {
      // Cleared before the pass, so that a request made during it schedules another. The account
      // and `isDisposed` are checked only here, because either may have changed since the request.
      isPushScheduled = false;
      if (!isDisposed && accountLifecycle.isAccountActive()) pushAll();
    });
  }

  function pushAll(): void {
    // Lives for one pass: windows that watch the same organization share one read, and the next
    // pass reads afresh.
    const snapshots = new Map<string | null, WorkspacePresentationSnapshot>();
    for (const [id, watch] of [...watches]) {
      if (watch.contents.isDestroyed()) {
        watches.delete(id);
        continue;
      }
      // Inside the loop, so that a failure for one window does not keep the snapshot from the
      // others.
      try {
        const { organizationId, subscriptionId } = watch;
        const snapshot = snapshots.get(organizationId) ?? service.read(organizationId);
        snapshots.set(organizationId, snapshot);
        if (snapshot.revision === watch.revision) continue;
        watch.revision = snapshot.revision;
        // Comes before the send, so that the files are allowed by the time the window can ask for
        // them.
        files.allowEmbeddedLocalFiles(snapshot);
        watch.contents.send('workspace:changed', { subscriptionId, snapshot });
      } catch (error) {
        console.error('Workspace presentation refresh failed:', error);
        logFailure('workspace.presentation_failed', error);
      }
    }
  }

  function watch(
    contents: ShellContents,
    request: { subscriptionId: string; organizationId: string | null },
  ): WorkspacePresentationSnapshot {
    accountLifecycle.assertActive();
    // A missing request becomes an empty one and fails the check below with its message, not with
    // a TypeError here.
    const { subscriptionId, organizationId } = request ?? {};
    const isValid =
      typeof subscriptionId === 'string' && (organizationId === null || typeof organizationId === 'string');
    if (!isValid) throw new Error('Invalid workspace subscription');
    // Read before anything is registered: if this throws, no watch is left behind.
    const snapshot = service.read(organizationId);
    if (!watchedWindows.has(contents.id)) {
      watchedWindows.set(
        contents.id,
        contents.on('destroyed', () => {
          watches.delete(contents.id);
          watchedWindows.delete(contents.id);
        }),
      );
    }
    // The window gets this snapshot as the answer to its call. Noting the revision here keeps the
    // next pass from sending the same one again.
    watches.set(contents.id, { contents, organizationId, subscriptionId, revision: snapshot.revision });
    files.allowEmbeddedLocalFiles(snapshot);
    return snapshot;
  }

  // Recovery -----------------------------------------------------------------------------------------------

  const recovery = new Epoch();
  let cancelRetry: Undo = () => {};

  // Both steps are needed. Cancelling stops a retry that still waits for its time; raising the
  // epoch disowns an attempt that is already inside `bootstrapUser`, which runs on but whose
  // outcome is then ignored.
  function endRecovery(): void {
    recovery.raise();
    cancelRetry();
  }

  // Starts over with the shortest pause, even when an attempt is under way.
  function recover(): void {
    endRecovery();
    void attemptRecovery(recovery.begin(), FIRST_RETRY_MS);
  }

  async function attemptRecovery(isCurrent: () => boolean, delayMs: number): Promise<void> {
    if (isDisposed || !isCurrent() || !accountLifecycle.isAccountActive()) return;
    showRecovery('loading');
    try {
      await supervisor.bootstrapUser('workspace-recovery');
      // A disowned attempt must stay silent, or its 'idle' would cover the 'loading' of the
      // attempt that replaced it.
      if (isCurrent()) showRecovery('idle');
    } catch {
      if (!isCurrent()) return;
      showRecovery('error'); // the supervisor has logged why
      cancelRetry = clock.after(delayMs, () => {
        // The pause doubles up to the limit: 1, 2, 4, 8 and 16 s, then 30 s from there on, since
        // 32 would exceed it.
        void attemptRecovery(isCurrent, Math.min(delayMs * 2, MAX_RETRY_MS));
      });
    }
  }

  function showRecovery(state: 'idle' | 'loading' | 'error'): void {
    service.setRecoveryState(state);
    requestPush();
  }

  // What changes the snapshots -----------------------------------------------------------------------------

  let lastState = accountLifecycle.getState().state;

  // Only a step from active to active keeps the recovery and the revisions. Any other forgets
  // them, and the -1 makes the next pass for an active account send to each window, even if the
  // new snapshot has the same revision as the old one.
  function onAccountState({ state }: AccountLifecycleState): void {
    const staysActive = state === 'active' && lastState === 'active';
    lastState = state;
    if (!staysActive) {
      endRecovery();
      service.reset();
      for (const watch of watches.values()) watch.revision = -1;
    }
    requestPush();
  }

  function onFocus(): void {
    if (!accountLifecycle.isAccountActive()) return;
    supervisor
      .reconcileWorkspaceList('workspace-focus')
      .catch((error) => console.error('Workspace reconciliation failed:', error));
  }

  // Listeners on windows created later are pushed onto this same list, so `dispose` finds them
  // too.
  const undos: Undo[] = [
    registry.registerIpcHandler('workspace:watch', ({ sender }, request) => watch(sender, request)),
    registry.registerIpcHandler('workspace:unwatch', ({ sender }, request) => {
      // An unwatch may come after the window has watched anew. If it watched as s1, then as s2, a
      // late unwatch of s1 leaves s2 alone.
      if (watches.get(sender.id)?.subscriptionId === request?.subscriptionId) watches.delete(sender.id);
    }),
    registry.registerIpcHandler('workspace:retryRecovery', () => {
      accountLifecycle.assertActive();
      recover();
    }),
    broadcasts.onDbChanged(({ tables }) => {
      // An empty list names no table and is taken as a change of any of them.
      if (tables.length === 0 || tables.some((table) => watchedTables.has(table))) requestPush();
    }),
    broadcasts.onSyncState(({ orgId = '', status }) => {
      // The status alternates between these two with every check of the backend; windows show the same for
      // both.
      const shown = status === 'CATCHING_UP' ? 'SYNCED' : status;
      // SYNCED, CATCHING_UP, SYNCED in a row thus ask for one push, not three.
      if (shownStatuses.get(orgId) === shown) return;
      shownStatuses.set(orgId, shown);
      requestPush();
    }),
    accountLifecycle.subscribe(onAccountState),
    supervisor.onLifecycleChanged(requestPush),
    ...shell.windows.all().map((window) => window.on('focus', onFocus)),
    shell.app.on('window-created', (window) => undos.push(window.on('focus', onFocus))),
  ];

  return {
    service,
    recover,
    dispose() {
      // Set first: a pass already queued and an attempt about to start both look at it and do
      // nothing.
      isDisposed = true;
      endRecovery();
      for (const undo of [...undos, ...watchedWindows.values()]) undo();
      watches.clear();
    },
  };
}
