import type { AccountContext } from '../core/account';
import type { Broadcasts, ChannelRegistry } from '../core/ipc';
import type { MainObservability } from '../core/observability';
import type { ExitMarkerFile, QuitTriggerTracker } from '../core/process';
import { type SecureStorage, SecureStorageError } from '../core/secure-storage';
import type { MainWindows } from '../core/window';
import { findDiskObstacle } from '../platform/disk-obstacle';
import type { DesktopShell, ShellWindow } from '../platform/shell';
import { closeDatabase } from '../services/sqlite';
import { failAfter, systemClock } from '../shared/concurrency';
import { errorMessage } from '../shared/error-text';
import { logEvent, logFailure } from '../shared/log-record';
import { MINUTE_MS } from '../shared/time-units';
import type { TdChangeBus } from '../telegram/mirror';
import type { TelegramPort } from '../telegram/port';
import type { TdListPrimer } from '../telegram/runtime';
import type { MainServices } from './initialize';

/** How long a shutdown waits for the account's tracked work. */
const DRAIN_TIMEOUT_MS = 5_000;
/** How long a page may take to send what was typed last. */
const LAST_WORDS_MS = 1_000;
/** A shutdown before an update that takes longer is logged. */
const SLOW_SHUTDOWN_MS = 12_000;
const DISK_CHECK_INTERVAL_MS = MINUTE_MS;

/** The parts that exist from the moment the program has loaded until it ends. */
export interface ProgramParts {
  shell: DesktopShell;
  telegramPort: TelegramPort;
  account: AccountContext;
  registry: ChannelRegistry;
  broadcasts: Broadcasts;
  observability: MainObservability;
  tdChangeBus: TdChangeBus;
  tdListPrimer: TdListPrimer;
  quitTriggers: QuitTriggerTracker;
  exitMarker: ExitMarkerFile;
  graphqlUrl: string;
  profileFolder: string;
  installationId: string;
  secureStorage: SecureStorage;
  windows: MainWindows;
}

export type QuitDecision = 'allow' | 'await-update-preparation' | 'prepare-ordinary-quit';

export function quitDecision(state: {
  shutdownComplete: boolean;
  quittingForInstall: boolean;
}): QuitDecision {
  if (state.shutdownComplete) return 'allow';
  return state.quittingForInstall ? 'await-update-preparation' : 'prepare-ordinary-quit';
}

/** The life of the main process: initialises once, opens windows, and shuts down in order before it ends. */
export class Program {
  private services: MainServices | null = null;
  private initialization: Promise<void> | null = null;
  private shutdown: Promise<void> | null = null;
  private shutdownComplete = false;
  private openingWindow: Promise<ShellWindow> | null = null;
  /** What the last look at the disk has found. */
  private diskObstacle: string | null = null;
  private stopDiskWatch = () => {};

  constructor(private readonly parts: ProgramParts) {}

  /** Once the shell is ready: initialises and shows the first window. */
  async open(endStartSpan: () => void): Promise<void> {
    this.parts.windows.install();
    endStartSpan();
    try {
      await this.ensureMainInitialized();
      await this.openWindow();
      await this.watchDisk();
      await this.tellLostOperations();
      await this.adviseApplicationsFolder();
    } catch (error) {
      await this.handleStartFailure(error);
    }
  }

  /** Loads the services' code, which is most of the program. */
  loadServices(): Promise<typeof import('./initialize')> {
    return import('./initialize');
  }

  /** Initialises the main process, or joins the one initialisation; its failure is final for this run. */
  ensureMainInitialized(): Promise<void> {
    const { crashReporter } = this.parts.observability;
    this.initialization ??= crashReporter.span('main_initialize', 'app.init', async () => {
      const { initializeMainProcess } = await this.loadServices();
      this.services = await initializeMainProcess(this.parts, {
        prepareForInstall: () => this.prepareForInstall(),
      });
      this.services.notifications.windows.setWindowFactory(() => this.openWindow());
    });
    return this.initialization;
  }

  /** Stops everything in order, or joins the shutdown in progress; after a failure the next call begins again. */
  shutdownMainProcess(): Promise<void> {
    this.shutdown ??= this.hearPages()
      .then(() => this.runShutdown())
      .catch((error) => {
        this.shutdown = null;
        throw error;
      });
    return this.shutdown;
  }

