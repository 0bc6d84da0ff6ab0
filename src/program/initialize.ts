/*
 * Builds the long-lived services and returns the handles that `Program.runShutdown` later needs to
 * stop them. The database comes first, since the account reset and the Telegram key setup work on
 * it; the Telegram runtime, sync engine, token broker and updater follow, and the IPC channels are
 * registered once these exist. Waiting happens only in the early steps, and after a check for a
 * quit the rest is built in one synchronous stretch. Services that need each other are connected
 * by callbacks after both are made.
 */
import { accountFolders, markLegacyOwnerUnverified } from '../core/account';
import { buildSecrets } from '../core/build-secrets';
import { FileAccessGuard, handleLocalFileRequest, localFileScheme } from '../core/files';
import { startMemoryTrimmer } from '../core/process';
import {
  AccountFiles,
  markRendererResetPending,
  pendingResetRecovery,
  purgeLocalAccount,
} from '../core/session';
import { DataStorageSettingsService, GeneralSettingsService } from '../core/settings';
import { TokenBroker } from '../core/token-broker';
import { UpdateControlManager } from '../core/updates';
import { installContentSecurityPolicy } from '../core/window';
import { createContactsDomain } from '../domains/contacts';
import {
  contactsSchemaPath,
  getDb,
  openDatabase,
  releaseMemory,
  requestDatabaseRebuild,
  schemaFilePath,
} from '../services/sqlite';
import { systemClock } from '../shared/concurrency';
import { logEvent, logOperation } from '../shared/log-record';
import { buildReleaseChannel } from '../shared/release-channel';
import { createSyncEngine, type SyncEngine } from '../sync';
import { DesktopNotificationService } from '../telegram/notifications';
import { createTelegramRuntime, type TelegramRuntime } from '../telegram/runtime';
import { runTelegramEntitySearch } from '../telegram/search';
import { registerMainIpc } from './channels';
import type { ProgramParts } from './program';

/** The services that the initialisation creates and the shutdown stops. */
export interface MainServices {
  /** Whether the database was damaged so badly that unfinished operations on members are gone. */
  hasLostOperations: boolean;
  /**
   * Its shutdown is started before the account's tasks are drained and awaited after them; the
   * database is closed only once it has succeeded.
   */
  runtime: TelegramRuntime;
  /**
   * `Program` gives it a window factory after the initialisation, so that a window opened from
   * here joins an opening in progress.
   */
  notifications: DesktopNotificationService;
  /**
   * Its `quittingForInstall` decides how `Program` treats a quit; until the services exist,
   * `Program` takes it as false.
   */
  updateControlManager: UpdateControlManager;
  supervisor: SyncEngine['supervisor'];
  disposeIpc(): void;
  disposeTokenBroker(): void;
  stopMemoryTrimmer(): void;
}

/**
 * The updater needs a shutdown that `Program` owns, so it receives it as a callback.
 */
interface InitializationHooks {
  /** Shuts the program down before an update takes its place. */
  prepareForInstall(): Promise<void>;
}

/**
 * Creates every long-lived service once, each after those that it needs. After a failure
 * nothing is cleaned up, since the program quits.
 */
export async function initializeMainProcess(
  parts: ProgramParts,
  hooks: InitializationHooks,
): Promise<MainServices> {
  const operation = logOperation('startup', 'main_initialize');
  try {
    // The `await` matters: returning the bare promise would let a rejection pass by the `catch`,
    // and the operation would stay without its error entry.
    const services = await createServices(parts, hooks);
    operation.success();
    return services;
  } catch (error) {
    operation.error(error);
    // Rethrown so that the promise which `Program` keeps stays rejected, and later callers meet
    // the same failure instead of a second attempt.
    throw error;
  }
}

