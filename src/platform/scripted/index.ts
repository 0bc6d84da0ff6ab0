/**
 * The desktop in memory, for tests: everything of `DesktopShell`, with a test as its user and system.
 *
 *   const shell = createScriptedShell();
 *   shell.messages.handle('greet', (_event, name) => `Hello ${name}`);
 *   const { contents } = await shell.openPage();
 *   await contents.invoke('greet', 'Ada');          // asks as the page does; contents.from(frame) as another frame
 *   contents.received('td:changed');                // what the program pushed on a channel
 *   shell.dialogs.next({ button: 1 });              // the answer to the next dialog; shell.dialogs.shown lists them
 *   shell.notifications.click(0); shell.power.fire('suspend'); shell.credentials.state = 'unavailable';
 *   shell.app.quit(); shell.app.ended;              // { exitCode: 0, relaunched: false }; shell.app.heard, in order
 */

import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Listeners } from '../listeners';
import { MessageRouter } from '../message-router';
import { QuitSequence } from '../quit-sequence';
import type { DesktopShell, ShellApp, ShellAppEvents, ShellPath, ShellWindowOptions } from '../shell';
import {
  createScriptedAttention,
  createScriptedClipboard,
  createScriptedCredentials,
  createScriptedDialogs,
  createScriptedMenus,
  createScriptedNotifications,
  createScriptedOpener,
  createScriptedPower,
  createScriptedSession,
  createScriptedUpdater,
  type ScriptedAttention,
  type ScriptedClipboard,
  type ScriptedCredentials,
  type ScriptedDialogs,
  type ScriptedMenus,
  type ScriptedNotifications,
  type ScriptedOpener,
  type ScriptedPower,
  type ScriptedSession,
  type ScriptedUpdater,
} from './services';
import { createScriptedWindows, type ScriptedWindow, type ScriptedWindows } from './windows';

export * from './services';
export type { ScriptedWindow } from './windows';

export interface ScriptedShellOptions {
  /** The folder that holds all others; a new temporary one by default. */
  root?: string;
  version?: string;
  isPackaged?: boolean;
  platform?: NodeJS.Platform;
  arch?: string;
  executablePath?: string;
  /** What `claimProfile` returns; true by default. */
  claimsProfile?: boolean;
  /** The run was started for an installer's event. */
  installerEvent?: boolean;
  /** The credential store's key; the same one in a second shell plays a restart. */
  credentialKey?: Uint8Array;
  /** False holds `whenReady` back until `app.becomeReady()`. */
  ready?: boolean;
}

export interface ScriptedApp extends ShellApp {
  /** The application events so far, in order. */
  readonly heard: Array<keyof ShellAppEvents>;
  /** How the process would have ended; null while it runs. */
  readonly ended: { exitCode: number; relaunched: boolean } | null;
  becomeReady(): void;
  /** The program is started again on the same profile. */
  startAgain(): void;
  /** A process of the shell ends by itself. */
  loseChild(detail: ShellAppEvents['child-gone']): void;
}

export interface ScriptedShell extends DesktopShell {
  app: ScriptedApp;
  windows: ScriptedWindows;
  session: ScriptedSession;
  dialogs: ScriptedDialogs;
  menus: ScriptedMenus;
  clipboard: ScriptedClipboard;
  notifications: ScriptedNotifications;
  attention: ScriptedAttention;
  power: ScriptedPower;
  credentials: ScriptedCredentials;
  opener: ScriptedOpener;
  updater: ScriptedUpdater;
  /** The folder that holds the shell's paths. */
  readonly root: string;
  /** Opens a window with options that a test need not care about. */
  openPage(options?: Partial<ShellWindowOptions>): Promise<ScriptedWindow>;
  /** Removes the temporary folder. */
  dispose(): void;
}

class HeardEvents extends Listeners<ShellAppEvents> {
  readonly heard: Array<keyof ShellAppEvents> = [];

  override emit<E extends keyof ShellAppEvents>(event: E, detail: ShellAppEvents[E]): void {
    this.heard.push(event);
    super.emit(event, detail);
  }
}

export function createScriptedShell(options: ScriptedShellOptions = {}): ScriptedShell {
  const root = options.root ?? mkdtempSync(join(tmpdir(), 'zulvo-shell-'));
  const events = new HeardEvents();
  const router = new MessageRouter();

  let ended: ScriptedApp['ended'] = null;
  let relaunched = false;
  const end = (exitCode: number) => {
    ended ??= { exitCode, relaunched };
  };
  const quitting = new QuitSequence(events, {
    closeWindows(done) {
      for (const window of windows.all()) window.close();
      done();
    },
    end,
  });
  const windows = createScriptedWindows({
    router,
    appEvents: events,
    windowClosed: (left) => quitting.windowClosed(left),
  });

  const paths = new Map<ShellPath, string>();
  const folder = (name: ShellPath) => {
    const path = paths.get(name) ?? join(root, name);
    mkdirSync(path, { recursive: true });
    return path;
  };

  let becomeReady = () => {};
  const ready = new Promise<void>((resolve) => {
    becomeReady = resolve;
  });
  if (options.ready ?? true) becomeReady();

  const app: ScriptedApp = {
    version: options.version ?? '1.0.0',
    isPackaged: options.isPackaged ?? false,
    platform: options.platform ?? 'linux',
    arch: options.arch ?? 'x64',
    executablePath: options.executablePath ?? '/opt/zulvo/zulvo',
    whenReady: () => ready,
    getPath: folder,
    setPath: (name, path) => {
      paths.set(name, path);
    },
    claimProfile: async () => options.claimsProfile ?? true,
    handleInstallerEvent: () => options.installerEvent ?? false,
    setUserModelId: () => {},
    loginItem: () => ({ openedAtLogin: false, openAtLogin: false }),
    systemMemory: () => ({ total: 16_777_216, free: 8_388_608, swapTotal: 2_097_152, swapFree: 2_097_152 }),
    processMetrics: async () => [{ pid: process.pid, type: 'main', privateKb: 102_400, cpuPercent: 1 }],
    on: (event, listener) => events.on(event, listener),
    quit: () => quitting.quit(),
    eraseTracesAtQuit: () => {}, // no page of this shell leaves any
    relaunch: () => {
      relaunched = true;
    },
    exit: end,
    activate: () => events.emit('activate', undefined),

    heard: events.heard,
    get ended() {
      return ended;
    },
    becomeReady: () => becomeReady(),
    startAgain: () => events.emit('second-instance', undefined),
    loseChild: (detail) => events.emit('child-gone', detail),
  };

  return {
    app,
    windows,
    messages: router.messages,
    session: createScriptedSession(),
    dialogs: createScriptedDialogs(),
    menus: createScriptedMenus(),
    clipboard: createScriptedClipboard(),
    notifications: createScriptedNotifications(),
    attention: createScriptedAttention(),
    power: createScriptedPower(),
    credentials: createScriptedCredentials(options.credentialKey),
    opener: createScriptedOpener(),
    updater: createScriptedUpdater(),
    root,
    openPage: (changes) =>
      windows.create({
        page: join(root, 'main_window', 'index.html'),
        bridgeScript: join(root, 'bridge.js'),
        width: 800,
        height: 600,
        minWidth: 640,
        minHeight: 600,
        backgroundColor: '#111213',
        developerTools: true,
        ...changes,
      }),
    dispose: () => rmSync(root, { recursive: true, force: true }),
  };
}
