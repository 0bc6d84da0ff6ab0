/*
 * Runs the whole program in this process against a scripted shell and a sandbox Telegram, with a
 * real database and real files in the shell's profile. `start` returns while the window may still
 * be on its way, so the tests poll for windows, log messages or the end of the app before they
 * judge. They read the outcome from the shell's record of dialogs, windows and exit, from
 * `main.log` and from `last-exit.json`. Database, logger and process listeners are shared by the
 * tests, so each test's leftovers are removed after it.
 */
import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterEach, beforeAll, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { createTelegram, type SandboxTelegram } from '../../sandbox/telegram';
import { generateWorld } from '../../sandbox/world';
import { findDiskObstacle } from '../platform/disk-obstacle';
import { createScriptedShell, type ScriptedShell, type ScriptedShellOptions } from '../platform/scripted';
import { closeDatabase, getDb } from '../services/sqlite';
import { type LogRecord, setEventLogger } from '../shared/log-record';
import { startProgram } from '.';
import { quitDecision } from './program';

// With `spy`, the real disk check still runs unless a test overrides its result, as the disk test
// does.
vi.mock('../platform/disk-obstacle', { spy: true });

const world = generateWorld({ workspaceSizes: [2] });
let shell: ScriptedShell;
let telegram: SandboxTelegram;

/**
 * Replaces the shell that `beforeEach` made, so call it before `start` and before anything is
 * written to the profile.
 */
function useShell(options: ScriptedShellOptions): void {
  shell.dispose();
  shell = createScriptedShell(options);
}
/** Loads the program; the steps after the shell is ready are not awaited. */
const start = () =>
  startProgram({ shell, telegramPort: telegram.port, programFolder: join(shell.root, 'program') });

// The program listens for uncaught errors until its process ends, but this process continues.
const uncaught = ['uncaughtException', 'unhandledRejection'] as const;
/**
 * One list for each event, in the order of `uncaught`; `afterEach` pairs them by index.
 */
let heardBefore: Array<Array<() => void>>;

// The first start loads most of the program, which takes long on a busy machine.
beforeAll(() => import('./initialize'), 60_000);
beforeEach(() => {
  shell = createScriptedShell();
  telegram = createTelegram({ world });
  // `rawListeners` returns a copy, so listeners that the program adds later do not appear in it.
  heardBefore = uncaught.map((event) => process.rawListeners(event) as Array<() => void>);
});
afterEach(() => {
  vi.useRealTimers();
  telegram.close();
  // Several tests end with the program still running and its database open.
  closeDatabase();
  setEventLogger(undefined);
  for (const [index, event] of uncaught.entries()) {
    for (const listener of process.rawListeners(event) as Array<() => void>) {
      // Takes off just what was added during the test; the test runner's own listeners stay.
      if (!heardBefore[index]?.includes(listener)) process.off(event, listener);
    }
  }
  shell.dispose();
});

const profile = () => shell.app.getPath('userData');
const windows = () => shell.windows.all();
/**
 * Repeats the check until it stops throwing. With fake timers `vi.waitFor` also moves the clock on
 * at each try, so tests that measure time use a `setImmediate` loop instead.
 */
const until = (check: () => void) => vi.waitFor(check);
const opened = () => until(() => expect(windows()).toHaveLength(1));
const ended = () => until(() => expect(shell.app.ended).not.toBeNull());

/** The messages of the log so far. */
function logged(): string[] {
  const lines = readFileSync(join(profile(), 'logs', 'main.log'), 'utf8')
    .split('\n')
    .filter(Boolean);
  // Parsing starts at the first brace, which skips whatever text precedes the record on its line.
  return lines.map((line) => (JSON.parse(line.slice(line.indexOf('{'))) as LogRecord).message);
}
const timesLogged = (event: string) => logged().filter((message) => message === event).length;
const lastExit = () => JSON.parse(readFileSync(join(profile(), 'last-exit.json'), 'utf8'));

