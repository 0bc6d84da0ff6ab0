/*
 * Tests the process helpers through the folder's index, against a scripted shell, a manual clock
 * and a logger whose output is parsed back into `records`. These four are shared variables that
 * `start` replaces before each test, so a test sees only its own records and begins at a fixed
 * time. The crash hook test also touches the real `process`, and checks that its listeners are as
 * before once the hooks are stopped.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { createScriptedShell, type ScriptedShell, type ScriptedShellOptions } from '../../platform/scripted';
import { ManualClock } from '../../shared/concurrency';
import { createStructuredLogger, type StructuredLogger } from '../../shared/log-record';
import {
  ExitMarkerFile,
  installCrashHooks,
  loadInstallationId,
  logLaunchContext,
  QuitTriggerTracker,
} from '.';

const hour = 3_600_000;
let shell: ScriptedShell;
let clock: ManualClock;
let logger: StructuredLogger;
let records: Array<[level: string, message: string, fields: unknown]>;

/**
 * A test that needs another platform disposes of the current shell and calls this again; the
 * `afterEach` hook then disposes of the replacement.
 */
function start(options: ScriptedShellOptions = {}) {
  shell = createScriptedShell(options);
  clock = new ManualClock(Date.UTC(2026, 0, 1));
  records = [];
  logger = createStructuredLogger({
    appVersion: '1',
    buildId: 'b',
    process: 'main',
    // Keeps only the first entry of `details`, so the expectations name just the level, the
    // message and one set of fields.
    sink: (level, line) => {
      const { message, details } = JSON.parse(line);
      records.push([level, message, details[0]]);
    },
  });
}
beforeEach(() => start());
afterEach(() => shell.dispose());

describe('the exit marker', () => {
  const markerPath = () => join(shell.root, 'last-exit.json');
  const begin = () => new ExitMarkerFile({ profileFolder: shell.root, app: shell.app, logger, clock });

  it('tells the next start how long a run lasted and whether it quit', async () => {
    const first = begin();
    // A clean exit written before `recordPreviousExit` must not pass for an earlier run: the first
    // expected outcome is still `no-marker`.
    first.writeCleanExitMarker();
    first.recordPreviousExit();
    await clock.advance(hour);
    const second = begin(); // the first was killed
    second.recordPreviousExit();
    await clock.advance(hour);
    second.writeCleanExitMarker();
    await clock.advance(hour);
    begin().recordPreviousExit();

    const exits = records.filter(([, message]) => message === 'app.previous_exit');
    // The second run starts at hour 1, quits at hour 2 and is read at hour 3. Its duration of one
    // hour therefore shows that a clean run is measured up to its quit, not up to the next start.
    // The boot id is the same throughout because the three markers share one logger.
    expect(exits).toEqual([
      ['info', 'app.previous_exit', { outcome: 'unknown', reason: 'no-marker' }],
      [
        'warn',
        'app.previous_exit',
        { outcome: 'unclean', previous_boot_id: logger.bootId, session_duration_ms: hour },
      ],
      [
        'info',
        'app.previous_exit',
        { outcome: 'clean', previous_boot_id: logger.bootId, session_duration_ms: hour },
      ],
    ]);
    expect(records[1]).toEqual([
      'info',
      'app.system_memory',
      { total_mb: 16_384, free_mb: 8192, swap_total_mb: 2048, swap_free_mb: 2048 },
    ]);
  });

  // Covers broken JSON, JSON that is not a record, and a record whose start is not a number. Each
  // counts as no marker, and a fresh one for the current run takes its place.
  it.each(['{', '[]', '{"bootId":"b","startedAt":"noon","cleanExit":false}'])('takes %s for none', (text) => {
    writeFileSync(markerPath(), text);
    begin().recordPreviousExit();
    expect(records[0]?.[2]).toEqual({ outcome: 'unknown', reason: 'no-marker' });
    expect(JSON.parse(readFileSync(markerPath(), 'utf8'))).toEqual({
      bootId: logger.bootId,
      startedAt: clock.now(),
      cleanExit: false,
    });
  });
});

