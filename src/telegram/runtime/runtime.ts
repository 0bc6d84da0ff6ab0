import { rm } from 'node:fs/promises';
import { type AccountContext, accountFolders } from '../../core/account';
import type { BuildSecrets } from '../../core/build-secrets';
import type { Broadcasts } from '../../core/ipc';
import type { MainObservability } from '../../core/observability';
import {
  isDatabaseKeyError,
  type SecureSessionRecovery,
  type TelegramDatabaseKey,
} from '../../core/secure-storage';
import type { TelegramResetResult, TelegramSession } from '../../core/session';
import type { ShellApp } from '../../platform/shell';
import { type Db, prepared } from '../../services/sqlite';
import { type Clock, delay, failAfter, systemClock } from '../../shared/concurrency';
import { errorMessage, errorName } from '../../shared/error-text';
import { logEvent } from '../../shared/log-record';
import type { PeopleReadiness } from '../../shared/people-directory';
import type {
  ChatListKey,
  TelegramEntitySearchItem,
  TelegramEntitySearchRequest,
} from '../../shared/telegram-records';
import type { Td, TdChangeBus } from '../mirror';
import type { TelegramClient, TelegramPort } from '../port';
import { checked, type SendRequest } from '../requests';
import { BulkMembership } from './bulk-membership';
import { createTdlibClient } from './client';
import { TelegramConnection } from './connection';
import { createDatabaseKeyRecovery } from './database-key-recovery';
import { type AccentColors, UpdateDispatcher, type UpdateObserver } from './dispatcher';
import { EntityFetcher } from './entity-fetcher';
import type { TdListPrimer } from './list-primer';
import { logOutOrDestroyClient } from './log-out';
import { MirrorBinding } from './mirror-binding';
import { createPeopleCatalogLoader } from './people-catalog';
import { RuntimeShutdown } from './shutdown';
import { createWorkspaceHydrator } from './workspace-hydrator';
import { createWorkspacePeople, type WorkspacePeople } from './workspace-people';

/** The chat lists wait no longer for the account, which may in turn wait for a silent backend. */
const OPENING_PATIENCE_MS = 3_000;
/** How long a page draws the first chats once the account is open. */
const DRAWING_MS = 250;

/** What entity search needs to read the mirror and to ask Telegram. */
export interface EntitySearchContext {
  db: Db;
  tdInvoke: SendRequest;
  /** The account's own Telegram user. */
  viewerId: string;
}

export interface TelegramRuntimeOptions {
  port: TelegramPort;
  app: Pick<ShellApp, 'getPath' | 'platform' | 'version'>;
  secrets: Pick<BuildSecrets, 'telegramApiId' | 'telegramApiHash'>;
  /** The application's language, such as "de-DE". */
  locale?: string;
  observability: Pick<MainObservability, 'crashReporter' | 'setTdlibConnected'>;
  telegramKey: Pick<TelegramDatabaseKey, 'getTelegramDatabaseKey' | 'invalidateTelegramDatabaseKey'>;
  recovery: Pick<SecureSessionRecovery, 'showSecureSessionRecoveryDialog'>;
  account: AccountContext;
  broadcasts: Pick<Broadcasts, 'sendToAll' | 'broadcastDbChanged'>;
  getDb: () => Db;
  tdChangeBus: TdChangeBus;
  tdListPrimer: TdListPrimer;
  desktopNotificationService: { handleTdlibUpdate: UpdateObserver };
  runTelegramEntitySearch: (
    request: TelegramEntitySearchRequest,
    context: EntitySearchContext,
  ) => Promise<{ items: TelegramEntitySearchItem[] }>;
  clock?: Clock;
  /** From 0 up to, but not including, 1. */
  random?: () => number;
}

export function createTelegramRuntime(options: TelegramRuntimeOptions): TelegramRuntime {
  return new TelegramRuntime(options);
}

