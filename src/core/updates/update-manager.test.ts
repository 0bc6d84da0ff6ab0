/*
 * Drives the whole update control with a scripted shell, a clock moved by hand and a GraphQL
 * client that answers from memory, then looks at what the user, the backend and the system would
 * have seen. Calling start() puts a new set of these into the module's variables, which the
 * helpers read when they are called, so it has to come first in a test; afterEach takes the last
 * set down. Installers do come over HTTPS from a local server and land in real files, and the feed
 * for the macOS updater is read over real HTTP.
 */
import { existsSync, readFileSync, statSync } from 'node:fs';
import { get } from 'node:http';
import { basename, dirname } from 'node:path';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { createScriptedShell, type ScriptedShell, type ScriptedShellOptions } from '../../platform/scripted';
import { ManualClock } from '../../shared/concurrency';
import { createStructuredLogger } from '../../shared/log-record';
import { QuitTriggerTracker } from '../process';
import { UpdateControlManager } from '.';
import { startHttpsServer } from './testing';
import type { UpdateDecision } from './update-backend';

/**
 * Has to match the interval between checks in the manager, which it repeats.
 */
const tenMinutes = 600_000;
let shell: ScriptedShell;
let clock: ManualClock;
let manager: UpdateControlManager;
let triggers: QuitTriggerTracker;
/** The input of every request to the backend: checks without, reports with an event. */
let requests: Array<Record<string, unknown>>;
let logged: string[];
/**
 * Kept apart from start(), because a server is started before it to know the address for the
 * offer.
 */
let closers: Array<() => void> = [];
const prepareForInstall = vi.fn(async () => {});

/**
 * The offer is laid over an optional update from 1.2.0 to 1.3.0 without files, so a test names
 * only what differs.
 */
function start(offer: Partial<UpdateDecision>, options: ScriptedShellOptions = {}) {
  shell = createScriptedShell({ version: '1.2.0', isPackaged: true, platform: 'win32', ...options });
  clock = new ManualClock(Date.UTC(2026, 0, 1));
  triggers = new QuitTriggerTracker(clock);
  requests = [];
  logged = [];
  // The mock outlives a test; without the reset, calls and a rejecting or hanging implementation
  // would carry over to the next.
  prepareForInstall.mockReset();
  manager = new UpdateControlManager({
    shell,
    gql: {
      hasToken: () => true,
      async request<Data>(document: string, { input }: Record<string, unknown>) {
        requests.push(input as Record<string, unknown>);
        const checkForUpdate = { decision: 'OPTIONAL', latestVersion: '1.3.0', ...offer };
        // A check and a report are told apart by the first word of the document, so the check has
        // to begin with "query".
        return (document.startsWith('query') ? { checkForUpdate } : { recordUpdateEvent: true }) as Data;
      },
    },
    channel: 'prod',
    installId: 'installation',
    logger: createStructuredLogger({
      appVersion: '1',
      buildId: 'b',
      process: 'main',
      sink: (_level, line) => logged.push(JSON.parse(line).message),
    }),
    quitTriggers: triggers,
    prepareForInstall,
    clock,
  });
}

async function serveInstaller() {
  const server = await startHttpsServer((_request, response) => response.end('the installer'));
  closers.push(() => server.close());
  return server.url;
}

afterEach(() => {
  manager.stop();
  for (const close of closers) close();
  closers = [];
  shell.dispose();
});

/**
 * A check has no event, so it gives undefined here and is filtered out; only reports remain, in
 * the order sent.
 */
const events = () => requests.map(({ event }) => event).filter(Boolean);
const boxes = () => shell.dialogs.shown.map((box) => ('title' in box ? box.title : box.kind));
/**
 * Null as long as the program goes on, whatever trigger may have been marked.
 */
const quitReason = () => (shell.app.ended ? triggers.describeQuitContext().source : null);

