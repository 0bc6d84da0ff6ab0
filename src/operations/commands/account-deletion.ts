/*
 * Serves the questions and the request around deleting the account. Pages that watch eligibility
 * share one snapshot, which is refreshed when a window gains focus, a sync finishes or the
 * workspace list changes, and each new state goes to the subscribed sender. A plain eligibility
 * question and the deletion itself skip the snapshot and go straight to the backend. Watches end
 * when the account stops being active or the registration is undone.
 */
import type { AccountLifecycle } from '../../core/account';
import { type Broadcasts, type ChannelRegistry, WatchRegistry } from '../../core/ipc';
import type { DesktopShell, ShellWindow, Undo } from '../../platform/shell';
import { codedError } from '../../shared/coded-error';
import type { Clock } from '../../shared/concurrency';
import { commandDocuments } from '../../shared/graphql';
import { undoAll } from '../../shared/undo';
import type {
  AccountDeletionAnswer,
  AccountDeletionEligibility,
  DeletionEligibilityEvent,
} from '../../shared/workspace-commands';
import { changedTables, type WorkspaceBackend } from '../backend';
import { serve } from '../serve';
import { RefreshableSnapshot } from './refreshable-snapshot';

export interface AccountDeletionServices {
  registry: ChannelRegistry;
  broadcasts: Pick<Broadcasts, 'onDbChanged' | 'onSyncState'>;
  shell: Pick<DesktopShell, 'app' | 'windows'>;
  accountLifecycle: AccountLifecycle;
  backend: Pick<WorkspaceBackend, 'request'>;
  clock: Clock;
  /** Records that the account was deleted and begins to remove its data from this machine. */
  beginDeletedAccountCleanup(): void;
}

/** Serves the `account:*` channels that ask whether the account can be deleted, and delete it. */
export function registerAccountDeletion(services: AccountDeletionServices): Undo {
  const { accountLifecycle, backend, broadcasts, registry } = services;
  const ask = () => backend.request<AccountDeletionEligibility>(commandDocuments.accountDeletionEligibility);
  // The check is repeated at each load because an event can trigger one long after the watch
  // began; for an inactive account it throws before a request is sent.
  const deletionEligibilitySnapshot = new RefreshableSnapshot(async () => {
    accountLifecycle.assertActive();
    return ask();
  }, services.clock);
  const refresh = () => deletionEligibilitySnapshot.refresh();
  const watches = new WatchRegistry<{ end?: Undo }>((watch) => watch.end?.());

  return undoAll([
    () => watches.clear(),
    accountLifecycle.subscribe(({ state }) => {
      // Nothing here restores the watches when the account becomes active again, so a page must
      // subscribe anew.
      if (state !== 'active') watches.clear();
    }),
    broadcasts.onDbChanged(({ tables }) => {
      // An empty list names no table, so it is treated as a change that may concern the workspace
      // list.
      if (tables.length === 0 || changedTables.workspaceList.some((table) => tables.includes(table)))
        refresh();
    }),
    broadcasts.onSyncState(({ status }) => {
      if (status === 'SYNCED') refresh();
    }),
    onWindowFocus(services.shell, refresh),
    registry.registerIpcHandler('account:watchDeletionEligibility', ({ sender }, subscriptionId) => {
      accountLifecycle.assertActive();
      if (typeof subscriptionId !== 'string' || !subscriptionId) throw codedError('INVALID_SUBSCRIPTION');
      // The watch is registered before it has an `end`, so a registration that throws leaves no
      // observer behind in the snapshot. The registry therefore has to accept a watch without one.
      const watch: { end?: Undo } = {};
      watches.watch(sender, subscriptionId, watch);
      watch.end = deletionEligibilitySnapshot.watch((snapshot) => {
        const event: DeletionEligibilityEvent = { subscriptionId, snapshot };
        // A load can finish after the sender is gone; its event is then dropped.
        if (!sender.isDestroyed()) sender.send('account:deletionEligibility', event);
      });
    }),
    registry.registerIpcHandler('account:unwatchDeletionEligibility', ({ sender }, subscriptionId) =>
      watches.unwatch(sender, subscriptionId),
    ),
    serve(registry, {
      'account:deletionEligibility': ask,
      async 'account:deleteMyAccount'({ privSessionId }) {
        const answer = await backend.request<AccountDeletionAnswer>(commandDocuments.deleteMyAccount, {
          input: { privSessionId },
        });
        // Any other status reaches the caller with the local data untouched, and so does a failed
        // request, which throws before this line.
        if (answer.status === 'REQUESTED') services.beginDeletedAccountCleanup();
        return answer;
      },
    }),
  ]);
}

/**
 * Covers the windows that are already open and, through `window-created`, those that open later;
 * each focus listener leaves its undo in the same array.
 */
function onWindowFocus({ app, windows }: AccountDeletionServices['shell'], listener: () => void): Undo {
  const undos: Undo[] = [];
  const follow = (window: ShellWindow) => undos.push(window.on('focus', listener));
  for (const window of windows.all()) follow(window);
  undos.push(app.on('window-created', follow));
  return undoAll(undos);
}
