/*
 * Runs the observability of the main process against a scripted shell and a manual clock, with
 * real log files under the shell's root. Each test gets a new instance from start and gives it up
 * in stop; what was logged is read back from the disk and parsed. Time moves only through
 * clock.advance, which makes beacon counts and ages exact. The tests cover the beacon, the debug
 * information, the diagnostics archive, both as a whole and built from single files, and the
 * logger's self-test.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { createRequire } from 'node:module';
import { EOL, tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createScriptedShell, type ScriptedShell, type ScriptedShellOptions } from '../../platform/scripted';
import type { ShellProcessMetric } from '../../platform/shell';
import { ManualClock } from '../../shared/concurrency';
import { MainObservability, runLoggerSelfTest, silentCrashReporter } from '.';
import { buildDiagnosticsArchive } from './diagnostics-archive';

/**
 * The beacon reports once in this time, so advancing by it yields one record.
 */
const minute = 60_000;
let shell: ScriptedShell;
let clock: ManualClock;
let observability: MainObservability;
/**
 * Shared by all tests, so the calls of captureMessage, which are counted below, are reset at each
 * start.
 */
const crashReporter = { ...silentCrashReporter, captureMessage: vi.fn(), setTags: vi.fn(), setUser: vi.fn() };

/**
 * Packaged by default, so the log file takes 'info' and above. The given options come last and can
 * override that, as the archive test does with the platform.
 */
function start(options: ScriptedShellOptions = {}) {
  shell = createScriptedShell({ isPackaged: true, version: '1.0.2', ...options });
  // The clock stands still until advanced, which is why the debug information can be compared with
  // an exact 2026-01-01T00:00:00.000Z.
  clock = new ManualClock(Date.UTC(2026, 0, 1));
  crashReporter.captureMessage.mockReset();
  // The commit in the release is 16 hex digits three times, 48 in all, cut to 40; the build ID is
  // expected to be the first twelve of them.
  observability = new MainObservability({
    shell,
    profileFolder: shell.root,
    channel: 'prod',
    release: `1.0.2+${'0123456789abcdef'.repeat(3).slice(0, 40)}`,
    commit: '',
    installationId: 'installation',
    crashReporter,
    clock,
  });
}
/**
 * The beacon stops first, so that it writes nothing more, and the log file is closed before the
 * shell that holds its folder is disposed of.
 */
function stop() {
  observability.stopHealthBeacon();
  observability.close();
  shell.dispose();
}
// Wrapped in a function because the test runner passes its context to the hook, which start would
// take for options.
beforeEach(() => start());
afterEach(stop);

/** The records of the log so far with that message. */
function logged(message: string) {
  // Works while the log is still open, since lines are written at once. The file appears with the
  // first record, so something must have been logged before.
  const text = readFileSync(join(shell.root, 'logs', 'main.log'), 'utf8');
  // A line reads "[time] [level] {…}", so the JSON begins at the first brace. The filter also
  // drops the empty piece after the last line break.
  return text
    .split('\n')
    .filter((line) => line.includes('{'))
    .map((line) => JSON.parse(line.slice(line.indexOf('{'))))
    .filter((record) => record.message === message);
}

