import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { name as packageName, productName, version } from '../../../package.json';
import { Listeners } from '../listeners';
import { MessageRouter } from '../message-router';
import { QuitSequence } from '../quit-sequence';
import type { DesktopShell, ShellApp, ShellAppEvents, ShellPath, ShellWindows, Undo } from '../shell';
import type { BrowserExit } from './browser';
import { BrowsingTraces } from './browsing-traces';
import { createClipboard } from './clipboard';
import { createCredentials, systemKeyStore } from './credentials';
import { createDialogs } from './dialogs';
import { createOwnDialogs } from './dialogs/own';
import { explainMissingBrowser, findBrowser } from './find-browser';
import { createNotifications } from './notifications';
import { opener } from './opener';
import { BrowserPages } from './pages';
import { appDataFolder, downloadsFolder } from './paths';
import { createPower } from './power';
import { claimProfile } from './profile-lock';
import { SessionRules } from './session-rules';
import { ProcessMeter, pageMemoryKb, systemMemory } from './system';
import { createUpdater } from './updater';
import { ChromiumWindow } from './window';

/** A browser that hangs closes no window; after this time the program ends anyway. */
const CLOSE_TIMEOUT_MS = 5_000;

export interface ChromiumShellOptions {
  /** The folder that stands for the system's application data. */
  dataFolder?: string;
  /** True for an installed program; false by default. */
  isPackaged?: boolean;
  /** Whom the certificate of an installer must name; without it no installer can be checked. */
  installerPublisher?: string;
  /** Where the program's resources lie; beside the folder of the running program by default. */
  resourcesFolder?: string;
  /** Lets development tools join the windows through a port of this machine; for development and tests only. */
  debuggingPort?: boolean;
  /** Rules for the browser's host resolver, such as `MAP host 127.0.0.1:8443`; for development and tests only. */
  hostRules?: string[];
  /** Further arguments for the browser; for development and tests only. */
  browserFlags?: string[];
  /** Ends the process; a test has its own way. */
  endProcess?(exitCode: number): void;
}

export interface ChromiumShell extends DesktopShell {
  /** Where development tools can join, with `debuggingPort`; resolves when the browser runs. */
  debuggingAddress(): Promise<string>;
}

/**
 * The desktop through an installed Chromium, Google Chrome or Microsoft Edge: real windows with sandboxed
 * pages, driven over a pipe. Without such a browser, `whenReady` tells the user what to install and the program
 * ends.
 */
