/*
 * Assembles the main program from its platform shell and Telegram port, then hands control to one
 * `Program`. The parts that live for the whole run are built here and passed on together, while
 * the heavier services are loaded through `Program.loadServices`. A run takes one of three ways
 * out: exit code 0 when the profile cannot be claimed, a plain quit for an installer run, or a
 * normal start. In a normal start, loading the service code overlaps with the shell becoming
 * ready, and `Program.open` runs after both.
 */
import { createAccountContext } from '../core/account';
import { localFileScheme } from '../core/files';
import { Broadcasts, ChannelRegistry } from '../core/ipc';
import { MainObservability, runLoggerSelfTest, startCrashReporting } from '../core/observability';
import {
  ExitMarkerFile,
  installCrashHooks,
  loadInstallationId,
  logLaunchContext,
  QuitTriggerTracker,
} from '../core/process';
import { applyProfileDirectory, resolveApplicationId } from '../core/profile';
import { createSecureStorage } from '../core/secure-storage';
import { isTrustedAppUrl, MainWindows, resolveWindowEnvironment } from '../core/window';
import type { DesktopShell } from '../platform/shell';
import { buildValues } from '../shared/build-values';
import { buildCrashReportOptions } from '../shared/crash-report-options';
import { logEvent, setEventLogger } from '../shared/log-record';
import { buildRelease, buildReleaseChannel, resolveReleaseChannelConfig } from '../shared/release-channel';
import { createTdChangeBus } from '../telegram/mirror/change-bus';
import type { TelegramPort } from '../telegram/port';
import { TdListPrimer } from '../telegram/runtime/list-primer';
import { Program } from './program';

/**
 * Whatever touches the platform or Telegram is handed in here, which lets the tests run the same
 * start with a scripted shell and a sandbox Telegram.
 */
export interface ProgramEnvironment {
  shell: DesktopShell;
  telegramPort: TelegramPort;
  /** The folder of the running main program, which contains the bridge; the page is next to it. */
  programFolder: string;
}

/**
 * Everything that happens when the main program loads, in order: the profile before any file in it,
 * the log before anything that is logged, the guard of the channels before any channel. The
 * launcher reports a failure.
 */
export async function startProgram({
  shell,
  telegramPort,
  programFolder,
}: ProgramEnvironment): Promise<void> {
  const { app, session } = shell;
  const isInstallerRun = app.handleInstallerEvent();
  const account = createAccountContext();
  const quitTriggers = new QuitTriggerTracker();
  const { graphqlUrl } = resolveReleaseChannelConfig();
  if (!graphqlUrl) throw new Error('Missing APPSYNC_URL for AppSync client');

  const profile = applyProfileDirectory(app);
  // An installer run skips the claim, so it gets through even while another run holds the profile.
  // The exit must stay ahead of `loadInstallationId`, so that a second start leaves no
  // `install-id.json` behind.
  if (!isInstallerRun && !(await app.claimProfile())) return app.exit(0); // the running program shows its window
  // This only declares what the scheme may do; `createServices` attaches its handler later,
  // through `handleScheme`.
  session.registerScheme(localFileScheme, {
    standard: true,
    secure: true,
    corsEnabled: true,
    supportFetch: true,
    stream: true,
  });

  const crashReporter = await startCrashReporting(
    buildCrashReportOptions({
      channel: buildReleaseChannel,
      isPackaged: app.isPackaged,
      dsn: buildValues.crashReportDsn,
      release: buildRelease,
      devEnabled: false,
    }),
  );
  app.setUserModelId(resolveApplicationId());
  const installationId = loadInstallationId(profile.userDataPath);
  const observability = new MainObservability({
    shell,
    profileFolder: profile.userDataPath,
    channel: buildReleaseChannel,
    release: buildRelease,
    commit: buildValues.commit,
    installationId,
    crashReporter,
  });
  const { logger } = observability;
  setEventLogger(logger);
  if (!app.isPackaged && process.env.OBSERVABILITY_SELF_TEST === '1') runLoggerSelfTest(logger);

  const registry = new ChannelRegistry(shell.messages, account);
  registry.installIpcAutoLogging();
  const broadcasts = new Broadcasts(shell.windows);
  broadcasts.setSyncStateHook((event) => observability.updateSyncState(event));
  installCrashHooks(app, logger);
  // `Program.open` ends this span before it initialises the services, so the span does not cover
  // their creation.
  const endStartSpan = crashReporter.startSpan('app_start_to_ready', 'app.startup');
  const tdChangeBus = createTdChangeBus((changes) => broadcasts.broadcastTdChanged(changes));

  const environment = resolveWindowEnvironment(app, programFolder);
  registry.setTrustedRendererTest((url) => isTrustedAppUrl(url, environment));
  const exitMarker = new ExitMarkerFile({ profileFolder: profile.userDataPath, app, logger });
  const program = new Program({
    shell,
    telegramPort,
    account,
    registry,
    broadcasts,
    observability,
    tdChangeBus,
    tdListPrimer: new TdListPrimer(account.taskDrain),
    quitTriggers,
    exitMarker,
    graphqlUrl,
    profileFolder: profile.userDataPath,
    installationId,
    secureStorage: createSecureStorage(shell, profile.userDataPath),
    windows: new MainWindows({ shell, environment, observability }),
  });

  logEvent('info', 'app.cwd', { cwd: process.cwd() });
  logEvent('info', 'app.profile', {
    namespace: profile.namespace,
    directoryName: profile.directoryName,
    releaseChannel: buildReleaseChannel,
    packaged: app.isPackaged,
  });
  // The handlers must be attached before the installer branch, because its quit relies on
  // `before-quit` and `quit`.
  program.handleAppEvents();
  if (isInstallerRun) {
    logEvent('info', 'app.quit_requested', { source: 'squirrel-startup' });
    // Marked before `quit()`, since the `before-quit` handler marks a user request when no trigger
    // is known yet.
    quitTriggers.mark('squirrel-startup');
    // The `before-quit` handler holds this first quit back, runs the shutdown with `services`
    // still null, then quits again, which is allowed.
    app.quit();
    return;
  }
  const ready = app.whenReady(); // the window's browser starts now, while the rest of the program loads
  // Stays below the installer branch, so that an installer run leaves no `last-exit.json`.
  exitMarker.recordPreviousExit();
  logLaunchContext({ shell, logger, quitTriggers });
  await program.loadServices();
  // Not awaited: `startProgram` resolves before a window exists, and `open` deals with failures of
  // the start itself.
  void ready.then(() => program.open(endStartSpan));
}