async function createServices(
  parts: ProgramParts,
  { prepareForInstall }: InitializationHooks,
): Promise<MainServices> {
  const { account, broadcasts, observability, profileFolder, registry, secureStorage, shell, tdChangeBus } =
    parts;
  const { telegramKey, recovery } = secureStorage;
  const clock = systemClock;
  installContentSecurityPolicy(shell.session);

  const files = new FileAccessGuard(profileFolder);
  files.initFileAccessRoots();
  // Not awaited, so that clearing old pasted media does not hold up the start.
  void files.prunePastedMedia();

  // Must precede every `getDb()` call below.
  const hasLostOperations = openProfileDatabase(parts);
  const accountFiles = new AccountFiles(profileFolder, files, () =>
    telegramKey.invalidateTelegramDatabaseKey(),
  );
  await pendingResetRecovery(getDb(), accountFiles);
  // The callback lets the key setup wipe the account. The purge comes first, so if it fails, no
  // reset is marked for the renderer.
  await telegramKey.initTelegramDatabaseKey(accountFolders(profileFolder).telegramDatabase, async () => {
    await purgeLocalAccount(getDb(), accountFiles);
    markRendererResetPending(getDb());
  });
  // The steps above may wait for the user to unlock a store, and the program may be shut down meanwhile. That
  // shutdown would not stop the services created below.
  if (account.accountLifecycle.getState().state === 'shutting-down') {
    throw new Error('The program was asked to quit while it started');
  }

  const generalSettings = new GeneralSettingsService(profileFolder, shell.session);
  generalSettings.applySpellCheckerSetting();
  const dataStorageSettings = new DataStorageSettingsService(profileFolder);

  const notifications = new DesktopNotificationService({ shell, account, broadcasts, getDb, profileFolder });
  const runtime = createTelegramRuntime({
    port: parts.telegramPort,
    app: shell.app,
    secrets: buildSecrets,
    observability,
    telegramKey,
    recovery,
    account,
    broadcasts,
    getDb,
    tdChangeBus,
    tdListPrimer: parts.tdListPrimer,
    desktopNotificationService: notifications,
    runTelegramEntitySearch,
  });
  runtime.ensureClient();
  logEvent('info', 'startup.tdlib.ready');
  shell.session.handleScheme(localFileScheme, (request) => handleLocalFileRequest(files, request));

  // Node.js loads its `fetch` with the first of these, for 20 ms: now, and not while the account opens.
  new Headers();
  const contacts = createContactsDomain({ getDb, account, clock });
  // The engine takes `getDb` itself, not its result, so it asks for the database when it needs it.
  const engine = createSyncEngine({
    createContactSync: contacts.createContactSync,
    getDb,
    account,
    broadcasts,
    files,
    clock,
    endpoint: parts.graphqlUrl,
    reporter: observability.crashReporter,
    restartHost: {
      requestDatabaseRebuild,
      // Arrow functions keep `this` bound to the tracker, the marker and the app when the engine
      // calls them on its own.
      markQuitTrigger: (trigger) => parts.quitTriggers.mark(trigger),
      writeCleanExitMarker: () => parts.exitMarker.writeCleanExitMarker(),
      relaunch: () => shell.app.relaunch(),
      exit: (code) => shell.app.exit(code),
    },
    // Any state other than `connected` is reported as not connected.
    onSubscriptionStatus: (state) => observability.setWebsocketConnected(state === 'connected'),
  });
  // Engine and broker depend on each other: the engine asks the broker for tokens, and the broker
  // tells the supervisor whether tokens can be had. Both links are therefore made once the two
  // exist.
  const tokenBroker = new TokenBroker({ shell, registry });
  engine.gql.setTokenProvider(({ forceRefresh }) => tokenBroker.requestToken(forceRefresh));
  tokenBroker.setAvailabilityListener((ready) => engine.supervisor.setTokenProviderReady(ready));

  const updateControlManager = new UpdateControlManager({
    shell,
    gql: engine.gql,
    channel: buildReleaseChannel,
    installId: parts.installationId,
    logger: observability.logger,
    quitTriggers: parts.quitTriggers,
    prepareForInstall,
  });
  // `...parts` comes first, so a service named below would win over a part of the same name.
  const disposeIpc = registerMainIpc({
    ...parts,
    accountFiles,
    clock,
    contacts,
    dataStorageSettings,
    engine,
    files,
    generalSettings,
    notifications,
    runtime,
    onSessionReady: () => {
      // In an unpackaged run the updater is not told that a session is ready.
      if (shell.app.isPackaged) updateControlManager.onSessionReady();
    },
  });
  logEvent('info', 'startup.ipc.registered');
  observability.startHealthBeacon();
  // The memory trimmer starts while this object is built; the field holds the function that stops
  // it.
  return {
    hasLostOperations,
    runtime,
    notifications,
    updateControlManager,
    supervisor: engine.supervisor,
    disposeIpc,
    disposeTokenBroker: () => tokenBroker.dispose(),
    stopMemoryTrimmer: startMemoryTrimmer(clock, () => releaseMemory(getDb())),
  };
}

/** Returns whether unfinished operations were lost with a damaged database. */
function openProfileDatabase({ profileFolder, shell }: ProgramParts): boolean {
  const { app } = shell;
  const folders = {
    isPackaged: app.isPackaged,
    resourcesFolder: app.getPath('resources'),
    appFolder: app.getPath('app'),
  };
  // Read as soon as `openDatabase` returns, so a loss counts only if `onLoss` is called during
  // that call.
  let hasLostOperations = false;
  const path = openDatabase({
    profileFolder,
    schemaFile: schemaFilePath(folders),
    contactsSchemaFile: contactsSchemaPath(folders),
    beforeReset: markLegacyOwnerUnverified,
    onLoss() {
      hasLostOperations = true;
    },
  });
  logEvent('info', 'startup.sqlite.ready', { db_path: path });
  return hasLostOperations;
}