/** The one owner of the Telegram client, from its first parameters to its orderly close. */
export class TelegramRuntime implements TelegramSession {
  private readonly clock: Clock;
  private readonly connection: TelegramConnection;
  private readonly binding: MirrorBinding;
  private readonly dispatcher: UpdateDispatcher;
  private readonly shutdownTask: RuntimeShutdown;
  private readonly recoverDatabaseKey: () => Promise<void>;
  /** Adds and removes many users in many chats. */
  readonly membership: BulkMembership;
  /** Fetches single chats, groups and forums into the mirror. */
  readonly entities: EntityFetcher;
  /** How far the people that the account knows are in the mirror; loads them where that is due or forced. */
  readonly ensurePeopleProjection: (force?: boolean) => PeopleReadiness;
  /** The members of workspaces, as far as Telegram's library knows them. */
  readonly workspacePeople: WorkspacePeople;
  /** Fetches what the mirror lacks of a workspace, in the background; without one, ends what is under way. */
  readonly hydrateWorkspaceChats: (workspaceId?: string | null) => void;

  constructor(private readonly options: TelegramRuntimeOptions) {
    const { account, broadcasts, getDb, observability, tdChangeBus, tdListPrimer } = options;
    const { accountLifecycle, accountStore } = account;
    const clock = options.clock ?? systemClock;
    const connection = new TelegramConnection(accountLifecycle);
    const binding = new MirrorBinding({
      connection,
      account,
      getDb,
      changeBus: tdChangeBus,
      primer: tdListPrimer,
      clock,
    });
    this.clock = clock;
    this.connection = connection;
    this.binding = binding;
    this.dispatcher = new UpdateDispatcher({
      connection,
      isAccountActive: () => accountLifecycle.isAccountActive(),
      keepForProjection: (update) => binding.keepEarlyUpdate(update),
      onAuthorizationState: () => binding.updatePrimerAuthorization(),
      notify: (update) => options.desktopNotificationService.handleTdlibUpdate(update),
      sendToWindows: (update) => broadcasts.sendToAll('tdlib-update', update as Td.Update),
    });
    this.shutdownTask = new RuntimeShutdown({
      connection,
      binding,
      setTdlibConnected: (connected) => observability.setTdlibConnected(connected),
      clock,
    });
    this.recoverDatabaseKey = createDatabaseKeyRecovery(options.recovery, () => this.shutdown());
    this.membership = new BulkMembership({
      accountLifecycle,
      hasClient: () => connection.client !== null,
      send: this.invokeDirect,
      clock,
      random: options.random,
    });
    this.entities = new EntityFetcher({
      connection,
      accountStore,
      getDb,
      changeBus: tdChangeBus,
      primer: tdListPrimer,
      forumTopicRefresher: () => binding.forumTopicRefresher,
      clock,
    });
    const project = (user: Td.user) => binding.ingest({ _: 'updateUser', user });
    this.ensurePeopleProjection = createPeopleCatalogLoader({
      generation: () => connection.generation,
      available: () =>
        connection.client !== null &&
        connection.isAuthorized() &&
        binding.isReady &&
        !connection.isShuttingDown &&
        accountLifecycle.isAccountActive(),
      catalogReady: () => tdListPrimer.isReconciled('main') && tdListPrimer.isReconciled('archive'),
      send: this.invokeWhileProjecting,
      missingPrivateUserIds: () => readMissingPrivateUserIds(getDb()),
      project,
      whenProjecting: () => tdListPrimer.whenProjecting(),
      flush: () => binding.flush(),
      complete: (contactIds) =>
        accountStore.commit(getDb(), (db) => {
          for (const userId of forgetOtherContacts(db, contactIds)) tdChangeBus.markUserChanged(userId);
        }),
      changed: tdChangeBus.markPeopleChanged,
      clock,
    });
    const hydration = {
      getDb,
      getGeneration: () => connection.generation,
      canHydrate: () =>
        connection.client !== null && !connection.isShuttingDown && accountLifecycle.isAccountActive(),
      clock,
    };
    this.workspacePeople = createWorkspacePeople({
      ...hydration,
      send: this.invokeWhileProjecting,
      project,
      onSearchEnded: (orgId) => broadcasts.broadcastDbChanged({ orgId, tables: ['memberships'] }),
    });
    this.hydrateWorkspaceChats = createWorkspaceHydrator({
      ...hydration,
      ensure: (request) => this.entities.ensureChatSummaries(request),
      fetchPeople: this.workspacePeople.fetch,
      reportError: (error) =>
        logEvent('warn', 'td.workspace.hydration_failed', { errorName: errorName(error) }),
    });
  }

