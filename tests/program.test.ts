/*
 * Runs the whole program against the outside made by `createOutside` and checks what must hold
 * over whole runs: stored settings, what an unknown caller is answered, the single instance,
 * served files and the treatment of the local database. All tests share one `world`, while each
 * test gets its own profile folder, so nothing stored by one test reaches the next. `launch` keeps
 * the running program in `app`; `quit` ends it in order and clears `app`, and whatever is still
 * there after a test is killed. A test that needs a restart must therefore end the first program
 * before it launches the same profile again.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { createOutside, launchApp, type Outside, type SandboxApp } from './launch';

/**
 * Every profile is made below this one folder, so a single removal at the end takes them all.
 */
const profiles = mkdtempSync(join(tmpdir(), 'zulvo-program-'));
let world: Outside;
let app: SandboxApp | null = null;

beforeAll(async () => {
  world = await createOutside();
});
// A test that ended with `quit` has left null here and nothing is killed; a test that failed
// halfway still leaves its program, which would otherwise run on into the next test.
afterEach(async () => {
  await app?.kill();
  app = null;
});
afterAll(async () => {
  await world.close();
  rmSync(profiles, { recursive: true, force: true });
});

const newProfile = () => mkdtempSync(join(profiles, 'profile-'));
/**
 * Remembers only the latest program. A test that launches twice has to end the first one itself,
 * since `afterEach` no longer knows it.
 */
async function launch(profile: string): Promise<SandboxApp> {
  app = await launchApp({ profile, world });
  return app;
}
/**
 * Also fails when no program is running: the optional call then gives undefined, which does not
 * equal the expected exit code.
 */
async function quit(): Promise<void> {
  expect(await app?.quit()).toEqual({ exitCode: 0 });
  app = null;
}
/**
 * Gives one outcome for each logged start, in the order of the log.
 */
const previousExit = (running: SandboxApp) =>
  running
    .logs()
    .filter(({ message }) => message === 'app.previous_exit')
    .map(({ details = [] }) => (details[0] as { outcome: string }).outcome);

describe('the program', () => {
  it('keeps its session and settings over a quit and over a power cut', async () => {
    const profile = newProfile();
    await (await launch(profile)).signIn();
    // The answer is kept and compared with what the second run reads, so the test also holds for
    // settings that it does not name.
    const changed = await app?.invoke('settings:setGeneral', { sendMode: 'cmd-enter', checkSpelling: true });
    await app?.invoke('settings:setDataStorage', {
      defaultDownloadFolder: ' /downloads ',
      autoplayGifs: false,
    });
    await quit();

    const second = await launch(profile);
    expect(await second.invoke('settings:getGeneral')).toEqual(changed);
    // The folder was sent with spaces around it and comes back trimmed. `autoplayVideos` was not
    // sent at all, so a partial change must leave the other values alone.
    expect(await second.invoke('settings:getDataStorage')).toMatchObject({
      defaultDownloadFolder: '/downloads',
      autoplayGifs: false,
      autoplayVideos: true,
    });
    await second.signIn();
    const chats = await second.invoke('td:listChats', { listKey: 'main' });
    expect(chats.items.length).toBeGreaterThan(0);
    // Plays the power cut: the program gets no chance to finish its work as it does in `quit`.
    await second.kill();

    const third = await launch(second.profile);
    // The log spans all runs of the profile: the first start knows of no earlier run, the second
    // follows a quit and the third follows the kill.
    expect(previousExit(third)).toEqual(['unknown', 'clean', 'unclean']);
    await third.signIn();
    expect((await third.invoke('td:listChats', { listKey: 'main' })).items.length).toBeGreaterThan(0);
    await quit();
  });

  it('answers nothing of the account while nobody is signed in, and nothing at all to a foreign frame', async () => {
    const { page, invoke } = await launch(newProfile());
    await expect(invoke('td:listChats', { listKey: 'main' })).rejects.toThrow('ACCOUNT_IDENTITY_PENDING');
    const frameAnswers = await page.evaluate(async () => {
      const frame = document.createElement('iframe');
      frame.srcdoc = '<p>guest</p>';
      // Listens before the frame is appended, because its load event may come as soon as it is in
      // the document.
      const loaded = new Promise((resolve) => frame.addEventListener('load', resolve));
      document.body.append(frame);
      await loaded;
      const inner = frame.contentWindow as unknown as { zulvo?: Window['zulvo'] };
      if (!inner.zulvo) return 'no bridge there';
      return inner.zulvo.account.getState().then(String, (error: Error) => error.message);
    });
    // Either outcome keeps the frame out: it has no bridge, or it has one whose requests are
    // refused because of their sender.
    expect(frameAnswers).toMatch(/no bridge there|IPC_SENDER_NOT_TRUSTED/);
  });

  it('shows one program for one profile', async () => {
    const profile = newProfile();
    const first = await launch(profile);
    // The second start ends by itself with exit code 0, which `launchApp` reports as a failure.
    // The first program must still answer afterwards.
    await expect(launchApp({ profile, world })).rejects.toThrow('it ended with 0');
    expect(await first.invoke('account:getState')).toEqual({ state: 'locked', reason: 'identity-pending' });
  });

  it('seeks in a video of the user’s disk, and serves no other file', async () => {
    const { dialogs, invoke, page, profile } = await launch(newProfile());
    // Lies outside the profile, and its name has a space and a `#`, which would cut the address
    // short if it were not escaped.
    const video = join(profile, '..', 'a video #1.webm');
    writeFileSync(video, await recordVideo(page));
    expect(await invoke('files:isAllowed', video)).toBe(false);
    // Sets the answer of the next file dialog. Only the user's choice there makes the file
    // available; just before, `files:isAllowed` still said no.
    dialogs.next({ path: video });
    expect(await invoke('dialog:openFile')).toBe(video);
    const address = await invoke('get-image-path', video);
    const seeked = await page.evaluate(async (source) => {
      const element = document.createElement('video');
      element.src = source;
      // Rejects on the element's error event too, so a video that cannot be played fails with its
      // message instead of running into the time limit.
      const heard = (event: string) =>
        new Promise((resolve, reject) => {
          element.addEventListener(event, resolve, { once: true });
          element.addEventListener('error', () => reject(new Error(element.error?.message)), { once: true });
        });
      document.body.append(element);
      await heard('loadeddata');
      element.currentTime = 0.5;
      await heard('seeked');
      return element.currentTime;
    }, address);
    // One digit of precision allows a difference of less than 0.05 seconds, since a seek may land
    // on a nearby frame.
    expect(seeked).toBeCloseTo(0.5, 1);
    // An address is handed out for a file that was never picked as well; the refusal comes when it
    // is fetched.
    const secret = await invoke('get-image-path', join(profile, 'install-id.json'));
    expect(await page.evaluate((source) => fetch(source).then(({ status }) => status), secret)).toBe(403);
  });
});

