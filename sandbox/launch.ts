/**
 * Drives the program from outside: the real main process with a real window, connected to the sandbox's
 * Telegram, backend and desktop. The world is part of the caller's process, so it outlives the program: kill
 * the program, launch it again on the same profile and world, and check its state.
 *
 *     const app = await launchApp({ profile, world });
 *     await app.signIn();
 *     await app.invoke('td:listChats', { listKey: 'main' });   // sent from the page's own frame
 *     app.events('td:changed');                                // what the page has heard so far
 *     app.page.getByRole('button');                            // the window, through Playwright
 *     app.telegram.emit(update); app.telegram.requests('sendMessage'); app.telegram.answer('getChat', fn);
 *     app.backend.hold('SyncOrganization');
 *     app.dialogs.next({ button: 0 }); app.dialogs.shown; app.notifications.click(0);
 *     await app.quit(); await app.kill();
 */
import { type ChildProcess, fork } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
import type {
  AnswerOf,
  EventChannel,
  EventContract,
  InvokeChannel,
  PayloadOf,
} from '../src/core/bridge/contract';
import {
  createScriptedDialogs,
  createScriptedNotifications,
  type ScriptedDialogs,
  type ScriptedNotifications,
} from '../src/platform/scripted';
import type { LogRecord } from '../src/shared/log-record';
import type { Backend } from './backend';
import { ensureDisplay } from './display';
import { createLink, type Link } from './link';
import { createOutside, type Outside } from './outside';
import { signIn } from './sign-in';
import type { SandboxTelegram } from './telegram';

export { createOutside, type Outside, type OutsideOptions } from './outside';

/** Shorter than a test's timeout, so that a start that hangs reports where, with the program's output. */
const START_TIMEOUT_MS = 45_000;
/** The name of the profile folder when the program runs from a development tree. */
const PROFILE_NAME = 'Zulvo Dev';

export interface LaunchOptions {
  /** The `profile` of an earlier run, or any folder for a new one; a temporary one by default. */
  profile?: string;
  /** Telegram, the backend and the people in them; by default created anew, and closed with the program. */
  world?: Outside;
  /** Used by a person: dialogs and notifications are the desktop's own, and people answer messages. */
  attended?: boolean;
  /** Environment variables for the program. */
  env?: Record<string, string>;
  /** Further arguments for its browser, such as those for a simulated microphone. */
  browserFlags?: string[];
}

export interface SandboxApp {
  /** The program's profile folder; launch again with it to see what the next start finds. */
  profile: string;
  /** The main process. */
  processId: number;
  /** From the program's start until its page had an answer over the bridge, in milliseconds. */
  answeredAfter: Promise<number>;
  world: Outside;
  page: Page;
  telegram: SandboxTelegram;
  backend: Backend;
  dialogs: ScriptedDialogs;
  notifications: ScriptedNotifications;
  /** Signs the world's user in to Telegram and to Zulvo, which may reload the page; resolves when the account is active. */
  signIn(): Promise<void>;
  invoke<C extends InvokeChannel>(
    channel: C,
    payload?: PayloadOf<C>,
    ...more: unknown[]
  ): Promise<AnswerOf<C>>;
  /** The payloads that the page has received on a channel so far. */
  events<E extends Exclude<EventChannel, 'tdlib-update' | 'workspace:changed'>>(
    channel: E,
  ): Array<EventContract[E]>;
  /** The records of the log file, oldest first. */
  logs(): LogRecord[];
  /** Resolves when the program has ended, however it did. */
  ended: Promise<{ exitCode: number | null }>;
  /** Whether the program has asked to be started again once it has ended; that is left to the caller. */
  readonly wantsRelaunch: boolean;
  /** An ordinary quit. */
  quit(): Promise<{ exitCode: number | null }>;
  /** Simulates a power cut: ends every process of the program at once. */
  kill(): Promise<void>;
}

