import { type ChildProcess, spawn } from 'node:child_process';
import { mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { dirname, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as delay } from 'node:timers/promises';
import { isRecord, parseRecord } from '../../shared/records';
import { ProtocolConnection } from './protocol';
import { endWithProgram } from './run';

export interface BrowserOptions {
  executable: string;
  /** The browser's own data: the page's storage, caches and preferences. */
  profileFolder: string;
  /** The name by which the desktop groups the windows. */
  windowClass: string;
  /** Opens a port on which development tools can join; for development and tests only. */
  debuggingPort: boolean;
  /** Rules for its host resolver; the first that fits a host holds. */
  hostRules?: string[];
  /** Further arguments. */
  browserFlags?: string[];
}

export interface BrowserExit {
  code: number | null;
  signal: NodeJS.Signals | null;
}

// A browser whose program was killed needs a moment to notice; until then it holds its profile folder.
// Meanwhile a new one hands over to it, or finds the folder in use.
const handedOverCodes: Array<number | null> = [0, 21];
const START_ATTEMPTS = 20;
const START_RETRY_MS = 250;
const HAND_OVER_TIMEOUT_MS = 2_000;
const CLOSE_TIMEOUT_MS = 3_000;
const KEPT_ERROR_OUTPUT = 4_000;
const PORT_FILE = 'DevToolsActivePort';
const PORT_POLL_MS = 20;

const flags = [
  '--remote-debugging-pipe',
  // Windows are opened one by one, later; the browser stays when the last one is closed.
  '--no-startup-window',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  '--disable-features=Translate,MediaRouter,AutofillServerCommunication,NetworkTimeServiceQuerying,OptimizationHints,EnableHangWatcher',
  // A message's tone sounds without a click before it, as in any program.
  '--autoplay-policy=no-user-gesture-required',
  // Drafts and preferences lie in web storage, which would otherwise reach the disk only many seconds later.
  '--enable-aggressive-domstorage-flushing',
  // The browser keeps no secrets here, so it need not ask the user to open the system's keyring.
  '--password-store=basic',
  '--use-mock-keychain',
];

/**
 * Hosts that the browser contacts by itself despite the flags. The hosts are named one by one: a rule for all
 * others would also cut off the user's proxy, geolocation and the download of spelling dictionaries.
 */
const unreachableHostRules = [
  'accounts.google.com',
  'clients2.google.com',
  'optimizationguide-pa.googleapis.com',
  'update.googleapis.com',
].map((host) => `MAP ${host} ~NOTFOUND`);

/**
 * For the browser and again for each window, which would otherwise show a warning bar about the browser's
 * flags.
 */
const sharedFlags = ['--test-type', ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])]; // root can have no sandbox

const REFUSED = 2;
const EVERY_DOWNLOAD = 3;

const preferences = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  credentials_enable_service: false,
  // The program saves files and asks where to; a page must not start downloads by itself.
  download_restrictions: EVERY_DOWNLOAD,
  hardware: { screen_capture_enabled: false },
  // Zooming is remembered for each address and all pages of a program share theirs.
  partition: { per_host_zoom_levels: {} },
  profile: {
    default_content_setting_values: {
      automatic_downloads: REFUSED,
      bluetooth_guard: REFUSED,
      file_system_write_guard: REFUSED,
      hid_guard: REFUSED,
      serial_guard: REFUSED,
      usb_guard: REFUSED,
    },
    exit_type: 'Normal',
    password_manager_enabled: false,
  },
  translate: { enabled: false },
};

/** A running browser that opens no windows by itself. */
export class BrowserProcess {
  /** Settles when the process has ended, for whatever reason. */
  readonly exited: Promise<BrowserExit>;
  readonly connection: ProtocolConnection;
  readonly pid: number;

  private constructor(
    private readonly process: ChildProcess,
    private readonly options: BrowserOptions,
  ) {
    this.pid = process.pid!;
    this.connection = new ProtocolConnection(process.stdio[3] as Writable, process.stdio[4] as Readable);
    this.exited = new Promise((resolve) => {
      process.once('exit', (code, signal) => resolve({ code, signal }));
    });
  }

  /** Where development tools can join; the browser writes its port down a moment after it has begun. */
  async debuggingAddress(): Promise<string> {
    for (;;) {
      const [port] = readText(join(this.options.profileFolder, PORT_FILE)).split('\n');
      if (port) return `http://127.0.0.1:${port}`;
      await delay(PORT_POLL_MS);
    }
  }