describe('the backend’s decision', () => {
  const dmg = { url: 'https://files.example/Zulvo.dmg' };
  // Each row gives the decision, the titles of the boxes shown and the reason for quitting.
  // Optional offers that cannot be used end silently. The forced one over plain HTTP loses its
  // only file to the HTTPS filter, and since the program must not go on without it, a box and the
  // quit follow.
  it.each<[string, Partial<UpdateDecision>, string[], string | null]>([
    ['nothing new', { decision: 'NONE' }, [], null],
    ['an offer without a file', {}, [], null],
    ['an offer of what is installed already', { latestVersion: '1.2.0', artifacts: [dmg] }, [], null],
    ['a forced update to an older version', { decision: 'FORCE', latestVersion: '1.1.9' }, [], null],
    [
      'a block without a newer version',
      { decision: 'BLOCKED', latestVersion: null },
      ['Version Blocked'],
      'update-required-failure',
    ],
    [
      'a forced update over an open connection',
      { decision: 'FORCE', artifacts: [{ url: 'http://files.example/Setup.exe' }] },
      ['Update Required'],
      'update-required-failure',
    ],
  ])('%s shows %j', async (_case, offer, titles, reason) => {
    start(offer);
    await manager.checkNow();
    expect(boxes()).toEqual(titles);
    expect(quitReason()).toBe(reason);
  });

  it('is asked for in the name of this installation, and offered again ten minutes after "Later"', async () => {
    start({ artifacts: [dmg], notes: '' });
    manager.onSessionReady();
    await clock.advance(0);
    // A second session brings another check but must not bring another timer.
    manager.onSessionReady();
    await clock.advance(0);
    const installation = {
      channel: 'prod',
      platform: 'win32',
      arch: 'x64',
      currentVersion: '1.2.0',
      installId: 'installation',
    };
    expect(requests[0]).toEqual(installation);
    expect(requests[1]).toEqual({
      event: 'CHECK',
      ...installation,
      targetVersion: '1.3.0',
      errorCode: null,
      errorMessage: null,
    });
    // Counted instead of written as a number, since only the one box that the timer adds matters
    // here.
    const offers = boxes().length;
    await clock.advance(tenMinutes);
    expect(boxes()).toHaveLength(offers + 1);
    expect(shell.dialogs.shown[0]).toEqual({
      kind: 'message',
      type: 'info',
      title: 'Update Available',
      message: 'ZULVO 1.3.0 is available.',
      detail: 'ZULVO will download the update, then quit and restart to apply it.',
      buttons: ['Install now', 'Later'],
      defaultId: 0,
      cancelId: 1,
    });
    manager.stop();
    // If the second session had set its own timer, that one would have replaced the only function
    // to cancel the first, and one would still be pending.
    expect(clock.pending).toBe(0);
  });

  it('is not asked for while an offer is on screen', async () => {
    start({ artifacts: [dmg] });
    let decline = (_button: number) => {};
    // The box stays open until decline is called, which keeps the check that opened it running.
    shell.dialogs.message = () =>
      new Promise((resolve) => {
        decline = resolve;
      });
    manager.onSessionReady();
    // The timer fires three times meanwhile, and each of these checks returns before it asks the
    // backend.
    await clock.advance(3 * tenMinutes);
    const checks = () => requests.filter(({ event }) => !event).length;
    expect(checks()).toBe(1);
    // Button 1 is "Later"; it ends the check, so the next tick may ask again.
    decline(1);
    await clock.advance(tenMinutes);
    expect(checks()).toBe(2);
  });
});