describe('the health beacon', () => {
  // Replaces the figures of the running shell, so the next beacon sees them. Each number becomes
  // one renderer process, converted from MB to the KB that the shell reports.
  const occupyMemory = (...rendererMb: number[]) => {
    shell.app.processMetrics = async () =>
      rendererMb.map(
        (mb, pid): ShellProcessMetric => ({ pid, type: 'renderer', privateKb: mb * 1024, cpuPercent: 0 }),
      );
  };

  it('tells how the program fares, -1 for what the page has not told', async () => {
    occupyMemory(100, 50);
    observability.startHealthBeacon();
    // A second start must not add a second timer, or each minute would give two records.
    observability.startHealthBeacon();
    await clock.advance(minute);
    // Set after the first beacon and one minute before the second, hence an age of -1 in the first
    // and of 60 seconds in the second.
    observability.updateSyncState({ orgId: 'org', status: 'SYNCED', lastOkMs: clock.now() });
    observability.setRendererHeartbeat({ jsHeapUsedMb: 7, domNodeCount: 9, online: false, backlogCount: 3 });
    await clock.advance(minute);
    observability.stopHealthBeacon();
    // Nothing may be logged in this minute; a beacon that went on would show up in others.
    await clock.advance(minute);

    // The destructuring separates the two expected records from surplus ones, so one check covers
    // both the double start and the stop.
    const [first, second, ...others] = logged('health.beacon').map(({ details }) => details[0]);
    expect(others).toEqual([]);
    expect(first).toMatchObject({
      event: 'health.beacon',
      renderer_private_mb: 150,
      renderer_count: 2,
      renderer_js_heap_used_mb: -1,
      renderer_js_heap_limit_mb: -1,
      renderer_dom_nodes: -1,
      event_loop_lag_ms: 0,
      online: true,
      backlog_count: -1,
      last_sync_age_s: -1,
    });
    expect(second).toMatchObject({
      renderer_js_heap_used_mb: 7,
      renderer_dom_nodes: 9,
      online: false,
      sync_status: 'SYNCED',
      backlog_count: 3,
      last_sync_age_s: 60,
    });
  });

  // A warning is not repeated while memory stays high, but only after it has fallen far enough.
  // Falling to 1300 is not enough, so the first course warns once; falling to 1200 is, so the
  // second warns twice. The third tests the edges: 1536 already warns, and 1229 does not yet allow
  // another warning.
  it.each([
    [[1500, 1600, 1700, 1300, 1600], 1],
    [[1600, 1200, 1600], 2],
    [[1536, 1229, 1536], 1],
  ])('with the page’s memory going %j MB warns %s times', async (course, warnings) => {
    observability.startHealthBeacon();
    for (const mb of course) {
      // Must come before the clock moves, since the beacon reads the memory when it fires.
      occupyMemory(mb);
      await clock.advance(minute);
    }
    // Each warning goes to the crash reporter and to the log, so both counts must agree.
    expect(crashReporter.captureMessage).toHaveBeenCalledTimes(warnings);
    expect(logged('health.memory_pressure')).toHaveLength(warnings);
  });

  it('goes on after a failure', async () => {
    // Rejects on each beacon; two failures in two minutes show that the first did not end the
    // timer.
    shell.app.processMetrics = () => Promise.reject(new Error('no figures'));
    observability.startHealthBeacon();
    await clock.advance(2 * minute);
    expect(logged('health beacon failed')).toHaveLength(2);
  });
});

describe('the debug information', () => {
  it('names the build, the state and the installation, and goes to the clipboard', async () => {
    observability.updateSyncState({ orgId: 'org', status: 'DEGRADED', errorCode: 'OFFLINE' });
    expect(observability.getDebugInfo().syncErrorCode).toBe('OFFLINE');
    // Carries neither an error code nor an organisation: the error must be gone afterwards, while
    // the hash from the first event must remain.
    observability.updateSyncState({ status: 'SYNCED', lastOkMs: clock.now() });
    const text = await observability.copyDebugInfo();
    expect(shell.clipboard.text).toBe(text);
    const lines = text.split(EOL);
    // One line for each row of the label table; a new row there changes this number.
    expect(lines).toHaveLength(17);
    expect(lines).toEqual(
      expect.arrayContaining([
        'App Version: 1.0.2',
        'Build ID: 0123456789ab',
        'Channel: prod',
        'Packaged: true',
        'Sync Status: SYNCED',
        'Last Sync: 2026-01-01T00:00:00.000Z',
        'Sync Error: none',
        'Backlog Count: unknown',
        'Installation ID: installation',
        'Sentry Last Event ID: none',
      ]),
    );
    // The hash is an h and eight hex digits, and the pattern runs to the end of the line, so
    // nothing of the identifier can follow it.
    expect(lines.find((line) => line.startsWith('Org Hash'))).toMatch(/: h[0-9a-f]{8}$/);
  });

  it('counts a heartbeat of the page as fresh for three minutes', async () => {
    // The diagnostics are typed as unknown, hence the cast to the one flag that is read.
    const isFresh = () =>
      (observability.collectDiagnostics() as { flags: { rendererHeartbeatFresh: boolean } }).flags
        .rendererHeartbeatFresh;
    expect(isFresh()).toBe(false);
    // Even an empty heartbeat counts, because its arrival alone sets the time.
    observability.setRendererHeartbeat({});
    // At 179,999 ms the heartbeat is still fresh; one more makes 180,000, and the comparison is
    // strict.
    await clock.advance(179_999);
    expect(isFresh()).toBe(true);
    await clock.advance(1);
    expect(isFresh()).toBe(false);
  });
});

