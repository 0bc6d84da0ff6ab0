import type { AccountContext, AccountLifecycle } from '../../core/account';
import type { FileAccessGuard } from '../../core/files';
import type { Broadcasts, ChannelRegistry } from '../../core/ipc';
import type { Db } from '../../services/sqlite';
import type { Clock } from '../../shared/concurrency';
import type { SyncSupervisor } from '../../sync';
import type { TelegramRuntime } from '../../telegram/runtime';
import type { ContactsServiceOptions, Reconciliation } from './service/context';

/** What the channels of the contacts stand on. */
export interface ContactChannelServices extends ContactsServiceOptions {
  registry: ChannelRegistry;
  account: AccountContext;
  broadcasts: Broadcasts;
  supervisor: Reconciliation & Pick<SyncSupervisor, 'getCurrentTelegramUserId'>;
  runtime: Pick<TelegramRuntime, 'ensurePeopleProjection'>;
  /** Lets the page load the pictures of the people that it is told of. */
  files: Pick<FileAccessGuard, 'allowEmbeddedLocalFiles'>;
  getDb(): Db;
  clock: Clock;
}

/** Calls back whenever the account is published as anything but active; returns a function that unsubscribes. */
export function whenAccountLeaves(lifecycle: AccountLifecycle, callback: () => void): () => void {
  return lifecycle.subscribe(({ state }) => {
    if (state !== 'active') callback();
  });
}