export async function launchApp({
  profile,
  world,
  attended = false,
  env = {},
  browserFlags = [],
}: LaunchOptions = {}): Promise<SandboxApp> {
  const dataFolder = dataFolderOf(profile ?? mkdtempSync(join(tmpdir(), 'zulvo-sandbox-')));
  mkdirSync(dataFolder, { recursive: true });
  const outside = world ?? (await createOutside());
  const display = await ensureDisplay();
  const startedAt = performance.now();
  // a process group of its own, so that a power cut reaches the window's processes too
  const child = fork(fileURLToPath(new URL('./main.js', import.meta.url)), {
    env: {
      ...process.env,
      ...display.env,
      NODE_EXTRA_CA_CERTS: undefined, // Node.js would read every authority it knows before the program begins
      ...env,
    },
    serialization: 'advanced',
    detached: process.platform !== 'win32',
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  });
  const output = collectOutput(child);
  const link = createLink({
    // with a callback, or a message to a program that has just been killed would end this process with EPIPE
    send: (message) => void (child.connected && child.send(message as never, () => {})),
    onMessage: (listener) => child.on('message', listener),
    onClosed: (listener) => child.once('exit', listener),
  });
  const exited = once(child, 'exit').then(([exitCode]) => ({ exitCode: exitCode as number | null }));
  const dialogs = createScriptedDialogs();
  const notifications = createScriptedNotifications();
  serveDesktop(link, dialogs, notifications);
  outside.telegram.serve(link);
  const heard = new Map<string, unknown[]>();
  link.on('heard', ({ channel, payload }: { channel: string; payload: unknown }) => {
    const payloads = heard.get(channel);
    if (payloads) payloads.push(payload);
    else heard.set(channel, [payload]);
  });

  const answeredAfter = new Promise<number>((resolve) => {
    link.on('answered', () => resolve(performance.now() - startedAt));
  });
  let wantsRelaunch = false;
  link.on('relaunch', () => {
    wantsRelaunch = true;
  });

  let browser: Browser | null = null;
  if (attended) void exited.then(outside.telegram.keepCompany());
  const closeWorld = async () => {
    await browser?.close().catch(() => {}); // the window is closed already
    display.release();
    if (!world) await outside.close();
  };
  const power = () => {
    try {
      process.kill(process.platform === 'win32' ? child.pid! : -child.pid!, 'SIGKILL');
    } catch {
      // it has ended by itself
    }
  };
  const leave = () => power();
  process.once('exit', leave);
  void exited.then(() => process.removeListener('exit', leave));

  try {
    const started = new Promise<{ profile: string; debugAddress: string }>((resolve) => {
      link.on('window-ready', resolve);
    });
    const ended = exited.then(() => Promise.reject(new Error('It has ended')));
    const step = <T>(awaited: string, work: Promise<T>) =>
      within(START_TIMEOUT_MS - (performance.now() - startedAt), awaited, Promise.race([work, ended]));
    const options = {
      dataFolder,
      build: outside.buildValues,
      certificate: outside.backend.certificate,
      browser: { ...outside.browser, browserFlags: [...outside.browser.browserFlags, ...browserFlags] },
      attended,
      credentialKey: createHash('sha256').update(dataFolder).digest(),
    };
    await step('the main process', link.call('start', options));
    const { profile: profileFolder, debugAddress } = await step('the page to load', started);
    browser = await step('the browser’s debugging port', chromium.connectOverCDP(debugAddress));
    const page = browser.contexts()[0]?.pages()[0];
    if (!page) throw new Error('its window is gone');

    const app: SandboxApp = {
      profile: profileFolder,
      processId: child.pid!,
      answeredAfter,
      world: outside,
      page,
      telegram: outside.telegram,
      backend: outside.backend,
      dialogs,
      notifications,
      signIn: () => signIn(app),
      invoke: (channel, ...args) => invokeFromPage(page, channel, args) as Promise<never>,
      events: (channel) => [...(heard.get(channel) ?? [])] as never[],
      logs: () => readLog(join(profileFolder, 'logs', 'main.log')),
      ended: exited,
      get wantsRelaunch() {
        return wantsRelaunch;
      },
      async quit() {
        link.emit('quit');
        const result = await exited;
        await closeWorld();
        return result;
      },
      async kill() {
        power();
        await exited;
        await closeWorld();
      },
    };
    return app;
  } catch (error) {
    const reason = child.exitCode === null ? (error as Error).message : `it ended with ${child.exitCode}`;
    power();
    await closeWorld();
    throw new Error(`The program did not start: ${reason}\n${output()}`, { cause: error });
  }
}

/** The folder that is used as the system's application data folder: the profile's parent. */
function dataFolderOf(profile: string): string {
  const folder = resolve(profile);
  return basename(folder) === PROFILE_NAME ? dirname(folder) : folder;
}

interface SandboxWindow {
  sandbox: { invoke(channel: string, ...args: unknown[]): Promise<unknown> };
}

/** Fails with exactly the message that the page gets, without the additions of the window's driver. */
async function invokeFromPage(page: Page, channel: string, args: unknown[]): Promise<unknown> {
  const { answer, failure } = await page.evaluate(
    ([name, values]) =>
      (window as unknown as SandboxWindow).sandbox.invoke(name, ...values).then(
        (answer) => ({ answer, failure: null }),
        (error: Error) => ({ answer: null, failure: error.message }),
      ),
    [channel, args] as const,
  );
  if (failure !== null) throw new Error(failure);
  return answer;
}

/** Simulates the user's reactions: answers dialogs and clicks notifications. */
function serveDesktop(link: Link, dialogs: ScriptedDialogs, notifications: ScriptedNotifications): void {
  for (const kind of ['message', 'error', 'openFile', 'openDirectory', 'saveFile'] as const) {
    link.serve(`dialog:${kind}`, dialogs[kind] as (...args: never[]) => unknown);
  }
  const open = new Map<number, ReturnType<ScriptedNotifications['show']>>();
  link.on(
    'notification:show',
    ({ id, ...options }: { id: number; title: string; body: string; silent: boolean }) => {
      const notification = notifications.show(options);
      open.set(id, notification);
      for (const event of ['click', 'close'] as const) {
        notification.on(event, () => link.emit('notification:event', { id, event }));
      }
    },
  );
  link.on('notification:close', (id: number) => open.get(id)?.close());
}

function collectOutput(child: ChildProcess): () => string {
  let text = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream?.setEncoding('utf8').on('data', (chunk: string) => {
      text = (text + chunk).slice(-20_000);
      if (process.env.SANDBOX_OUTPUT) process.stderr.write(chunk);
    });
  }
  return () => text;
}

function readLog(path: string): LogRecord[] {
  if (!existsSync(path)) return [];
  return readFileSync(path, 'utf8')
    .split('\n')
    .filter((line) => line.includes('{'))
    .map((line) => JSON.parse(line.slice(line.indexOf('{'))) as LogRecord);
}

async function within<T>(ms: number, awaited: string, work: Promise<T>): Promise<T> {
  let timer: NodeJS.Timeout | undefined;
  const expired = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error(`waited in vain for ${awaited}`)), ms);
  });
  return Promise.race([work, expired]).finally(() => clearTimeout(timer));
}