describe('the diagnostics archive', () => {
  /** Everything that a run could leak into its log. */
  const secrets = [
    'Grace',
    'Hopper',
    'grace_h',
    '+49 30 9876543',
    'grace@example.org',
    'see you at nine',
    'eyJhbGciOi.eyJzdWIiOi.c2lnbmF0dXJl',
    'secret-token',
    '7700123',
  ];
  // Taken by position, so the order must follow the list above.
  const [firstName, lastName, username, phone, email, text, jwt, token, userId] = secrets;

  // Sends each secret through at least one route that a real run has: nested fields, named fields,
  // free text, an error's message, headers, a link, the page's heartbeat and a record serialised
  // by the page. A new kind of secret needs an entry in the list and a use here.
  function haveBusyRun() {
    const { logger } = observability;
    logger.info('td.update', { _: 'updateNewMessage', message: { content: { text: { text } } } });
    logger.info('td.user', { userId, first_name: firstName, last_name: lastName, phone_number: phone });
    logger.warn(`Could not reach ${email} or ${phone} with Bearer ${jwt}`);
    logger.error('request failed', new Error(`refused: access_token=${token}`), {
      headers: { cookie: token },
    });
    logger.info('opened', `https://t.me/${username}?start=${token}`, { username });
    // Reaches the archive by way of the log, so the scrubbing must happen before the record is
    // written.
    observability.setRendererHeartbeat({ domNodeCount: 5, username, accessToken: token });
    observability.writeSerializedLog(
      'info',
      JSON.stringify({
        timestamp: '2026-01-01T00:00:00.000Z',
        level: 'info',
        process: 'renderer',
        message: `Signed in as ${phone}`,
        details: [{ draft: text }],
      }),
    );
  }

  // Restores TMPDIR and PATH, which would otherwise point later tests into the folder of a shell
  // already disposed of.
  afterEach(() => vi.unstubAllEnvs());

  /** A temporary folder that no other test shares, with a name that would end a quoted text of a command. */
  function makeOwnTemporaryFolder() {
    // Both kinds of apostrophe end a quoted string in PowerShell, and $(…) is run as a command
    // inside double quotes, so a path pasted into a command would break it.
    const folder = join(shell.root, "o'hara’s $(files)");
    mkdirSync(folder);
    // Outside Windows, os.tmpdir() reads this variable on each call, so temporary folders land
    // here and leftovers can be seen.
    vi.stubEnv('TMPDIR', folder);
    return folder;
  }

  /** Puts a program in PowerShell's place that zips its folder, if the command names the archive by a variable. */
  function standInForPowerShell() {
    // Accepts exactly one form of the command; with any other the match is null, the destructuring
    // throws and the program fails. It zips its working directory, so it must be started in the
    // source folder. The path of fflate is resolved beforehand, because the script lies where no
    // packages can be found.
    const script = `
      const fs = require('node:fs');
      const { zipSync } = require(${JSON.stringify(createRequire(import.meta.url).resolve('fflate'))});
      const command = /^-NoProfile -Command Compress-Archive -Path \\* -DestinationPath \\$env:(\\w+) -Force$/;
      const [, variable] = command.exec(process.argv.slice(2).join(' '));
      const files = fs.readdirSync('.').map((name) => [name, fs.readFileSync(name)]);
      fs.writeFileSync(process.env[variable], zipSync(Object.fromEntries(files)));`;
    const program = join(shell.root, 'powershell.exe');
    writeFileSync(`${program}.cjs`, script);
    // A shell script despite its name: $0 is its own path, which leads to the .cjs file beside it.
    // Without the execute permission it could not be started.
    writeFileSync(program, `#!/bin/sh\nexec "${process.execPath}" "$0.cjs" "$@"\n`, { mode: 0o755 });
    // Put in front, so this program is found before a real one.
    vi.stubEnv('PATH', `${shell.root}${delimiter}${process.env.PATH}`);
  }

  // The macOS case is run only where /usr/bin/zip exists; the Windows case brings its own program.
  const platforms: NodeJS.Platform[] = existsSync('/usr/bin/zip') ? ['win32', 'darwin'] : ['win32'];
  it.each(platforms)('of a busy run on %s holds no name, number, message or token', async (platform) => {
    // Replaces the instance from the common hook, since the platform has to be known when the
    // shell is made. The hook after the test then stops the new one.
    stop();
    start({ platform });
    const temporary = makeOwnTemporaryFolder();
    standInForPowerShell();
    haveBusyRun();
    const destination = join(shell.root, 'what’s up.zip');
    shell.dialogs.next({ path: destination });
    expect(await observability.saveDiagnosticsZip()).toBe(destination);
    const files = unzipSync(readFileSync(destination));
    // Logs are stored under numbers, not under their own names.
    expect(Object.keys(files).sort()).toEqual(['log-1.log', 'metadata.json']);
    const content = Object.values(files)
      .map((bytes) => strFromU8(bytes))
      .join('\n');
    // Shows that records did arrive; without this, an empty archive would pass the search for
    // secrets.
    expect(content).toContain('td.update');
    expect(content).toContain('Signed in as [REDACTED]');
    for (const secret of secrets) expect(content).not.toContain(secret);
    // The working folder must be gone once the archive is saved.
    expect(readdirSync(temporary)).toEqual([]);
  });

  it('needs a destination, and a system that can zip', async () => {
    const temporary = makeOwnTemporaryFolder();
    // No answer is queued for the dialog, which counts as cancelled.
    expect(await observability.saveDiagnosticsZip()).toBeNull();
    shell.dialogs.next({ path: join(shell.root, 'diagnostics.zip') });
    await expect(observability.saveDiagnosticsZip()).rejects.toThrow(
      'Diagnostics zip is only implemented for Windows and macOS',
    );
    expect(readdirSync(temporary)).toEqual([]);
    // Both calls asked for a place, so the unsupported platform is refused only after the dialog.
    expect(shell.dialogs.shown).toHaveLength(2);
    expect(existsSync(join(shell.root, 'diagnostics.zip'))).toBe(false);
  });

  describe('built from files', () => {
    let folder: string;
    beforeEach(() => {
      folder = mkdtempSync(join(tmpdir(), 'zulvo-archive-'));
      // Kept apart from the log files beside it, so that an empty folder means everything
      // temporary was removed.
      mkdirSync(join(folder, 'work'));
    });
    afterEach(() => rmSync(folder, { recursive: true }));

    const record = (message: string) =>
      JSON.stringify({ timestamp: '2026-01-01T00:00:00.000Z', level: 'info', process: 'main', message });
    const file = (name: string, ...lines: string[]) => {
      const path = join(folder, name);
      // Written with a prefix and Windows line ends, while the expected output has the bare record
      // and a single line feed.
      writeFileSync(path, lines.map((line) => `[info] ${line}\r\n`).join(''));
      return { path };
    };
    /** The files that were to be zipped. */
    async function build(files: Array<{ path: string }>, byteBudget?: number) {
      const contents: Record<string, string> = {};
      const archive = await buildDiagnosticsArchive({
        metadata: { app: 'Zulvo' },
        files,
        temporaryRoot: join(folder, 'work'),
        byteBudget,
        // Stands in for the zip program and reads the files at once, since the cleanup removes
        // them.
        async zip({ sourceDir }) {
          for (const name of readdirSync(sourceDir)) {
            contents[name] = readFileSync(join(sourceDir, name), 'utf8');
          }
        },
      });
      await archive.cleanup();
      expect(readdirSync(join(folder, 'work'))).toEqual([]);
      return contents;
    }

    // The first log has nothing acceptable, neither the plain text nor the incomplete record, and
    // is left out. The second still becomes log-2, so numbers follow the list of files given.
    it('skips what is no record, and gives no file’s number to another', async () => {
      const contents = await build([
        file('main.log', 'noise', '{"level":"info"}'),
        file('main.1.log', record('a')),
      ]);
      expect(Object.keys(contents)).toEqual(['log-2.log', 'metadata.json']);
      expect(contents['log-2.log']).toBe(`${record('a')}\n`);
    });

    it('leaves out what would exceed the budget, not the shorter records after it', async () => {
      // A build without logs measures what the metadata alone takes; its text is plain ASCII, so
      // characters equal bytes.
      const metadataBytes = (await build([]))['metadata.json']!.length;
      const log = file('main.log', record('a'), record('a long record'), record('b'));
      // Leaves room for exactly two short records with their line feeds. The first and third fill
      // it, the long one between them is skipped, and the second log finds nothing left, so it
      // gets no file.
      const contents = await build(
        [log, file('main.1.log', record('c'))],
        metadataBytes + 2 * record('a').length + 2,
      );
      expect(contents['log-1.log']).toBe(`${record('a')}\n${record('b')}\n`);
      expect(Object.keys(contents)).toHaveLength(2);
      // One byte less than the metadata needs is an error, not an archive without metadata.
      await expect(build([], metadataBytes - 1)).rejects.toThrow('Diagnostics metadata exceeds size limit');
    });

    it('leaves nothing behind when a file cannot be read', async () => {
      // The build rejects before it returns an archive, so no cleanup can be called from here; it
      // has to remove its own folder.
      await expect(build([{ path: join(folder, 'gone.log') }])).rejects.toThrow('ENOENT');
      expect(readdirSync(join(folder, 'work'))).toEqual([]);
    });
  });
});

it('keeps every secret of the self-test out of the log', () => {
  runLoggerSelfTest(observability.logger);
  const [{ details }] = logged('observability logger self-test');
  const hidden = '[REDACTED]';
  // The keys stay and only the values are replaced, so a reader of the log still sees which fields
  // there were.
  expect(details).toEqual([{ token: hidden, phone: hidden, username: hidden, text: hidden }]);
});