export function createChromiumShell(options: ChromiumShellOptions = {}): ChromiumShell {
  const events = new Listeners<ShellAppEvents>();
  const router = new MessageRouter();
  const windows: ChromiumWindow[] = [];
  let lastWindowId = 0;
  let releaseProfile: Undo | null = null;
  let relaunches = false;
  let erasure: Parameters<ShellApp['eraseTracesAtQuit']>[0] | null = null;

  // --------------------------------------------------------------------------------------------- the browser

  const paths = new Map<ShellPath, string>();
  const getPath = (name: ShellPath) => paths.get(name) ?? defaultPath(name, options, getPath);

  /** Two browsers cannot share a folder, so a process that holds no profile gets one of its own. */
  let temporaryFolder: string | null = null;
  const browserFolder = () => {
    if (releaseProfile) return join(getPath('sessionData'), 'browser');
    temporaryFolder ??= mkdtempSync(join(tmpdir(), `${packageName}-`));
    return temporaryFolder;
  };

  const traces = new BrowsingTraces(browserFolder);
  const pages = new BrowserPages({
    options: () => {
      const executable = findBrowser();
      if (!executable) throw new Error(explainMissingBrowser());
      return {
        executable,
        profileFolder: browserFolder(),
        windowClass: productName,
        debuggingPort: options.debuggingPort ?? false,
        hostRules: options.hostRules,
        browserFlags: options.browserFlags,
      };
    },
    onLost: ({ code, signal }: BrowserExit) =>
      events.emit('child-gone', {
        type: 'browser',
        reason: signal ? 'killed' : 'crashed',
        exitCode: code ?? 0,
      }),
    developerToolsAllowed: () => windows.some((window) => window.allowsDeveloperTools),
  });

  const rules = new SessionRules((what) => {
    for (const window of windows) {
      if (what === 'permissions') window.applyPermissions();
      else window.applySpellChecker();
    }
  });

  // ----------------------------------------------------------------------------------------------- windows

  const anyWindow = () => windows.find(({ window }) => window.isFocused()) ?? windows[0] ?? null;
  const notifications = createNotifications(productName, anyWindow);

  const shellWindows: ShellWindows = {
    async create(windowOptions) {
      const page = await pages.openPage();
      const opened = new ChromiumWindow(++lastWindowId, page, windowOptions, {
        router,
        rules,
        traces,
        appEvents: events,
        pageMemoryKb: () => pageMemoryKb(page.browser),
        onNotification: notifications.hear,
        onClosed(closed) {
          windows.splice(windows.indexOf(closed), 1);
          quitting.windowClosed(windows.length);
        },
      });
      windows.push(opened);
      events.emit('window-created', opened.window);
      // In the next turn, so that rules that the caller sets on its new window apply from the first request.
      setImmediate(() => opened.load());
      return opened.window;
    },
    all: () => windows.map(({ window }) => window),
    focused: () => windows.find(({ window }) => window.isFocused())?.window ?? null,
  };

  // ------------------------------------------------------------------------------------------- life and end

  const endProcess = options.endProcess ?? ((exitCode: number) => process.exit(exitCode));

  function leave(exitCode: number): void {
    if (temporaryFolder) rmSync(temporaryFolder, { recursive: true, force: true });
    releaseProfile?.();
    releaseProfile = null;
    if (relaunches) {
      spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], {
        detached: true,
        stdio: 'ignore',
      }).unref();
    }
    endProcess(exitCode);
  }

  async function carryWebStorage(keys?: readonly string[]): Promise<void> {
    try {
      if (windows[0]) traces.carry(await windows[0].readLocalStorage(keys));
    } catch (error) {
      console.warn('The web storage stays as it is:', error);
    }
  }

  const quitting = new QuitSequence(events, {
    closeWindows(done) {
      const overdue = setTimeout(() => pages.kill(), CLOSE_TIMEOUT_MS);
      const carried = erasure ? carryWebStorage(erasure.keepOnly) : Promise.resolve();
      const closing = windows.map(
        ({ window }) =>
          new Promise<void>((resolve) => {
            window.on('closed', resolve);
            void carried.then(window.close);
          }),
      );
      void Promise.all(closing).then(() => {
        clearTimeout(overdue);
        done();
      });
    },
    end: (exitCode) =>
      void pages.close().then(() => {
        if (erasure) traces.erase();
        leave(exitCode);
      }),
  });

  const meter = new ProcessMeter();
  const app: ShellApp = {
    version,
    isPackaged: options.isPackaged ?? false,
    platform: process.platform,
    arch: process.arch,
    executablePath: process.execPath,
    async whenReady() {
      if (!findBrowser()) {
        const explanation = explainMissingBrowser();
        console.error(explanation);
        await dialogs.error(`${productName} needs a browser`, explanation).catch(() => {}); // nor a dialog tool
        return leave(1);
      }
      if (!releaseProfile) return;
      traces.finishErasing();
      // It starts while the program prepares itself, and is there when the first window is wanted.
      pages.start().catch(() => {}); // reported to whoever opens a window
    },
    getPath,
    setPath: (name, path) => {
      paths.set(name, path);
    },
    async claimProfile() {
      releaseProfile ??= await claimProfile(getPath('userData'), () =>
        events.emit('second-instance', undefined),
      );
      return releaseProfile !== null;
    },
    handleInstallerEvent: () =>
      process.platform === 'win32' && process.argv.some((argument) => argument.startsWith('--squirrel-')),
    setUserModelId: () => {},
    loginItem: () => null,
    systemMemory,
    processMetrics: () => meter.measure(pages.current()),
    on: (event, listener) => events.on(event, listener),
    activate: () => events.emit('activate', undefined),
    quit: () => quitting.quit(),
    relaunch: () => {
      relaunches = true;
    },
    eraseTracesAtQuit(request = {}) {
      erasure = request;
      if (!request.keepOnly) return;
      traces.requestErasure(); // at once, since the page may not answer any more
      void carryWebStorage(request.keepOnly);
    },
    exit(exitCode) {
      pages.kill();
      leave(exitCode);
    },
  };
  if (!options.endProcess) {
    // The signals by which an ending session or a terminal asks a program to end.
    for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => app.quit());
  }

  const dialogs = createDialogs(createOwnDialogs(pages));

  return {
    app,
    windows: shellWindows,
    session: rules.session,
    messages: router.messages,
    dialogs,
    menus: { setApplicationMenu: () => 'unsupported' },
    clipboard: createClipboard(anyWindow),
    notifications: notifications.notifications,
    attention: {
      setBadge: () => 'unsupported',
      setTaskbarOverlay: () => 'unsupported',
      bounceDock: () => 'unsupported',
      flashFrame: () => 'unsupported',
    },
    power: createPower(),
    credentials: createCredentials(systemKeyStore(productName)),
    opener,
    updater: createUpdater(options.installerPublisher ?? ''),
    debuggingAddress: async () => (await pages.start()).debuggingAddress(),
  };
}

function defaultPath(
  name: ShellPath,
  { dataFolder, resourcesFolder }: ChromiumShellOptions,
  getPath: (name: ShellPath) => string,
): string {
  switch (name) {
    case 'appData':
      return dataFolder ?? appDataFolder();
    case 'userData':
    case 'sessionData':
      return join(getPath('appData'), productName);
    case 'logs':
      return join(getPath('userData'), 'logs');
    case 'downloads':
      return downloadsFolder();
    case 'temp':
      return tmpdir();
    case 'app':
      return fileURLToPath(new URL('../..', import.meta.url)); // the scripts lie in dist/main
    case 'resources':
      return resourcesFolder ?? fileURLToPath(new URL('../resources', import.meta.url));
  }
}