it('keeps the installation’s id, and replaces a blank one', () => {
  const path = join(shell.root, 'install-id.json');
  // The stored id is blank once trimmed, so it counts as missing and the generator is asked. Its
  // result is trimmed too, and the second call then reads `first` from the file without using its
  // own generator.
  writeFileSync(path, '{"installId":"  "}');
  expect(loadInstallationId(shell.root, () => ' first ')).toBe('first');
  expect(loadInstallationId(shell.root, () => 'second')).toBe('first');
  expect(readFileSync(path, 'utf8')).toBe('{\n  "installId": "first"\n}');
  // An empty file does not parse and so counts as no id; the blank result of the generator then
  // throws before anything is written.
  writeFileSync(path, '');
  expect(() => loadInstallationId(shell.root, () => ' ')).toThrow('empty identifier');
});

describe('quit triggers', () => {
  it('keep the first reason, which explains a quit for 30 seconds', async () => {
    const triggers = new QuitTriggerTracker(clock);
    expect(triggers.describeQuitContext()).toMatchObject({ source: 'unknown', source_age_ms: -1 });
    triggers.mark('last-window-closed');
    // Comes second, so it must not displace the window trigger.
    triggers.markUserRequestIfUnknown();
    // The limit is inclusive: at an age of exactly 30,000 ms the trigger still explains the quit.
    // One second later the source is `unknown`, though the age of 31,000 ms is still reported.
    await clock.advance(30_000);
    expect(triggers.describeQuitContext()).toMatchObject({ source: 'last-window-closed' });
    await clock.advance(1000);
    expect(triggers.describeQuitContext()).toEqual({
      source: 'unknown',
      source_age_ms: 31_000,
      last_power_event: 'none',
      power_event_age_ms: -1,
      ppid: process.ppid,
    });
  });

  it('hear of the system’s power and session events', async () => {
    // Session ends are watched on `win32` only, so the shell made by `beforeEach` is replaced.
    shell.dispose();
    start({ platform: 'win32' });
    const triggers = new QuitTriggerTracker(clock);
    // One window is opened before the watching starts and one after it, to cover both ways in
    // which a window comes to be watched.
    const before = await shell.openPage();
    const stop = logLaunchContext({ shell, logger, quitTriggers: triggers });
    const after = await shell.openPage();
    shell.power.fire('suspend');
    expect(triggers.describeQuitContext()).toMatchObject({ source: 'unknown', last_power_event: 'suspend' });
    after.endSession();
    // The repeated end of the same window adds no record; the two expected ones come from two
    // windows.
    after.endSession();
    before.endSession();
    expect(triggers.describeQuitContext()).toMatchObject({ source: 'os-session-end' });
    stop();
    shell.power.fire('shutdown');
    expect(records).toEqual([
      [
        'info',
        'app.launch_context',
        { pid: process.pid, ppid: process.ppid, opened_at_login: false, open_at_login_enabled: false },
      ],
      ['info', 'app.power_event', { power_event: 'suspend' }],
      ['info', 'app.power_event', { power_event: 'session-end' }],
      ['info', 'app.power_event', { power_event: 'session-end' }],
    ]);
  });
});

it('logs processes that have gone and errors that nobody caught', async () => {
  const listeners = process.listeners('uncaughtException');
  const stop = installCrashHooks(shell.app, logger);
  const window = await shell.openPage();
  window.contents.crash('oom', 5);
  shell.app.loseChild({ type: 'GPU', reason: 'crashed', exitCode: 1 });
  // The test runner may have listeners of its own, so the new hook is found by comparison with the
  // list taken earlier. It is called directly, which leaves the others out of it.
  const [onException] = process.listeners('uncaughtException').filter((hook) => !listeners.includes(hook));
  onException?.(new TypeError('broken'), 'uncaughtException');
  // Anything can be thrown in JavaScript; a value that is no `Error` is logged under `value`.
  onException?.(7 as unknown as Error, 'uncaughtException');
  stop();
  expect(process.listeners('uncaughtException')).toEqual(listeners);
  expect(records).toMatchObject([
    ['error', 'renderer.process_gone', { reason: 'oom', exitCode: 5, webContentsId: window.contents.id }],
    ['error', 'child.process_gone', { type: 'GPU', reason: 'crashed', exitCode: 1 }],
    ['error', 'main.unhandled_exception', { error: { name: 'TypeError', message: 'broken' } }],
    ['error', 'main.unhandled_exception', { error: { value: 7 } }],
  ]);
});
