/*
 * Connects the services of the program to the channels through which the page sends its requests.
 * Everything happens in one function that registers group after group on the same registry. The
 * order follows the dependencies: the runner of membership jobs, the account channels and the
 * workspace watch must exist before the organization channels that receive them. What the groups
 * return for stopping is gathered in a list, and the caller gets one function that works through
 * it.
 */
import { registerFeedbackIpc } from '../core/feedback';
import { type FileAccessGuard, registerFileIpc } from '../core/files';
import { registerSecureAuthIpc } from '../core/secure-storage';
import { type AccountFiles, purgeLocalAccount, registerAccountIpc } from '../core/session';
import {
  type DataStorageSettingsService,
  type GeneralSettingsService,
  registerSettingsIpc,
} from '../core/settings';
import type { ContactsDomain } from '../domains/contacts';
import { BulkMembershipJobRunner, createBulkMessagingDispatch, registerOrganizationIpc } from '../operations';
import { getDb } from '../services/sqlite';
import type { Clock } from '../shared/concurrency';
import { resolveReleaseChannelConfig } from '../shared/release-channel';
import {
  registerDbIpc,
  registerQuickLinkIconIpc,
  registerSyncIpc,
  registerWorkspaceWatch,
  type SyncEngine,
} from '../sync';
import { type DesktopNotificationService, registerNotificationIpc } from '../telegram/notifications';
import { registerTelegramIpc } from '../telegram/page-services';
import { registerProjectionReadIpc } from '../telegram/reads';
import type { TelegramRuntime } from '../telegram/runtime';
import type { ProgramParts } from './program';

/**
 * The whole object is also spread into registerOrganizationIpc, so a member added here reaches
 * that group as well, unless one of the names given there replaces it.
 */
export interface ChannelServices extends ProgramParts {
  accountFiles: AccountFiles;
  clock: Clock;
  contacts: ContactsDomain;
  dataStorageSettings: DataStorageSettingsService;
  engine: SyncEngine;
  files: FileAccessGuard;
  generalSettings: GeneralSettingsService;
  notifications: DesktopNotificationService;
  runtime: TelegramRuntime;
  onSessionReady(): void;
}