  /** Lets the pages save what was typed last, as they do when their window is closed. */
  private async hearPages(): Promise<void> {
    const pages = this.parts.shell.windows.all().map(({ contents }) => contents.prepareToClose());
    const isLate = () => new Error('A page does not answer');
    await failAfter(systemClock, LAST_WORDS_MS, Promise.allSettled(pages), isLate).catch((error) =>
      logFailure('app.shutdown.page_not_heard', error),
    );
  }

  handleAppEvents(): void {
    const { exitMarker, observability, quitTriggers, shell, tdChangeBus } = this.parts;
    const { app } = shell;
    app.on('window-all-closed', () => {
      logEvent('info', 'app.window_all_closed', { ...this.quitFields(), platform: app.platform });
      tdChangeBus.flushNow();
      if (this.quittingForInstall || app.platform === 'darwin') return;
      quitTriggers.mark('last-window-closed');
      app.quit();
    });
    app.on('before-quit', (event) => {
      quitTriggers.markUserRequestIfUnknown();
      const { shutdownComplete, quittingForInstall } = this;
      logEvent('info', 'app.before_quit', {
        ...this.quitFields(),
        shutdownComplete,
        ...quitTriggers.describeQuitContext(),
      });
      const decision = quitDecision({ shutdownComplete, quittingForInstall });
      if (decision === 'allow') return;
      event.preventDefault();
      void this.prepareQuit(decision);
    });
    app.on('will-quit', () => logEvent('info', 'app.will_quit', this.quitFields()));
    app.on('quit', ({ exitCode }) => {
      logEvent('info', 'app.quit', { quittingForInstall: this.quittingForInstall, exitCode });
      exitMarker.writeCleanExitMarker();
      observability.close();
    });
    app.on('activate', () => {
      logEvent('info', 'app.activate', this.quitFields());
      if (this.quittingForInstall) return;
      this.showWindow().catch((error) => this.failStart('❌ Fatal init error (activate):', error));
    });
    app.on('second-instance', () => {
      if (!this.shutdown) {
        this.showWindow().catch((error) => this.handleStartFailure(error));
      } else if (quitTriggers.describeQuitContext().source !== 'update-install') {
        app.relaunch(); // the user has opened the program while it quits; an installer needs it to stay closed
      }
    });
  }

  private get quittingForInstall(): boolean {
    return this.services?.updateControlManager.quittingForInstall ?? false;
  }

  private quitFields() {
    return {
      quittingForInstall: this.quittingForInstall,
      windowCount: this.parts.shell.windows.all().length,
    };
  }

  /** Brings the window to the front, or opens one when there is none. */
  private async showWindow(): Promise<void> {
    await this.ensureMainInitialized();
    const [window] = this.parts.shell.windows.all();
    if (window) window.focus();
    else await this.openWindow();
  }

  /** Opens a window, or joins an opening in progress, so that two callers at start-up don't open two. */
  private openWindow(): Promise<ShellWindow> {
    this.openingWindow ??= this.parts.windows.createMainWindow().finally(() => {
      this.openingWindow = null;
    });
    return this.openingWindow;
  }

  /** Offers the choices after a failed start; further calls join the dialog that is already open. */
  private async handleStartFailure(error: unknown): Promise<void> {
    const { secureStorage, shell } = this.parts;
    if (!(error instanceof SecureStorageError)) return this.failStart('❌ Fatal init error:', error);
    if (this.shutdown) return;
    await secureStorage.recovery.showSecureSessionRecoveryDialog(error).catch(() => shell.app.quit());
  }

  private async failStart(line: string, error: unknown): Promise<void> {
    if (this.shutdown) return; // a start that was interrupted by a quit has not failed
    const { quitTriggers, shell } = this.parts;
    console.error(line, error);
    logFailure('app.start_failed', error);
    // The same cause may keep this dialog from opening. The program quits even then: left
    // invisible, it would lock the profile for ever.
    await shell.dialogs
      .error('ZULVO failed to start', findDiskObstacle(this.parts.profileFolder) ?? String(error))
      .catch((failure) => console.error('The failure could not be shown', failure));
    quitTriggers.mark('fatal-startup');
    shell.app.quit();
  }