  // ------------------------------------------------------------------------------------- client and updates

  /** The client, made on the first call. */
  ensureClient(): TelegramClient {
    if (this.connection.isShuttingDown) throw new Error('TDLib runtime is shutting down');
    return this.connection.client ?? this.openClient();
  }

  getClient(): TelegramClient | null {
    return this.connection.client;
  }

  /** Calls the observer with every update, before all other receivers. */
  observeUpdates(observer: UpdateObserver): () => void {
    return this.dispatcher.observe(observer);
  }

  /** The last updates about accent colours, which Telegram sends once. */
  getCachedAccentColors(): AccentColors {
    return this.dispatcher.accentColors;
  }

  /** Whether the user is signed in to Telegram. */
  isAuthorized(): boolean {
    return this.connection.isAuthorized();
  }

  /** Calls the listener with the present state at once, then with every change. */
  onAuthorizationChanged(listener: (authorized: boolean) => void): () => void {
    return this.connection.onAuthorizationChanged(listener);
  }

  // ----------------------------------------------------------------------------------- projection and close

  /** Binds the projection to the client while the account is active. */
  bindGatewayIfReady(): void {
    this.binding.bindIfReady();
  }

  /** Closes the client for good; fails when it does not close in time, and may then be called again. */
  shutdown(timeoutMs?: number): Promise<void> {
    return this.shutdownTask.run(timeoutMs);
  }

  /** Signs out of Telegram, or at least forgets the session, and removes everything that Telegram has stored here. */
  async resetAccount(): Promise<TelegramResetResult> {
    const { client } = this.connection;
    this.binding.stop();
    this.connection.setAuthorized(false);
    const telegramReset = client && !client.isClosed() ? await this.logOut(client) : 'logged_out';
    if (this.connection.client === client) this.connection.release();
    this.dispatcher.forgetAccentColors();
    this.options.observability.setTdlibConnected(false);
    const { telegramDatabase, telegramFiles } = accountFolders(this.options.app.getPath('userData'));
    for (const folder of [telegramDatabase, telegramFiles]) {
      await rm(folder, { recursive: true, force: true });
    }
    await this.options.telegramKey.invalidateTelegramDatabaseKey();
    return { telegramReset, nativeClosed: true };
  }

  /** Ends the mirroring of the account; updates are dropped until it is started again. */
  stopAccountProjection(): void {
    this.binding.stop();
  }

  startAccountProjection(): void {
    this.binding.start();
  }

  /** Opens the account. If its chats are stored, these are shown first, and the lists are loaded again after that. */
  whileOpening<T>(open: () => Promise<T>): Promise<T> {
    const opened = open();
    if (hasStoredChats(this.options.getDb())) {
      void this.options.tdListPrimer.runForegroundTask(async () => {
        const isLate = () => new Error('The account is not open yet');
        await failAfter(this.clock, OPENING_PATIENCE_MS, opened, isLate).catch(() => {}); // the caller hears of a failure
        await delay(this.clock, DRAWING_MS);
      });
    }
    return opened;
  }

  // ----------------------------------------------------------------------------------------------- requests

  /** Sends one request; Telegram's refusal reaches the caller as it is. */
  readonly invokeDirect = checked(async (method, fields) => this.connection.send({ ...fields, _: method }));

  /** The same, with a failure of its own for a client that has been closed. */
  readonly invokeWithRecovery = checked(async (method, fields) => {
    try {
      return await this.connection.send({ ...fields, _: method });
    } catch (error) {
      if (!errorMessage(error).includes('closed client')) throw error;
      throw new Error(`TDLIB_CLIENT_CLOSED_RESTART_REQUIRED:${method}`, { cause: error });
    }
  });