describe('an installer', () => {
  it('is checked, marked as downloaded and started from a folder of its own, and the program quits', async () => {
    const url = await serveInstaller();
    // The .exe is preferred to the .msi before it, whatever the case of its ending. Its file name
    // is the last part of the path, without the query and with %20 left as it is.
    start({ artifacts: [{ url: `${url}/a.msi` }, { url: `${url}/Zulvo%20Setup.EXE?signature=x` }] });
    shell.dialogs.next({ button: 0 });
    await manager.checkNow();
    const [{ command, args } = { command: '', args: [] }] = shell.updater.started;
    expect([basename(command), args]).toEqual(['Zulvo%20Setup.EXE', []]);
    expect(readFileSync(command, 'utf8')).toBe('the installer');
    // On NTFS this names a stream of the installer that records where it came from; elsewhere it
    // is an ordinary file beside it, so the same read works.
    expect(readFileSync(`${command}:Zone.Identifier`, 'utf8')).toContain('ZoneId=3');
    // The mask leaves the permission bits: the folder is open to its owner alone, and the
    // installer has no execute bit for anybody.
    expect(statSync(dirname(command)).mode & 0o777).toBe(0o700);
    expect(statSync(command).mode & 0o111).toBe(0);
    expect(events()).toEqual([
      'CHECK',
      'OFFERED',
      'DOWNLOAD_STARTED',
      'DOWNLOAD_SUCCESS',
      'INSTALL_STARTED',
      'INSTALL_SUCCESS',
    ]);
    expect(quitReason()).toBe('update-install');
  });

  // An impossible check counts like a failed one: only a signature that was confirmed lets the
  // installer start.
  it.each([false, 'unsupported'] as const)(
    'with the signature check saying %s is not started',
    async (signed) => {
      const url = await serveInstaller();
      start({ decision: 'FORCE', artifacts: [{ url: `${url}/Setup.exe` }], minSupportedVersion: '1.2.5' });
      shell.updater.signed = signed;
      // No button is scripted, because the answer to a required update is not looked at.
      await manager.checkNow();
      expect(shell.updater.started).toEqual([]);
      expect(requests.at(-1)).toMatchObject({ event: 'INSTALL_FAILED', errorCode: 'INSTALL_FAILED' });
      // The second box comes from the failure, and the program quits after it instead of going on
      // with the old version.
      expect(boxes()).toEqual(['Update Required', 'Update Failed']);
      expect(quitReason()).toBe('update-required-failure');
    },
  );

  it('is opened by the system elsewhere, and removed when that fails', async () => {
    const url = await serveInstaller();
    start({ artifacts: [{ url: `${url}/zulvo.deb` }] }, { platform: 'linux' });
    shell.dialogs.next({ button: 0 });
    // An opened installer leaves an optional update to the user, so the program runs on and the
    // same manager can check again.
    await manager.checkNow();
    shell.opener.pathError = 'No application for this file';
    shell.dialogs.next({ button: 0 });
    await manager.checkNow();
    // Looked up after both runs: the first file must still be there for the application that
    // opened it, the second is gone with the failure.
    const [opened, refused] = shell.opener.opened.map(({ target }) => existsSync(target));
    expect([opened, refused]).toEqual([true, false]);
    expect(requests.at(-1)).toMatchObject({ errorMessage: 'No application for this file' });
    expect(quitReason()).toBeNull();
  });

  it('that is no installer is left to the browser', async () => {
    const nupkg = 'https://files.example/zulvo.nupkg';
    // Neither file can be started as an installer, so the address of the .nupkg goes to the
    // browser and nothing is downloaded here. As the update is forced, the program quits all the
    // same.
    start({ decision: 'FORCE', artifacts: [{ url: 'https://files.example/zulvo.zip' }, { url: nupkg }] });
    await manager.checkNow();
    expect(shell.opener.opened).toEqual([{ kind: 'external', target: nupkg }]);
    expect(quitReason()).toBe('update-install');
  });
});

