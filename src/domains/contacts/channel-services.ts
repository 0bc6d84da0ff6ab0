import type { AccountContext, AccountLifecycle } from '../../core/account';
import type { FileAccessGuard } from '../../core/files';
import type { Broadcasts, ChannelRegistry } from '../../core/ipc';
import type { Db } from '../../services/sqlite';
import type { Clock } from '../../shared/concurrency';
import type { SyncSupervisor } from '../../sync';
import type { TelegramRuntime } from '../../telegram/runtime';
import type { ContactsServiceOptions, Reconciliation } from './service/context';

/** The services that the contact channels need. */
export interface ContactChannelServices extends ContactsServiceOptions {
  registry: ChannelRegistry;
  account: AccountContext;
  broadcasts: Broadcasts;
  supervisor: Reconciliation & Pick<SyncSupervisor, 'getCurrentTelegramUserId'>;
  runtime: Pick<TelegramRuntime, 'ensurePeopleProjection'>;
  /** Allows the page to load the pictures of the people in an answer. */
  files: Pick<FileAccessGuard, 'allowEmbeddedLocalFiles'>;
  getDb(): Db;
  clock: Clock;
}

/** Calls back whenever the account's published state is not active; returns a function that unsubscribes. */
export function whenAccountLeaves(lifecycle: AccountLifecycle, callback: () => void): () => void {
  return lifecycle.subscribe(({ state }) => {
    if (state !== 'active') callback();
  });
}
