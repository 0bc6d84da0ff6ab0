// Everything through which the page reaches Telegram, except for its reads of the mirror.

import type { AccountContext } from '../core/account';
import type { FileAccessGuard } from '../core/files';
import type { Broadcasts, ChannelRegistry } from '../core/ipc';
import type { DataStorageSettingsService } from '../core/settings';
import type { DesktopShell, Undo } from '../platform/shell';
import type { Db } from '../services/sqlite';
import { type Clock, systemClock } from '../shared/concurrency';
import { ForumTopicWatcher, TelegramCommandRunner } from './commands';
import { TelegramEntityReader } from './entities';
import { BulkMembershipChannels } from './gate/bulk-membership-channels';
import { assertLocalFilesAllowed } from './gate/local-files';
import { type BulkMembershipJobRunner, MembershipJobChannels } from './gate/membership-job-channels';
import { type BulkMessagingDispatch, TdlibGate } from './gate/tdlib-gate';
import { ChatHistoryPager, MessageSearch } from './history';
import { FileActions, TelegramFileManager } from './media';
import { MessagingService } from './messaging';
import type { PageService } from './page-service';
import type { TelegramRuntime } from './runtime';
import { ChatViewTracker } from './views';

export type { BulkMembershipJobRunner } from './gate/membership-job-channels';

/**
 * What the services need from outside. registerTelegramIpc only hands these on and disposes of
 * none of them; its undo ends just what it registered or made itself.
 */
export interface TelegramIpcOptions {
  runtime: TelegramRuntime;
  account: AccountContext;
  registry: ChannelRegistry;
  broadcasts: Broadcasts;
  shell: Pick<DesktopShell, 'app' | 'clipboard' | 'dialogs' | 'windows'>;
  guard: FileAccessGuard;
  dataStorage: Pick<DataStorageSettingsService, 'getPreferences' | 'onDataStorageSettingsChanged'>;
  /**
   * Passed on as a function, never called while the services are being put together here.
   */
  getDb: () => Db;
  /** Without one the page's membership jobs are not served. */
  membershipJobs?: BulkMembershipJobRunner;
  dispatchBulkMessaging?: BulkMessagingDispatch;
  /**
   * Shared by the services that take a clock; the system's clock when left out.
   */
  clock?: Clock;
}

/** Makes the services behind the page's Telegram channels, once, and empties them whenever the account's session ends. */
export function registerTelegramIpc(options: TelegramIpcOptions): Undo {
  const { broadcasts, clock = systemClock, dataStorage, getDb, guard, registry, runtime, shell } = options;
  const { accountLifecycle, accountStore: account } = options.account;
  // Both are taken off the runtime and called on their own, so they must work without it as their
  // receiver.
  const { invokeDirect, invokeWithRecovery } = runtime;
  // Wrapped so that the guard stays the receiver when a service calls it.
  const allowEmbeddedLocalFiles = (value: unknown) => guard.allowEmbeddedLocalFiles(value);

  // Made first because FileActions and the reader's sticker previews use this same instance, and
  // the updates below feed it.
  const files = new TelegramFileManager({
    clock,
    send: invokeDirect,
    account,
    allowEmbeddedLocalFiles,
    dataStorage,
  });
  // Kept in a variable since the gate needs the same instance as the list of services.
  const topics = new ForumTopicWatcher({ runtime, account, broadcasts, getDb, clock });
  const reader = new TelegramEntityReader({
    runtime,
    account,
    getDb,
    allowEmbeddedLocalFiles,
    previewSticker: (sticker) => files.previewSticker(sticker),
    clock,
  });
  const views = new ChatViewTracker({ send: invokeDirect, account, windows: shell.windows, clock });
  const messaging = new MessagingService({
    send: invokeDirect,
    account,
    assertLocalFilesAllowed: (request) => assertLocalFilesAllowed(guard, request),
  });
  // This list decides what is registered, emptied at the end of a session and disposed of. A
  // service left out would keep the old account's data.
  const services: PageService[] = [
    files,
    new FileActions({ files, account, guard, shell }),
    new TelegramCommandRunner({ runtime, account, getDb, broadcasts, files: guard }),
    topics,
    reader,
    new MessageSearch({ send: invokeWithRecovery, account, allowEmbeddedLocalFiles }),
    new ChatHistoryPager({
      send: invokeWithRecovery,
      account,
      allowEmbeddedLocalFiles,
      // The pager borrows these two lookups from the reader instead of holding the reader itself.
      resolveChat: (chatId) => reader.readEntity('chat', chatId),
      migrated: (chatId) => reader.migrated(chatId),
    }),
    views,
    messaging,
    new BulkMembershipChannels({ runtime, broadcasts, reader, clock }),
  ];
  // Has to come before the loop below, which registers whatever is in the list by then.
  if (options.membershipJobs) {
    services.push(new MembershipJobChannels(options.membershipJobs, options.account));
  }
  for (const service of services) service.register(registry);

  // Not a PageService, so it is neither reset nor disposed of here. It works on the same
  // messaging, reader and topics as the channels, whose state is emptied with the session.
  const gate = new TdlibGate({
    runtime,
    account: accountLifecycle,
    guard,
    messaging,
    reader,
    topics,
    dispatchBulkMessaging: options.dispatchBulkMessaging,
  });
  // It serves requests to the end: a page that is still open when the program shuts down gets refusals, not
  // failures.
  registry.registerIpcHandler('tdlib-invoke', (_event, request) => gate.handleTdlibInvoke(request));
  // Ends what belongs to no service in the list: one handler and two subscriptions.
  const undo = [
    registry.registerIpcHandler('td:searchTelegramEntities', (_event, request) =>
      runtime.searchTelegramEntities(request),
    ),
    runtime.observeUpdates((update) => {
      // Updates outside an active session are dropped; otherwise they would refill the services
      // that the reset has just emptied.
      if (!accountLifecycle.isAccountActive()) return;
      files.update(update);
      views.update(update);
    }),
    accountLifecycle.subscribe(({ state }) => {
      // Any state but active empties the services, so reset may run several times in a row and
      // must bear that.
      if (state !== 'active') for (const service of services) service.reset();
    }),
  ];
  // The subscriptions end first, so no update reaches a service that is already disposed of.
  // Disposing then resets each service and removes its handlers.
  return () => {
    for (const end of undo) end();
    for (const service of services) service.dispose();
  };
}