describe('starting', () => {
  it('makes every service in order, and one window however often the user calls', async () => {
    useShell({ platform: 'darwin' });
    await start();
    // Neither event waits for a window. Each joins the one initialisation and ends as a focus
    // request, hence the 2 below.
    shell.app.activate();
    shell.app.startAgain();
    await until(() => expect(windows()[0]?.focusRequests).toBe(2));
    expect(windows()).toHaveLength(1);
    // The whole list is compared, so a second initialisation or a changed order would fail here.
    expect(logged().filter((message) => message.startsWith('startup.'))).toEqual([
      'startup.start',
      'startup.sqlite.ready',
      'startup.tdlib.ready',
      'startup.ipc.registered',
      'startup.success',
    ]);

    windows()[0]?.close(); // on macOS the program keeps running
    shell.app.activate();
    await opened();
    expect(shell.app.ended).toBeNull();
    expect(timesLogged('startup.start')).toBe(1);
  });

  it('ends at once, and touches nothing, where the program runs already', async () => {
    useShell({ claimsProfile: false });
    await start();
    expect(shell.app.ended).toEqual({ exitCode: 0, relaunched: false });
    // The installation id is loaded only after the claim, so the missing file shows that the start
    // stopped there.
    expect(existsSync(join(profile(), 'install-id.json'))).toBe(false);
  });

  it('for an installer only quits, and leaves no word of a run', async () => {
    useShell({ installerEvent: true });
    await start();
    await ended();
    expect(logged()).toContain('app.quit_requested');
    expect(timesLogged('startup.start')).toBe(0);
    expect(existsSync(join(profile(), 'last-exit.json'))).toBe(false);
  });

  it('without a credential store offers to try again, in one dialog', async () => {
    shell.credentials.state = 'unavailable';
    const { dialogs } = shell;
    const { message } = dialogs;
    let press = (_button: number) => {};
    // Records the dialog through the original method but leaves its answer open until `press` is
    // called, which keeps the dialog on screen while the user starts the program again.
    dialogs.message = (options) => {
      void message(options);
      return new Promise((resolve) => {
        press = resolve;
      });
    };
    await start();
    await until(() => expect(dialogs.shown).toHaveLength(1));
    shell.app.startAgain(); // by an impatient user
    // Gives the second start time to reach the open dialog before it is answered; a dialog of its
    // own would show up in `shown`.
    await new Promise(setImmediate);
    press(0);
    await ended();
    expect(shell.app.ended).toEqual({ exitCode: 0, relaunched: true });
    expect(dialogs.shown).toMatchObject([{ title: 'Secure session unavailable' }]);
    expect(windows()).toEqual([]);
  });

  it('that fails otherwise tells the user why, quits, and is not tried again', async () => {
    const folder = join(shell.app.getPath('appData'), 'Zulvo Dev');
    mkdirSync(folder);
    // The folder name must be the one the profile resolves to; otherwise the program would create
    // a new database and start normally. Version 33 is one above the 32 that the program supports,
    // so opening it throws.
    const db = new Database(join(folder, 'zulvo.sqlite'));
    db.exec("CREATE TABLE app_meta (k TEXT, v TEXT); INSERT INTO app_meta VALUES ('schema_version', '33')");
    db.close();
    const { dialogs } = shell;
    const { error } = dialogs;
    let pressOk = () => {};
    dialogs.error = async (title, text) => {
      await error(title, text);
      await new Promise<void>((resolve) => {
        pressOk = resolve;
      });
    };

    await start();
    const box = {
      kind: 'error',
      title: 'ZULVO failed to start',
      text: 'Error: CACHE_VERSION_TOO_NEW: 33; this app supports 32',
    };
    await until(() => expect(dialogs.shown).toEqual([box]));
    shell.app.activate();
    // Unlike the recovery dialog, this one is not joined: `activate` meets the same rejected
    // initialisation and shows the box again, while `startup.start` stays at 1.
    await until(() => expect(dialogs.shown).toEqual([box, box]));
    pressOk();
    await ended();
    expect(timesLogged('startup.start')).toBe(1);
    expect(windows()).toEqual([]);
  });

  it('on a desktop that shows neither window nor dialog ends, so that it keeps no later start out', async () => {
    // The window cannot open, so the start fails, and the dialog that should say so fails as well.
    // `failStart` must still get to its quit.
    const noDisplay = () => Promise.reject(new Error('The browser ended at once'));
    shell.windows.create = noDisplay;
    shell.dialogs.error = noDisplay;
    await start();
    await ended();
    expect(logged()).toContain('app.shutdown.complete');
  });

  it('is given up without a word when the user quits meanwhile', async () => {
    const credentialKey = randomBytes(32);
    // Both runs use the same key, so the second can read what the first has stored.
    useShell({ credentialKey });
    await start();
    await opened();
    shell.app.quit();
    await ended();

    // `useShell` would dispose the shell whose root is reused here. With the same root both runs
    // write to one log, so the counts add up: `startup.sqlite.ready` reaches 2, while
    // `startup.tdlib.ready` stays at 1 because the second run never gets that far.
    shell = createScriptedShell({ root: shell.root, credentialKey });
    let unlock = () => {};
    const unlocked = new Promise<boolean>((resolve) => {
      unlock = () => resolve(true);
    });
    // Holds the second run in its key setup, after the database is open and before the Telegram
    // runtime is created.
    shell.credentials.isAvailable = () => unlocked;
    await start();
    await until(() => expect(timesLogged('startup.sqlite.ready')).toBe(2));
    shell.app.quit();
    await ended();
    // Unlocking after the end lets the initialisation go on; it finds the account shutting down
    // and throws, which is the one `startup.error`.
    unlock();
    await until(() => expect(timesLogged('startup.error')).toBe(1));
    expect(timesLogged('startup.tdlib.ready')).toBe(1);
    expect(shell.dialogs.shown).toEqual([]);
    expect(windows()).toEqual([]);
  });
});