/** Registers every group of channels; returns a function that stops those with timers and listeners. */
export function registerMainIpc(services: ChannelServices): () => void {
  const {
    account,
    broadcasts,
    clock,
    engine,
    files,
    observability,
    registry,
    runtime,
    secureStorage,
    shell,
  } = services;
  // The request client and the supervisor both come from the engine, so the groups below share one
  // instance of each.
  const { gql, supervisor } = engine;
  const accountLifecycle = account.accountLifecycle;

  const disposeQuickLinks = registerQuickLinkIconIpc(registry, {
    account,
    files,
    clock,
    domains: resolveReleaseChannelConfig().faviconDomains,
  });
  registerDbIpc({
    registry,
    getDb,
    broadcasts,
    files,
    clock,
    onUnknownMembers: (orgId) => runtime.hydrateWorkspaceChats(orgId),
    searchOf: runtime.workspacePeople.searchOf,
  });
  registerProjectionReadIpc({
    registry,
    getDb,
    // Looked up at each call, because the session can be set and cleared while the channels stay
    // registered.
    getViewerId: () => accountLifecycle.getActiveTelegramUserId(),
    runtime: {
      isListLoaded: (key) => runtime.isListLoaded(key),
      hydrateWorkspaceChats: runtime.hydrateWorkspaceChats,
      ensureChatSummaries: (request) => runtime.entities.ensureChatSummaries(request),
    },
    allowEmbeddedLocalFiles: (value) => files.allowEmbeddedLocalFiles(value),
  });
  const { findUnseen } = runtime.workspacePeople;
  // A single runner goes to both the Telegram and the organization channels, so that both work
  // with the same jobs. A second instance would keep its own state.
  const membershipJobs = new BulkMembershipJobRunner({
    runtime,
    findUnseen,
    account,
    broadcasts,
    getDb,
    clock,
  });
  const disposeTelegram = registerTelegramIpc({
    runtime,
    account,
    registry,
    broadcasts,
    shell,
    guard: files,
    dataStorage: services.dataStorageSettings,
    membershipJobs,
    dispatchBulkMessaging: createBulkMessagingDispatch({ broadcasts, clock, files }),
    getDb,
    clock,
  });
  registerNotificationIpc({ registry, messages: shell.messages, service: services.notifications });
  registerSettingsIpc({
    registry,
    general: services.generalSettings,
    dataStorage: services.dataStorageSettings,
  });
  // The recovery dialog receives the shutdown as a function, so the runtime keeps running until
  // the dialog calls it.
  const disposeSecureAuth = registerSecureAuthIpc(
    registry,
    secureStorage.files,
    secureStorage.authTokenStore,
    (error) => secureStorage.recovery.showSecureSessionRecoveryDialog(error, () => runtime.shutdown()),
  );
  // Kept as an object, because the organization channels use its reset part and the list of
  // disposers its `dispose`.
  const accountIpc = registerAccountIpc({
    registry,
    broadcasts,
    account,
    db: getDb,
    telegram: runtime,
    workspaces: {
      // Setting a session runs inside `whileOpening`, so the runtime surrounds the whole call.
      // Clearing goes straight to the supervisor.
      setSession: (session) => runtime.whileOpening(() => supervisor.setSession(session)),
      clearSession: () => supervisor.clearSession(),
    },
    onSessionReady: services.onSessionReady,
    refreshToken: () => gql.getFreshToken(true),
    registerPersistedAvatarFiles: () => engine.avatarCache.registerPersistedAvatarFiles(),
    reset: {
      // The database is fetched when the purge runs, not when the channels are registered.
      purgeLocalAccount: () => purgeLocalAccount(getDb(), services.accountFiles),
      quitTriggers: services.quitTriggers,
      app: shell.app,
    },
    clock,
  });
  const disposeFeedback = registerFeedbackIpc({
    registry,
    account,
    app: shell.app,
    request: (document, variables) => gql.request(document, variables),
    getMe: () => runtime.invokeDirect('getMe'),
  });
  registerSyncIpc(registry, supervisor);
  // Has to come before registerOrganizationIpc, which receives the watch.
  const workspaceWatch = registerWorkspaceWatch({
    shell,
    registry,
    account,
    broadcasts,
    files,
    getDb,
    supervisor,
    clock,
  });
  const disposeOperations = registerOrganizationIpc({
    ...services,
    watch: workspaceWatch,
    jobs: membershipJobs,
    getDb,
    // Wrapped in a function, so the cleanup begins when an operation calls for it and not during
    // registration.
    beginDeletedAccountCleanup: () => accountIpc.reset.deletedAccount.begin(),
  });
  // Joins the two parts of the engine: a failed authorization is passed to the supervisor with the
  // id of the organization it concerns.
  gql.setAuthorizationFailureHandler((organizationId) => supervisor.onAuthorizationFailure(organizationId));
  registerFileIpc({
    registry,
    shell,
    guard: files,
    observability,
    // Gives null as long as there is no client, so callers must ask again each time instead of
    // keeping the answer. The name of the method is taken from the request: { _: 'getMe' } becomes
    // invokeDirect('getMe', { _: 'getMe' }).
    getTelegram: () => (runtime.getClient() ? (request) => runtime.invokeDirect(request._, request) : null),
  });
  const disposeContacts = services.contacts.registerChannels({
    registry,
    broadcasts,
    gql,
    supervisor,
    runtime,
    files,
  });

  // Stopped from the top down. The organization channels come before the workspace watch because
  // they were given it and may use it until they stop.
  const disposers = [
    disposeContacts,
    disposeTelegram,
    disposeQuickLinks,
    () => accountIpc.dispose(),
    disposeSecureAuth,
    disposeFeedback,
    disposeOperations,
    () => workspaceWatch.dispose(),
  ];
  // Each is removed from the list before it runs, so that a repeated shutdown continues with the rest.
  return () => {
    // If the third disposer throws, three are already gone, and the next call begins with the
    // fourth. Once the list is empty, a call does nothing.
    for (let dispose = disposers.shift(); dispose; dispose = disposers.shift()) dispose();
  };
}