  private async prepareQuit(decision: Exclude<QuitDecision, 'allow'>): Promise<void> {
    const { app, dialogs } = this.parts.shell;
    try {
      await this.shutdownMainProcess();
    } catch (error) {
      logEvent('warn', 'app.shutdown.failed', {
        error: errorMessage(error),
      });
      if (decision === 'await-update-preparation') return;
      await dialogs.message({
        type: 'warning',
        title: 'ZULVO is still closing',
        message: findDiskObstacle(this.parts.profileFolder) ?? 'Telegram is still shutting down safely.',
        detail: 'Please try quitting again in a moment.',
        buttons: ['OK'],
      });
      return;
    }
    if (decision === 'await-update-preparation') return; // the update quits when it is ready
    this.shutdownComplete = true;
    app.quit();
  }

  /** The shutdown before an update is installed. */
  private async prepareForInstall(): Promise<void> {
    const slow = setTimeout(() => {
      this.parts.observability.logger.warn('update.native.shutdown.slow', { elapsed_ms: SLOW_SHUTDOWN_MS });
    }, SLOW_SHUTDOWN_MS);
    try {
      await this.shutdownMainProcess();
      this.shutdownComplete = true;
    } finally {
      clearTimeout(slow);
    }
  }

  // The first steps run synchronously, so that no request of the page arrives between them.
  private async runShutdown(): Promise<void> {
    const { account, observability, tdChangeBus } = this.parts;
    const { services } = this;
    logEvent('info', 'app.shutdown.begin', { hasMainProcessServices: services !== null });
    account.accountLifecycle.beginShutdown();
    tdChangeBus.stop();
    this.stopDiskWatch();
    services?.updateControlManager.stop();
    services?.disposeIpc();
    services?.supervisor.stop();
    services?.disposeTokenBroker();
    observability.stopHealthBeacon();
    services?.stopMemoryTrimmer();
    observability.setTdlibConnected(false);
    observability.setWebsocketConnected(false);
    const telegramClosed = services?.runtime.shutdown();
    telegramClosed?.catch(() => {}); // awaited below, after the drain
    await account.taskDrain.stopAndDrain({
      timeoutMs: DRAIN_TIMEOUT_MS,
      excludeStoppers: ['td-account-projection'], // Telegram's own shutdown ends it
    });
    await telegramClosed;
    closeDatabase();
    logEvent('info', 'app.shutdown.complete');
  }

  /** Warns each time that nothing can be saved any more. The window stays open, but much in it would wait for ever. */
  private async watchDisk(): Promise<void> {
    const known = this.diskObstacle;
    this.diskObstacle = findDiskObstacle(this.parts.profileFolder);
    if (this.diskObstacle && !known) {
      const warning = this.parts.shell.dialogs.message({
        type: 'warning',
        title: 'ZULVO cannot save anything',
        message: this.diskObstacle,
        detail: 'Until that is mended, ZULVO cannot keep what you write or receive.',
        buttons: ['OK'],
      });
      await warning.catch((error) => logFailure('app.disk_warning_failed', error));
    }
    if (!this.shutdown) {
      this.stopDiskWatch = systemClock.after(DISK_CHECK_INTERVAL_MS, () => void this.watchDisk());
    }
  }

  private async tellLostOperations(): Promise<void> {
    if (!this.services?.hasLostOperations) return;
    await this.parts.shell.dialogs.message({
      type: 'warning',
      title: 'ZULVO had to repair its data',
      message: 'The data on this device was damaged. Your chats and workspaces are loaded again.',
      detail:
        'Operations on members that had not ended are lost, and do not go on. Please check that everybody is in the chats where they belong.',
      buttons: ['OK'],
    });
  }

  /** macOS runs a program in quarantine from a random place until it is moved. */
  private async adviseApplicationsFolder(): Promise<void> {
    const { app, dialogs } = this.parts.shell;
    if (app.platform !== 'darwin' || !app.isPackaged) return;
    if (!/\/(AppTranslocation|Downloads)\//.test(app.executablePath)) return;
    await dialogs.message({
      type: 'warning',
      title: 'Move to Applications',
      message: 'Please move ZULVO to your Applications folder before running.',
      detail: 'Running from Downloads or a disk image may cause issues.',
      buttons: ['OK'],
    });
  }
}