it('says that operations are lost when nothing can be read of a damaged database', async () => {
  const folder = join(shell.app.getPath('appData'), 'Zulvo Dev');
  mkdirSync(folder);
  // The text has 52 characters, so 99 copies make 5,148 bytes, well beyond the 100 bytes of an
  // SQLite header.
  writeFileSync(
    join(folder, 'zulvo.sqlite'),
    'not a database, but long enough to be taken for one '.repeat(99),
  );
  await start();
  await until(() => expect(shell.dialogs.shown).toMatchObject([{ title: 'ZULVO had to repair its data' }]));
});

it('warns once each time that the disk fills up while it runs', async () => {
  // Set before the start, so that the first disk check is already scheduled on the fake clock.
  // `setImmediate` stays real, so the loop below can wait without moving time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // The overridden result would otherwise last into the tests that follow.
  onTestFinished(() => void vi.mocked(findDiskObstacle).mockReset());
  await start();
  while (windows().length === 0) await new Promise(setImmediate);
  const warnings = async (obstacle: string | null) => {
    vi.mocked(findDiskObstacle).mockReturnValue(obstacle);
    // Two minutes cover two checks at the interval of one minute. With a full disk the first check
    // warns and the second stays silent, since the obstacle is already known. A free disk clears
    // it, so the counts run 0, 1, 1, 2.
    await vi.advanceTimersByTimeAsync(120_000);
    return shell.dialogs.shown.length;
  };
  expect(await warnings(null)).toBe(0);
  expect(await warnings('The disk is full.')).toBe(1);
  expect(shell.dialogs.shown).toMatchObject([
    { title: 'ZULVO cannot save anything', message: 'The disk is full.' },
  ]);
  expect(await warnings(null)).toBe(1);
  expect(await warnings('The disk is full.')).toBe(2);
});