  static async start(options: BrowserOptions): Promise<BrowserProcess> {
    applyPreferences(options.profileFolder);
    rmSync(join(options.profileFolder, PORT_FILE), { force: true });
    for (let attempt = 1; ; attempt++) {
      const child = spawn(
        options.executable,
        [
          ...flags,
          ...sharedFlags,
          ...(options.debuggingPort ? ['--remote-debugging-port=0'] : []),
          `--host-resolver-rules=${[...(options.hostRules ?? []), ...unreachableHostRules].join(',')}`,
          ...(options.browserFlags ?? []),
          `--class=${options.windowClass}`,
          `--user-data-dir=${options.profileFolder}`,
        ],
        {
          stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
          // What was in a crashed page's memory stays in the profile, and goes with it.
          env: { ...process.env, BREAKPAD_DUMP_LOCATION: join(options.profileFolder, 'Crash Reports') },
        },
      );
      const errors = collectErrors(child);
      await new Promise<void>((resolve, reject) => {
        child.once('spawn', resolve);
        child.once('error', reject);
      });
      endWithProgram(child);
      const browser = new BrowserProcess(child, options);
      try {
        await browser.connection.browser.send('Browser.getVersion');
        return browser;
      } catch (error) {
        const { code, signal } = await browser.exited;
        if (!handedOverCodes.includes(code) || attempt === START_ATTEMPTS) {
          throw new Error(`The browser ended at once (${signal ?? code}): ${errors()}`, { cause: error });
        }
        await delay(START_RETRY_MS);
      }
    }
  }

  /** Opens a window without address bar and tabs; it shows up as a new page of the browser. */
  async openWindow(url: string): Promise<void> {
    const args = [...sharedFlags, `--app=${url}`];
    if (await this.handOver(args)) return;
    const { executable, profileFolder } = this.options;
    const second = spawn(executable, [`--user-data-dir=${profileFolder}`, ...args], { stdio: 'ignore' });
    second.once('error', () => {}); // then no page shows up, which the caller notices
  }

  /**
   * A second start of a browser hands its command line over to the running one, through a socket in the
   * profile folder, and ends. Writing to that socket ourselves spares the start of a whole browser. Returns
   * false where that cannot be done.
   */
  private async handOver(args: string[]): Promise<boolean> {
    let socketPath: string;
    try {
      socketPath = readlinkSync(join(this.options.profileFolder, 'SingletonSocket'));
    } catch {
      return false; // Windows has no such socket
    }
    return new Promise((resolve) => {
      const socket = connect(socketPath);
      const settle = (done: boolean) => {
        socket.destroy();
        resolve(done);
      };
      socket.setTimeout(HAND_OVER_TIMEOUT_MS, () => settle(false));
      socket.once('error', () => settle(false));
      socket.once('data', (answer) => settle(answer.toString().startsWith('ACK')));
      socket.once('close', () => settle(false));
      const { executable, profileFolder } = this.options;
      socket.end(['START', dirname(profileFolder), executable, ...args].join('\0'));
    });
  }

  /** Lets the browser write what it has to, and ends it by force when it takes too long. */
  async close(): Promise<void> {
    this.connection.browser.send('Browser.close').catch(() => {}); // the answer may be lost with the browser
    const overdue = setTimeout(() => this.kill(), CLOSE_TIMEOUT_MS);
    await this.exited;
    clearTimeout(overdue);
  }

  kill(): void {
    this.process.kill('SIGKILL');
  }
}

function collectErrors(child: ChildProcess): () => string {
  let text = '';
  child.stderr?.setEncoding('utf8').on('data', (chunk: string) => {
    text = (text + chunk).slice(-KEPT_ERROR_OUTPUT);
  });
  return () => text.trim();
}

/** The browser reads its preferences once, when it starts; the user's own ones beside ours are kept. */
function applyPreferences(profileFolder: string): void {
  const path = join(profileFolder, 'Default', 'Preferences');
  const present = parseRecord(readText(path)); // null for a new profile, and for a damaged file
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, JSON.stringify(merge(present, preferences)));
}

/** Empty for a file that is not there. */
function readText(path: string): string {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return '';
  }
}

function merge(present: unknown, ours: unknown): unknown {
  if (!isRecord(present) || !isRecord(ours) || Object.keys(ours).length === 0) return ours;
  const merged = { ...present };
  for (const [name, value] of Object.entries(ours)) merged[name] = merge(present[name], value);
  return merged;
}