describe('the local database', () => {
  const databaseOf = (profile: string) => join(profile, 'zulvo.sqlite');

  // Each row has the words for the title, the damage to do, and how many set-aside copies are
  // expected: one for an unreadable file, none for an outdated one.
  it.each([
    ['is no database', (path: string) => writeFileSync(path, 'no database'.repeat(500)), 1],
    ['comes from an older version', (path: string) => setVersion(path, '31'), 0],
  ])('that %s is replaced, and the program starts', async (_case, damage, quarantined) => {
    const profile = newProfile();
    const { profile: folder } = await launch(profile);
    await quit();
    // Done between two runs: the first has created the database, and the quit has ended its use of
    // the file.
    damage(databaseOf(folder));
    await (await launch(profile)).signIn();
    const kept = readdirSync(folder).filter((name) => /^zulvo\.sqlite\.corrupt-\d+$/.test(name));
    expect(kept).toHaveLength(quarantined);
    await quit();
  });

  it('of a newer version is left as it is, and the user is told', async () => {
    const profile = newProfile();
    const { profile: folder } = await launch(profile);
    await quit();
    setVersion(databaseOf(folder), '33');
    // The refused start must not change a single byte, so the whole file is compared and not just
    // its version.
    const before = readFileSync(databaseOf(folder));
    await expect(launchApp({ profile, world })).rejects.toThrow(
      /CACHE_VERSION_TOO_NEW: 33; this app supports 32/,
    );
    expect(readFileSync(databaseOf(folder)).equals(before)).toBe(true);
  });
});

/**
 * Changes only the recorded version and leaves the tables as they are. The connection is closed
 * before the program is started on the file.
 */
function setVersion(path: string, version: string): void {
  const db = new Database(path);
  db.prepare("UPDATE app_meta SET v = ? WHERE k = 'schema_version'").run(version);
  db.close();
}

/** A second of moving colours, recorded by the window itself. */
async function recordVideo(page: SandboxApp['page']): Promise<Buffer> {
  const base64 = await page.evaluate(async () => {
    const canvas = document.createElement('canvas');
    const context = canvas.getContext('2d');
    // Without a time slice the recorder hands over its data when it is stopped. Twenty steps of 50
    // ms make the second of video.
    const recorder = new MediaRecorder(canvas.captureStream(20), { mimeType: 'video/webm' });
    const chunks: Blob[] = [];
    recorder.ondataavailable = ({ data }) => chunks.push(data);
    // The stop event comes after the last data event, so `chunks` is complete once this promise
    // resolves.
    const stopped = new Promise((resolve) => {
      recorder.onstop = resolve;
    });
    recorder.start();
    for (let step = 0; step < 20; step++) {
      // Each step moves the hue by 18 degrees, from 0 to 342, so that every drawn picture differs
      // from the one before.
      if (context) context.fillStyle = `hsl(${step * 18} 80% 50%)`;
      context?.fillRect(0, 0, canvas.width, canvas.height);
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
    recorder.stop();
    await stopped;
    const bytes = new Uint8Array(await new Blob(chunks).arrayBuffer());
    // Base64 carries the bytes out of the page as a string. `btoa` takes one character for each
    // byte, hence the mapping before it.
    return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
  });
  return Buffer.from(base64, 'base64');
}