describe('quitting', () => {
  // A completed shutdown outweighs a pending update: the last two rows differ only in
  // `quittingForInstall` and both allow the quit.
  it.each([
    [{ shutdownComplete: false, quittingForInstall: false }, 'prepare-ordinary-quit'],
    [{ shutdownComplete: false, quittingForInstall: true }, 'await-update-preparation'],
    [{ shutdownComplete: true, quittingForInstall: false }, 'allow'],
    [{ shutdownComplete: true, quittingForInstall: true }, 'allow'],
  ])('with %j gets the decision %s', (state, decision) => {
    expect(quitDecision(state)).toBe(decision);
  });

  it('twice shuts down once, and leaves everything closed', async () => {
    await start();
    await opened();
    expect(lastExit()).toMatchObject({ cleanExit: false });
    windows()[0]?.close();
    shell.app.quit();
    // A shutdown is already under way, so this start asks for a relaunch instead of showing a
    // window.
    shell.app.startAgain(); // the user has changed their mind
    await ended();
    expect(shell.app.ended).toEqual({ exitCode: 0, relaunched: true });
    const steps = ['app.shutdown.begin', 'tdlib.shutdown.closed', 'app.shutdown.complete', 'app.quit'];
    // The filter keeps repeats, so equality also shows that each step was logged once.
    expect(logged().filter((message) => steps.includes(message))).toEqual(steps);
    expect(lastExit()).toMatchObject({ cleanExit: true });
    expect(() => getDb()).toThrow('DB not initialized');
    expect(windows()).toEqual([]);
  });

  it('waits five seconds for work that never ends', async () => {
    await start();
    await opened();
    await signIn();
    shell.messages.handle('td:endless', () => new Promise(() => {}));
    void windows()[0]?.contents.invoke('td:endless');

    // Faked only now, so that opening and signing in run on real time, but before the quit, so
    // that the drain's time limit is on the fake clock.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    shell.app.quit();
    // Waits without moving the clock, so the drain has used none of its 5,000 ms: after 4,999 it
    // still waits, and one more ends it.
    await untilLogged('tdlib.shutdown.closed');
    await vi.advanceTimersByTimeAsync(4_999);
    expect(logged()).not.toContain('app.shutdown.complete');
    await vi.advanceTimersByTimeAsync(1);
    expect(shell.app.ended).toEqual({ exitCode: 0, relaunched: false });
    expect(() => getDb()).toThrow('DB not initialized');
  });

  it('is put off while Telegram does not close, and works the next time', async () => {
    await start();
    await opened();
    const release = telegram.hold('close');
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    shell.app.quit();
    await telegram.arrived('close');
    await vi.advanceTimersByTimeAsync(12_000);
    expect(shell.dialogs.shown).toMatchObject([{ title: 'ZULVO is still closing' }]);
    expect(shell.app.ended).toBeNull();
    // The failed close of Telegram stops `runShutdown` before `closeDatabase`, so the database is
    // still open. The account, though, stays in `shutting-down`.
    expect(getDb().open).toBe(true);
    expect(await windows()[0]?.contents.invoke('account:getState')).toEqual({ state: 'shutting-down' });

    vi.useRealTimers();
    release();
    // The failure has cleared the stored shutdown promise, so this quit begins a new shutdown
    // instead of joining the failed one.
    shell.app.quit();
    await ended();
    expect(shell.dialogs.shown).toHaveLength(1);
    expect(timesLogged('app.shutdown.complete')).toBe(1);
  });
});

/** Opens the account's session as the page does, away from the backend. */
async function signIn(): Promise<void> {
  await telegram.signIn();
  const page = windows()[0]!.contents;
  // Goes offline before the account is established, so that the sync engine does not try to reach
  // the backend.
  await page.invoke('sync:setConnectivity', { online: false });
  const claims = { sub: 'subject', 'custom:telegram_id': world.userId };
  // Has the three-part shape of a JWT, with the claims as base64url JSON in the middle. The
  // Telegram id in them is that of the sandbox world's user.
  const idToken = `header.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.signature`;
  expect(await page.invoke('account:establish', { idToken })).toEqual({ state: 'active' });
}

/** For tests with a stopped clock. */
async function untilLogged(event: string): Promise<void> {
  // `setImmediate` is not faked in these tests, so each round lets pending work proceed while the
  // fake clock stands still.
  while (!logged().includes(event)) await new Promise(setImmediate);
}