describe('the updater of macOS', () => {
  const zip = 'https://files.example/Zulvo.zip';
  // Ends with the system's updater at work, not with an installed update; a test then reports
  // "downloaded" or "error" to go on. The disk image comes first in the list, so the zip is found
  // by its kind and not by its place.
  const begin = async (offer: Partial<UpdateDecision> = {}, supported = true) => {
    const artifacts = [{ url: 'https://files.example/Zulvo.dmg' }, { url: zip }];
    start({ artifacts, notes: 'Faster', ...offer }, { platform: 'darwin' });
    // Has to stand between start(), which makes the shell, and the check, which asks whether the
    // updater is supported.
    shell.updater.supported = supported;
    // Gives the tests a window, to see whether it is still open or closed for the installation.
    await shell.openPage();
    shell.dialogs.next({ button: 0 });
    await manager.checkNow();
  };

  /** The status and body that the feed's server returns. */
  const ask = (path: string, host?: string, method = 'GET') => {
    const feed = new URL(shell.updater.feeds[0]!);
    return new Promise<[status: number, body: string]>((resolve, reject) => {
      const { hostname, port } = feed;
      // The connection goes to the feed's own address whatever host is given; only the header
      // changes.
      get({ hostname, port, path, method, headers: { host: host ?? feed.host } }, (response) => {
        let body = '';
        response.on('data', (chunk) => {
          body += chunk;
        });
        response.on('end', () => resolve([response.statusCode!, body]));
      }).on('error', reject);
    });
  };

  it('reads the feed that only it can find, and replaces the program once that has shut down', async () => {
    await begin();
    const { pathname, port } = new URL(shell.updater.feeds[0]!);
    // The path is the right one here, so the refusal is due to the Host header alone.
    expect(await ask(pathname, `localhost:${port}`)).toEqual([403, 'Forbidden']);
    expect(await ask(pathname, undefined, 'POST')).toEqual([405, 'Method Not Allowed']);
    expect(await ask('/feed')).toEqual([404, 'Not Found']);
    // A query does not matter for finding the feed.
    const [status, feed] = await ask(`${pathname}?version=1`);
    expect(status).toBe(200);
    expect(JSON.parse(feed)).toEqual({
      url: zip,
      name: '1.3.0',
      notes: 'Faster',
      pub_date: expect.stringMatching(/^\d{4}-.*Z$/),
    });

    let shutDown = () => {};
    // Holds the installation between the finished download and the replacement, until the test
    // calls shutDown.
    prepareForInstall.mockImplementation(
      () =>
        new Promise((resolve) => {
          shutDown = resolve;
        }),
    );
    shell.updater.report('downloaded', {});
    await vi.waitFor(() => expect(prepareForInstall).toHaveBeenCalledOnce());
    manager.stop(); // as the shutdown does
    // The stop before this must not undo the installation, though it came while the shutdown was
    // still going on.
    expect(manager.quittingForInstall).toBe(true);
    expect([shell.windows.all().length, shell.updater.installs]).toEqual([1, 0]);
    shutDown();
    await vi.waitFor(() => expect(shell.updater.installs).toBe(1));
    expect(shell.windows.all()).toEqual([]);
    expect(triggers.describeQuitContext().source).toBe('update-install');
    // The command waits two seconds and then has launchctl restart the user's job whose label ends
    // in .ShipIt; the user's number and the start of the label are left open.
    expect(shell.updater.started[0]?.args[1]).toMatch(
      /^sleep 2; launchctl kickstart -k gui\/\d+\/[\w.]+\.ShipIt /,
    );
    // The first two are CHECK and OFFERED. This way ends without INSTALL_SUCCESS, unlike that of a
    // started installer.
    expect(events().slice(2)).toEqual(['DOWNLOAD_STARTED', 'DOWNLOAD_SUCCESS', 'INSTALL_STARTED']);
    await expect(ask(pathname)).rejects.toThrow('ECONNREFUSED');
  });

  it('waits for the next quit when the program cannot shut down, and nothing is checked any more', async () => {
    await begin();
    // The window stays, nothing is installed, and the update that was downloaded still counts as
    // under way.
    prepareForInstall.mockRejectedValue(new Error('Telegram is still busy'));
    shell.updater.report('downloaded', { releaseName: '1.3.0' });
    await vi.waitFor(() => expect(boxes()).toEqual(['Update Available', 'Update Waiting']));
    expect(manager.quittingForInstall).toBe(false);
    expect([shell.windows.all().length, shell.updater.installs]).toEqual([1, 0]);
    expect(requests.at(-1)).toMatchObject({ errorCode: 'NATIVE_UPDATER_PREPARE_FAILED' });
    const asked = requests.length;
    await manager.checkNow();
    // The check stops before the backend is asked, so not even a CHECK is reported.
    expect(requests).toHaveLength(asked);
    expect(logged.at(-1)).toBe('update.check.skip');
  });

  it('may fail: a required update ends the program, an optional one is offered again', async () => {
    await begin();
    shell.updater.report('error', new Error('disk full'));
    await vi.waitFor(() => expect(requests.at(-1)).toMatchObject({ errorCode: 'NATIVE_UPDATER_ERROR' }));
    // The error has ended the native update, so this check is not skipped. The scripted answer is
    // used up, and the second offer is not accepted.
    await manager.checkNow();
    expect(boxes()).toEqual(['Update Available', 'Update Available']);
    expect(quitReason()).toBeNull();
    // The next begin() puts another shell into the variable, and afterEach disposes only of that
    // one.
    shell.dispose();

    await begin({ decision: 'FORCE' });
    shell.updater.report('error', new Error('disk full'));
    await vi.waitFor(() => expect(quitReason()).toBe('update-required-failure'));
    expect(shell.dialogs.shown.at(-1)).toMatchObject({ title: 'Update Failed', detail: 'disk full' });
  });

  // The first row has a working updater but no zip for it, the second a zip but no updater; both
  // fall back to the disk image.
  it.each([
    ['for a disk image', ['Zulvo.dmg'], true],
    ['where there is none', ['Zulvo.zip', 'Zulvo.dmg'], false],
  ])('is not used %s', async (_case, files, supported) => {
    const url = await serveInstaller();
    await begin({ artifacts: files.map((file) => ({ url: `${url}/${file}` })) }, supported);
    expect(shell.updater.feeds).toEqual([]);
    expect(shell.opener.opened.map(({ target }) => basename(target))).toEqual(['Zulvo.dmg']);
  });
});