  /**
   * Sets the test for forums whose topics a window shows; those of the others are mostly fetched when they are
   * opened.
   */
  setForumsShown(isShown: (chatId: string) => boolean): void {
    this.binding.isForumShown = isShown;
  }

  /** Whether Telegram has sent the chat list to its end since the start. */
  isListLoaded(key: ChatListKey): boolean {
    return this.options.tdListPrimer.isLoaded(key);
  }

  async searchTelegramEntities(
    request: TelegramEntitySearchRequest,
  ): Promise<{ items: TelegramEntitySearchItem[] }> {
    this.hydrateWorkspaceChats(request.filters?.workspaceId);
    return this.options.runTelegramEntitySearch(request, {
      db: this.options.getDb(),
      tdInvoke: this.invokeDirect,
      viewerId: this.options.account.accountLifecycle.getActiveTelegramUserId(),
    });
  }

  // ------------------------------------------------------------------------------------------------ private

  private openClient(): TelegramClient {
    const { app, locale, observability, port, secrets, telegramKey } = this.options;
    this.connection.setAuthorized(false);
    return observability.crashReporter.span('tdlib_init', 'tdlib.init', () => {
      const client = createTdlibClient({
        port,
        app,
        secrets,
        locale: locale ?? Intl.DateTimeFormat().resolvedOptions().locale,
        getTelegramDatabaseKey: () => telegramKey.getTelegramDatabaseKey(),
      });
      const stopUpdates = client.onUpdate((update) => this.dispatcher.dispatch(update));
      const stopErrors = client.onError((error) => this.onClientError(error));
      this.connection.attach(client, () => {
        stopUpdates();
        stopErrors();
      });
      observability.setTdlibConnected(true);
      return client;
    });
  }

  private onClientError(error: unknown): void {
    if (isDatabaseKeyError(error)) void this.recoverDatabaseKey();
    else logEvent('warn', 'tdlib.client_error', { error: errorMessage(error) });
  }

  private async logOut(client: TelegramClient): Promise<TelegramResetResult['telegramReset']> {
    const warn = (event: string) => (error: unknown) =>
      logEvent('warn', event, { error: errorMessage(error) });
    try {
      return await logOutOrDestroyClient(
        client,
        {
          onLogoutFallback: warn('tdlib.logout.local_destroy_fallback'),
          onDestroyFailure: warn('tdlib.logout.destroy_failed'),
        },
        this.clock,
      );
    } catch (error) {
      warn('tdlib.logout.close_failed')(error);
      throw error;
    }
  }

  /** For work that projects what it fetches: waits until the projection takes it. */
  private readonly invokeWhileProjecting = checked(async (method, fields) => {
    await this.options.tdListPrimer.whenProjecting();
    return this.connection.send({ ...fields, _: method });
  });
}

function hasStoredChats(db: Db): boolean {
  return prepared(db, "SELECT 1 FROM td_chat_positions WHERE list_kind = 'main' LIMIT 1").get() !== undefined;
}

/** A private chat's id is its user's. */
function readMissingPrivateUserIds(db: Db): string[] {
  return prepared<{ chat_id: string }>(
    db,
    `SELECT DISTINCT c.chat_id
     FROM td_chats c JOIN td_chat_positions p ON p.chat_id = c.chat_id AND p.list_kind IN ('main', 'archive')
     WHERE c.type = 'chatTypePrivate'
       AND NOT EXISTS (SELECT 1 FROM td_users u WHERE u.user_id = c.chat_id)`,
  )
    .all()
    .map(({ chat_id }) => chat_id);
}

/** Removes the contact flag from every user that is not among these, and returns their ids. */
function forgetOtherContacts(db: Db, contactIds: ReadonlySet<string>): string[] {
  const forget = prepared(db, 'UPDATE td_users SET is_contact=0 WHERE user_id=?');
  const former = prepared<{ user_id: string }>(db, 'SELECT user_id FROM td_users WHERE is_contact=1')
    .all()
    .map(({ user_id }) => user_id)
    .filter((userId) => !contactIds.has(userId));
  for (const userId of former) forget.run(userId);
  return former;
}
