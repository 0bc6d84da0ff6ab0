/*
 * Drives the shell from `createChromiumShell` with a real browser and checks both its halves: the
 * main process through `shell`, the page through a connected debugging client. `beforeAll` claims
 * the profile, sets the scheme, headers and permissions, and only then opens the window that most
 * tests share. Because of this sharing, tests restore what they break, and `afterEach` removes the
 * `ask` handler. The last tests crash, kill, quit and hang the browser, so they come at the end
 * and each leaves the shared variables fit for what follows.
 */
import {
  createReadStream,
  mkdirSync,
  mkdtempSync,
  readlinkSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { type Display, ensureDisplay } from '../sandbox/display';
import { type ChromiumShell, createChromiumShell } from '../src/platform/chromium';
import type { ShellPageEnd } from '../src/platform/page-end';
import type { ShellAppEvents, ShellFrame, ShellWindow } from '../src/platform/shell';

// The desktop shell with a real browser: one window for most tests, since each takes a second to open.

declare const api: ShellPageEnd;

/**
 * Allows no inline script. Files of the program's own scheme may be shown, played and fetched, but
 * not run as scripts.
 */
const policy =
  "default-src 'self'; script-src 'self'; img-src 'self' local-file:; media-src 'self' local-file:; connect-src 'self' local-file:";

/**
 * File names with their contents, written below `folder`. The bridge script puts the shell's page
 * end into the page as `api`. `secret.txt` and `picture.svg` lie beside the `page` folder, so the
 * page should get at them only through the program's scheme.
 */
const files: Record<string, string> = {
  'bridge.js': 'Object.defineProperty(globalThis, "api", { value: shellPageEnd });',
  'page/index.html': `<!doctype html><title>Test</title>
    <script>globalThis.inlineRan = true;</script>
    <script type="module" src="page.js"></script>
    <iframe name="inner" src="inner.html"></iframe>
    <input type="file"><input id="text"><a href="https://elsewhere.example/" target="_blank">away</a>`,
  'page/page.js': 'import { word } from "./word.js"; globalThis.moduleSays = word;',
  'page/word.js': 'export const word = "hello";',
  'page/inner.html': '<!doctype html><title>Inner</title>',
  'secret.txt': 'not for the page',
  'picture.svg': '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="5"/>',
};

let display: Display;
let folder: string;
let shell: ChromiumShell;
let window: ShellWindow;
let tools: Browser;
let page: Page;
/**
 * One entry for each request to the scheme. `bytesRead` is a function because the stream goes on
 * reading after the entry is made.
 */
const served: Array<{ url: string; range: string | undefined; bytesRead: () => number }> = [];
/**
 * Addresses that the shell handed over instead of opening them; tests empty the list before they
 * count.
 */
const opened: string[] = [];

beforeAll(async () => {
  display = await ensureDisplay();
  // The browser is started later from this process, so the display has to be in the environment by
  // now.
  Object.assign(process.env, display.env);
  folder = mkdtempSync(join(tmpdir(), 'zulvo-shell-test-'));
  mkdirSync(join(folder, 'page'));
  for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content);

  shell = startShell();
  expect(await shell.app.claimProfile()).toBe(true);
  await shell.app.whenReady();
  shell.session.registerScheme('local-file', {
    standard: true,
    secure: true,
    corsEnabled: true,
    supportFetch: true,
    stream: true,
  });
  // The scheme's handler, the headers and the permission rules are all set before the first window
  // opens, so they hold from its first request on.
  shell.session.handleScheme('local-file', async ({ url, headers }) => serveFile(url, headers.range));
  shell.session.rewriteResponseHeaders((headers) => ({ ...headers, 'Content-Security-Policy': [policy] }));
  // A request passes only if it is for audio alone: `['audio']` gives `audio`, while audio with
  // video gives `audio,video` and is refused. The check has a single type to judge and refuses
  // video.
  shell.session.setPermissionRules({
    request: ({ permission, mediaTypes }) => permission === 'media' && mediaTypes?.join() === 'audio',
    check: ({ permission, mediaType }) => permission === 'media' && mediaType !== 'video',
    device: () => false,
  });
  ({ window, page } = await openPage());
});

afterAll(async () => {
  // May be missing if the setup failed before a window was open.
  await tools?.close();
  await quit(shell);
  rmSync(folder, { recursive: true, force: true });
  display.release();
});

// Each test registers its own answer to `ask`; a leftover one would answer for the next test.
afterEach(() => {
  shell.messages.removeHandler('ask');
});

/**
 * Keeps for each shell the promise of its exit code, so that `quit` can wait for the right one
 * when several shells exist.
 */
const ended = new WeakMap<ChromiumShell, Promise<number>>();

function startShell(): ChromiumShell {
  // The promise runs its function at once, so `endProcess` is set before the shell gets it. The
  // shell reports its exit code through it while the test process lives on.
  let endProcess!: (exitCode: number) => void;
  const end = new Promise<number>((resolve) => {
    endProcess = resolve;
  });
  const started = createChromiumShell({ dataFolder: folder, debuggingPort: true, endProcess });
  ended.set(started, end);
  return started;
}

/**
 * Asks for the quit and gives the promise made in `startShell`. A second call for the same shell
 * gets the same promise, so the clean-up may quit a shell that has already ended.
 */
function quit(which: ChromiumShell): Promise<number> {
  which.app.quit();
  return ended.get(which)!;
}

async function openWindow(): Promise<ShellWindow> {
  const opened = await shell.windows.create({
    page: join(folder, 'page', 'index.html'),
    bridgeScript: join(folder, 'bridge.js'),
    width: 900,
    height: 700,
    minWidth: 640,
    minHeight: 600,
    backgroundColor: '#111213',
    developerTools: false,
  });
  // The handlers are set before waiting for the page, so they are there by the time a test gets
  // the window.
  prepare(opened);
  await new Promise<void>((resolve) => {
    opened.contents.on('load-finished', resolve);
  });
  return opened;
}

/**
 * Connects a new debugging client and puts it into `tools`. It takes the first page, so it suits
 * only a browser with a single window.
 */
async function openPage() {
  const opened = await openWindow();
  tools = await chromium.connectOverCDP(await shell.debuggingAddress());
  return { window: opened, page: tools.contexts()[0]!.pages()[0]! };
}

/**
 * Addresses are merely recorded. The key filter claims Control+R with and without Shift, as the
 * letter is lowered first. The menu contains one role that the shell is expected to leave out.
 */
function prepare({ contents }: ShellWindow) {
  contents.setNewWindowHandler((url) => opened.push(url));
  contents.setKeyFilter(({ key, control }) => control && key.toLowerCase() === 'r');
  contents.setEditMenu(() => [
    { kind: 'role', role: 'cut' },
    { kind: 'role', role: 'showSubstitutions' },
    { kind: 'separator' },
    { kind: 'role', role: 'paste' },
  ]);
}

/** Serves files like the program: any requested range, read from the disk while it is sent. */
function serveFile(url: string, range: string | undefined) {
  const path = new URL(url).searchParams.get('path')!;
  const size = statSync(path).size;
  // For `bytes=4-6` this gives 4 and 6; for `bytes=4-` the end falls back to the last byte. A
  // header such as `bytes=-4` does not match, and the whole file is sent with status 200.
  const [, from, to] = /bytes=(\d+)-(\d*)/.exec(range ?? '') ?? [];
  const start = Number(from ?? 0);
  // The last byte of a file of 16 bytes is number 15. A range that asks for more is cut there.
  const end = Math.min(to ? Number(to) : size - 1, size - 1);
  // The stream's `end` is inclusive like that of the header, so neither needs a correction by one.
  const body = createReadStream(path, { start, end });
  served.push({ url, range, bytesRead: () => body.bytesRead });
  const type = path.endsWith('.svg') ? 'image/svg+xml' : path.endsWith('.wav') ? 'audio/wav' : 'text/plain';
  const headers: Record<string, string> = { 'Content-Type': type, 'Accept-Ranges': 'bytes' };
  // Only an answer to a range tells its place: bytes 4 to 6 of 16 become `bytes 4-6/16`, together
  // with status 206.
  if (from !== undefined) headers['Content-Range'] = `bytes ${start}-${end}/${size}`;
  return { status: from === undefined ? 200 : 206, headers, body };
}

/** The browser's lock names the machine and its process. */
const browserPid = () =>
  Number(
    readlinkSync(join(shell.app.getPath('sessionData'), 'browser', 'SingletonLock'))
      .split('-')
      .at(-1),
  );

/**
 * The path is encoded so that characters with a meaning in addresses reach `serveFile` unchanged.
 */
const localFile = (name: string) => `local-file://file?path=${encodeURIComponent(join(folder, name))}`;

test('the page asks the main process and gets its answer, or its failure', async () => {
  shell.messages.handle('ask', (_event, ...args) => {
    // The error has an extra `code`, to show below that only the message crosses to the page.
    if (args[0] === 'fail') throw Object.assign(new Error('NOT_NOW: try later'), { code: 'NOT_NOW' });
    return { heard: args, nothing: undefined, bytes: new Uint8Array([1, 2]) };
  });
  const [answer, failure] = await page.evaluate(async () => {
    const { heard, bytes } = (await api.invoke(
      'ask',
      'é',
      undefined,
      Number.NaN,
      new Uint8Array([0, 255]),
    )) as {
      heard: unknown[];
      bytes: Uint8Array;
    };
    const error = await api.invoke('ask', 'fail').catch((reason: Error) => reason);
    // Undefined and NaN are judged inside the page, and byte arrays are spread, so the result does
    // not hang on how the debugging client carries such values. The message is named because a
    // spread leaves it out; a `code` that had crossed would appear through the spread.
    return [
      [heard[0], heard[1] === undefined, Number.isNaN(heard[2]), [...(heard[3] as Uint8Array)], [...bytes]],
      { ...(error as Error), message: (error as Error).message },
    ];
  });
  expect(answer).toEqual(['é', true, true, [0, 255], [1, 2]]);
  expect(failure).toEqual({ message: 'NOT_NOW: try later' });
});

// No handler is registered here, yet the failure names the function: what cannot be carried is
// reported as such and not as a missing answer.
test('what cannot cross fails the request like any other failure', async () => {
  const failure = await page.evaluate(() =>
    api.invoke('ask', () => {}).catch(({ message }: Error) => message),
  );
  expect(failure).toBe('A function cannot cross to the other half');
});

test('long messages arrive whole in both directions', async () => {
  // Has 1,120,003 UTF-16 units: 28 in each of 40,000 repeats, and three at the end. Quotes,
  // backslashes and the line separator need care when they are escaped, and the emoji takes two
  // units that a cut could separate.
  const text = `${'"quotes" and \\ and \u2028 and 👍 '.repeat(40_000)}end`;
  // Answers with a comparison and the text itself, so each direction is checked on its own.
  shell.messages.handle('ask', (_event, value) => [value === text, text]);
  expect(
    await page.evaluate(async (long) => {
      const [arrived, answer] = (await api.invoke('ask', long)) as [boolean, string];
      return [arrived, answer === long];
    }, text),
  ).toEqual([true, true]);
});

test('pushed messages reach the listeners of their channel, in order', async () => {
  await page.evaluate(() => {
    const heard: unknown[] = [];
    Object.assign(globalThis, { heard });
    const once = (_event: unknown, payload: unknown) => {
      heard.push(['once', payload]);
      // Removes itself while the message is being delivered. The listener after it must still hear
      // that first message, and this one must not hear the second.
      api.removeListener('news', once);
    };
    api.on('news', once);
    api.on('news', (_event, payload) => heard.push(payload));
  });
  for (let i = 0; i < 3; i++) window.contents.send('news', { i });
  window.contents.send('other', 'unheard');
  // Sending does not wait for the page, so the list is polled until it is complete.
  await vi.waitFor(async () =>
    expect(await page.evaluate('heard')).toEqual([['once', { i: 0 }], { i: 0 }, { i: 1 }, { i: 2 }]),
  );
});

test('a message from a frame in the page tells the frame and what is around it', async () => {
  const frames: Array<ShellFrame | null> = [];
  shell.messages.handle('ask', ({ frame, sender }) => {
    // Stands inside the handler, so a wrong sender would fail the page's request and with it the
    // test.
    expect(sender).toBe(window.contents);
    frames.push(frame);
  });
  const url = pathToFileURL(join(folder, 'page', 'index.html')).href;
  await page.evaluate(() => api.invoke('ask'));
  // The frame claims another address in its message. What the handler learns must come from the
  // shell: the real address of the inner page, with the outer page as its parent.
  await page.frame('inner')!.evaluate(() => api.invoke('ask', { url: 'file:///pretended' }));
  expect(frames).toEqual([
    { url, parent: null },
    { url: url.replace('index', 'inner'), parent: { url, parent: null } },
  ]);
});

test('the page can neither reach the channel nor break it', async () => {
  shell.messages.handle('ask', (_event, value) => value);
  const result = await page.evaluate(async () => {
    const frame = document.createElement('iframe');
    document.body.append(frame);
    // Collects the names that the shell leaves in the page and in a new empty frame. Only the
    // receiver may show; its 16 hexadecimal digits at the end are cut off for the comparison.
    const visible = [globalThis, frame.contentWindow!].flatMap((scope) =>
      Object.getOwnPropertyNames(scope).filter((name) => name.startsWith('shell')),
    );
    const scope = globalThis as unknown as Record<string, (...args: unknown[]) => unknown>;
    const receiver = visible[0]!;
    const listened: unknown[] = [];
    api.on('forged', (_event, payload) => listened.push(payload));
    // Calls the receiver with a guess in place of what the shell would pass. The listener for
    // `forged` must hear nothing.
    scope[receiver]!('guess', 'event', 'forged', '="forged"', true);
    let replaced = true;
    try {
      // Throws when the property can be neither changed nor configured, which is the outcome
      // wanted here.
      Object.defineProperty(globalThis, receiver, { value: () => {} });
    } catch {
      replaced = false;
    }

    const originals = [JSON.parse, JSON.stringify, Array.prototype.push, String.prototype.slice] as const;
    const broken = () => {
      throw new Error('broken');
    };
    JSON.parse = broken;
    JSON.stringify = broken;
    Array.prototype.push = broken;
    String.prototype.slice = broken;
    // Sent and answered while the built-in functions throw, so the page end may not look them up
    // at the time of use.
    const answer = api.invoke('ask', { still: ['here', undefined] });
    const settled = await answer.catch(String);
    // The page is shared with the later tests, so the functions have to be put back once the
    // answer has settled.
    [JSON.parse, JSON.stringify, Array.prototype.push, String.prototype.slice] = originals;
    return { visible: visible.map((name) => name.replace(/[0-9a-f]{16}$/, '')), listened, replaced, settled };
  });
  expect(result).toEqual({
    visible: ['shellReceiver', 'shellReceiver'],
    listened: [],
    replaced: false,
    settled: { still: ['here', undefined] },
  });
});

test('a listener of the page learns nothing from who calls it', async () => {
  await page.evaluate(() => {
    type CallSite = { getFunction(): unknown; getThis(): unknown };
    api.on('probe', () => {
      // With this V8 hook `stack` becomes the list of call sites instead of text, which lets the
      // listener ask who called it and on what object.
      Error.prepareStackTrace = (_error, sites) => sites;
      const sites = new Error().stack as unknown as CallSite[];
      const callers = sites.map((site) => [String(site.getFunction()), String(site.getThis())]);
      // Removed right after use, or later errors in the page would also have a list for their
      // stack.
      Reflect.deleteProperty(Error, 'prepareStackTrace');
      Object.assign(globalThis, { callers });
    });
  });
  window.contents.send('probe', null);
  // More than one entry means that there is at least one caller besides the listener; without
  // callers the next check would prove nothing.
  await vi.waitFor(async () => expect(await page.evaluate('globalThis.callers?.length')).toBeGreaterThan(1));
  const [_listener, ...callers] = (await page.evaluate('callers')) as string[][];
  // The listener's own entry is dropped. V8 gives neither function nor receiver for strict code,
  // so each caller must show undefined for both.
  expect(new Set(callers.flat())).toEqual(new Set(['undefined']));
});

test('the page gets the policy of the program, its own files, and nothing else of the disk', async () => {
  // The inline script was stopped by the policy, while the module and the one it imports were
  // loaded from the page's folder.
  expect(await page.evaluate('[globalThis.inlineRan, globalThis.moduleSays]')).toEqual([undefined, 'hello']);
  const secret = pathToFileURL(join(folder, 'secret.txt')).href;
  const read = await page.evaluate(async (url) => {
    const byRequest = new Promise((resolve) => {
      const request = new XMLHttpRequest();
      request.open('GET', url);
      request.onload = () => resolve(request.responseText);
      request.onerror = () => resolve('refused');
      request.send();
    });
    const frame = document.createElement('iframe');
    const byFrame = new Promise((resolve) => {
      // A document that the page may not look into is null here, which counts as refused.
      frame.onload = () => resolve(frame.contentDocument?.body.textContent ?? 'refused');
    });
    frame.src = url;
    document.body.append(frame);
    return Promise.all([byRequest, byFrame]);
  }, secret);
  expect(read).toEqual(['refused', 'refused']);
});

test('a scheme of the program shows pictures and answers fetches with ranges', async () => {
  const [width, whole, part] = await page.evaluate(
    async ([picture, text]) => {
      const image = new Image();
      image.src = picture!;
      await image.decode();
      // Asks for the third to fifth letters' worth of a word: bytes 4 to 6 of `not for the page`,
      // which are `for`.
      const ranged = await fetch(text!, { headers: { Range: 'bytes=4-6' } });
      return [
        image.naturalWidth,
        await (await fetch(text!)).text(),
        [ranged.status, ranged.headers.get('Content-Range'), await ranged.text()],
      ];
    },
    [localFile('picture.svg'), localFile('secret.txt')],
  );
  expect(width).toBe(7);
  expect(whole).toBe('not for the page');
  expect(part).toEqual([206, 'bytes 4-6/16', 'for']);
});

// The file has 3,000 seconds of 16,000 bytes each, 48,000,044 bytes with its header. The jump goes
// to second 2,900, so playing it from the front would read nearly everything.
test('a medium of any length plays from wherever the user wants, and no more of it is read than is sent', async () => {
  const seconds = 3_000;
  writeWave(join(folder, 'long.wav'), seconds);
  // Forgets the requests of earlier tests, since the number and the bytes are summed up below.
  served.length = 0;
  const position = await page.evaluate(
    async ([url, target]) => {
      const video = document.createElement('video');
      video.preload = 'auto';
      video.src = url as string;
      await new Promise((resolve, reject) => {
        video.onloadedmetadata = resolve;
        video.onerror = () => reject(new Error(video.error?.message));
      });
      video.currentTime = target as number;
      await new Promise((resolve) => {
        video.onseeked = resolve;
      });
      // Taken before the source is cleared, which ends the loading and resets these values.
      const { duration, currentTime, buffered } = video;
      const last = buffered.length - 1;
      video.src = '';
      return { duration, currentTime, isBuffered: buffered.start(last) <= currentTime && last >= 0 };
    },
    [localFile('long.wav'), seconds - 100],
  );
  expect(position).toEqual({ duration: seconds, currentTime: seconds - 100, isBuffered: true });
  const size = statSync(join(folder, 'long.wav')).size;
  // The first request cannot cover the jump, so at least one more range must have been asked for.
  expect(served.length).toBeGreaterThan(1);
  // Adds up what was really read from the disk. Staying below half the file shows that a stream
  // stops being read when the browser takes no more of it.
  expect(served.reduce((sum, { bytesRead }) => sum + bytesRead(), 0)).toBeLessThan(size / 2);
});

test('the page has its window to itself, without a bar of the browser', async () => {
  // Leaves room for a title bar of the window system, but not for a bar with an address and
  // buttons as well.
  const TITLE_BAR_PX = 50;
  expect(await page.evaluate(() => outerHeight - innerHeight)).toBeLessThan(TITLE_BAR_PX);
});

test('the page stays where it is, and opens no windows', async () => {
  const url = page.url();
  opened.length = 0;
  // Tries five ways out: two changes of the location, a link, `open` and a form. The two locations
  // and the link yield just one recorded address between them, and the mail address yields none.
  await page.evaluate(() => {
    location.href = 'https://elsewhere.example/';
  });
  await page.evaluate(() => {
    location.href = 'mailto:someone@elsewhere.example';
  });
  await page.click('a');
  expect(await page.evaluate(() => globalThis.open('/relative'))).toBeNull();
  await page.evaluate(() => {
    const form = document.createElement('form');
    Object.assign(form, { target: '_blank', action: 'https://form.example/' });
    document.body.append(form);
    form.submit();
  });
  // The relative address is resolved against the page's own file address. The form is matched
  // loosely because submitting it adds a query to its address.
  await vi.waitFor(() =>
    expect(opened).toEqual([
      'https://elsewhere.example/',
      'file:///relative',
      expect.stringMatching('form.example'),
    ]),
  );
  expect(page.url()).toBe(url);
  expect(shell.windows.all()).toEqual([window]);
  expect(tools.contexts()[0]!.pages()).toHaveLength(1);
});

test('the page starts no other program, records no screen and puts no file on the disk', async () => {
  const protocol = await page.context().newCDPSession(page);
  // Runs an expression as if the user had just acted. Without that gesture the browser might
  // refuse for its own reasons and the shell's part would stay untested.
  const asUser = async (expression: string) => {
    const { result } = await protocol.send('Runtime.evaluate', {
      expression,
      userGesture: true,
      awaitPromise: true,
    });
    return result.value;
  };
  // This listener was added after those of the shell, so it sees the event as already prevented
  // when the shell has stepped in.
  expect(
    await asUser(`new Promise((resolve) => {
      navigation.addEventListener('navigate', (event) => resolve(event.defaultPrevented), { once: true });
      location.href = 'tg://resolve?domain=someone';
    })`),
  ).toBe(true);
  expect(
    await asUser('navigator.mediaDevices.getDisplayMedia({ video: true }).catch(({ name }) => name)'),
  ).toBe('NotAllowedError');

  // The window's driver would intercept the file, which doesn't happen to users.
  const driver = await tools.newBrowserCDPSession();
  await driver.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true });
  // Set up before the click, and resolved by the first state that is final, so a quick end of the
  // download is not missed.
  const outcome = new Promise((resolve) => {
    driver.on('Browser.downloadProgress', ({ state }) => state !== 'inProgress' && resolve(state));
  });
  await asUser(`document.body.append(Object.assign(document.createElement('a'), {
    id: 'file', download: 'file.sh', href: 'data:text/plain,text' })); document.querySelector('#file').click()`);
  expect(await outcome).toBe('canceled');
});

test('keys that the program keeps to itself do not reach the page', async () => {
  await page.evaluate(() => {
    const pressed: string[] = [];
    Object.assign(globalThis, { pressed });
    // Listens in the capturing phase at the window, so nothing in the page can hide a key from it.
    addEventListener('keydown', ({ key }) => pressed.push(key), true);
  });
  for (const key of ['a', 'Control+r', 'Control+Shift+R', 'Control+b']) await page.keyboard.press(key);
  // The modifiers themselves arrive each time; only the letter R is missing after Control and
  // after Control with Shift, while B comes through.
  expect(await page.evaluate('pressed')).toEqual(['a', 'Control', 'Control', 'Shift', 'Control', 'b']);
});

test('the browser does not act on what the page stops on its way, whatever the keyboard’s layout', async () => {
  opened.length = 0;
  // Each outcome tells two things: `page` means that the page heard the event before its default
  // was prevented, and `+browser` means that the default action was still allowed at the end.
  const outcomes = await page.evaluate(() => {
    const box = document.body.appendChild(document.createElement('div'));
    box.innerHTML = '<input type="checkbox"><input><a href="https://stopped.example/" target="_blank">x</a>';
    const [checkbox, field, link] = box.children;
    let heardUntouched = false;
    const send = (target: Element | undefined, event: Event) => {
      heardUntouched = false;
      const hear = () => {
        // Looks at the event on its way up and then stops it, so whatever the shell does must work
        // without the event reaching the document.
        heardUntouched = !event.defaultPrevented;
        event.stopPropagation();
      };
      box.addEventListener(event.type, hear, { once: true });
      const reachesBrowser = target!.dispatchEvent(event);
      // An event that was held back never used up the listener, which would then hear the next
      // event of the same type.
      box.removeEventListener(event.type, hear);
      return `${heardUntouched ? 'page' : ''}${reachesBrowser ? '+browser' : ''}`;
    };
    const travelling = { bubbles: true, cancelable: true };
    const key = (init: KeyboardEventInit) =>
      send(field, new KeyboardEvent('keydown', { ...travelling, ...init }));
    const outcomes = {
      russianPrint: key({ key: 'з', code: 'KeyP', ctrlKey: true }),
      russianReload: key({ key: 'к', code: 'KeyR', ctrlKey: true }),
      russianCopy: key({ key: 'с', code: 'KeyC', ctrlKey: true }),
      systemPrint: key({ key: 'P', code: 'KeyP', ctrlKey: true, shiftKey: true }),
      taskManager: key({ key: 'Escape', code: 'Escape', shiftKey: true }),
      inspector: key({ key: 'C', code: 'KeyC', ctrlKey: true, shiftKey: true }),
      checkboxMenu: send(checkbox, new MouseEvent('contextmenu', travelling)),
      fieldMenu: send(field, new MouseEvent('contextmenu', travelling)),
      link: send(link, new MouseEvent('click', travelling)),
    };
    box.remove();
    return outcomes;
  });
  // The Cyrillic keys count by their place: the one at R is kept from the page by the filter.
  // Copying is left to the browser, while printing, the task manager, the inspector and the menus
  // are not.
  expect(outcomes).toEqual({
    russianPrint: 'page',
    russianReload: '',
    russianCopy: 'page+browser',
    systemPrint: 'page',
    taskManager: 'page',
    inspector: 'page',
    checkboxMenu: 'page',
    fieldMenu: 'page',
    link: 'page',
  });
  // The page stopped the click and the browser did not follow the link, yet its address still
  // reaches the shell's handler.
  await vi.waitFor(() => expect(opened).toEqual(['https://stopped.example/']));
});

test('a range from the end of a file gets past the browser’s question ahead', async () => {
  const url = `local-file://file?path=${encodeURIComponent(join(folder, 'secret.txt'))}`;
  // A range without a first byte is not among the headers that a page may send to another origin
  // unasked, so the browser asks ahead. The real request must follow, with its header intact.
  await page.evaluate((url) => fetch(url, { headers: { Range: 'bytes=-4' } }).then(({ ok }) => ok), url);
  expect(served.at(-1)).toMatchObject({ url, range: 'bytes=-4' });
});

test('permissions follow the rules without a question', async () => {
  const states = await page.evaluate(() =>
    Promise.all(
      ['microphone', 'camera', 'geolocation'].map(async (name) => {
        const { state } = await navigator.permissions.query({ name: name as PermissionName });
        return [name, state];
      }),
    ),
  );
  // The first two come from the media rule, which refuses only video. Geolocation is no medium and
  // so falls outside what the rule allows.
  expect(states).toEqual([
    ['microphone', 'granted'],
    ['camera', 'denied'],
    ['geolocation', 'denied'],
  ]);
  const protocol = await page.context().newCDPSession(page);
  const { result } = await protocol.send('Runtime.evaluate', {
    expression: 'navigator.usb.requestDevice({ filters: [] }).catch(({ name }) => name)',
    userGesture: true,
    awaitPromise: true,
  });
  // Both names mean that no device was given; which of them comes is left open.
  expect(result.value).toMatch(/NotFoundError|SecurityError/);
});

test('a file that the user picked has its path, a made one has none', async () => {
  const protocol = await page.context().newCDPSession(page);
  const { result } = await protocol.send('Runtime.evaluate', {
    expression: 'document.querySelector("input")',
  });
  // Fills the field as a choice in the file dialog would, which a script in the page cannot do
  // with a path.
  await protocol.send('DOM.setFileInputFiles', {
    files: [join(folder, 'secret.txt')],
    objectId: result.objectId!,
  });
  const paths = await page.evaluate(() =>
    Promise.all([
      api.pathForFile(document.querySelector('input')!.files![0]!),
      api.pathForFile(new File(['x'], 'made.txt')),
    ]),
  );
  expect(paths).toEqual([join(folder, 'secret.txt'), '']);
  // The shell remembers which files the page was given, and the second check shows that a
  // neighbour in the same folder is not included.
  expect(window.contents.wasGivenFile(join(folder, 'secret.txt'))).toBe(true);
  expect(window.contents.wasGivenFile(join(folder, 'picture.svg'))).toBe(false);
});

test('the clipboard is filled through the page', async () => {
  await shell.clipboard.writeText('copied ✓');
  await page.focus('#text');
  // Pastes with a real key press, so the text is read back from the clipboard itself.
  await page.keyboard.press('Control+v');
  expect(await page.inputValue('#text')).toBe('copied ✓');
});

test('a text field has the program’s editing menu, which only the user can open and choose from', async () => {
  await shell.clipboard.writeText('from the clipboard');
  const item = (name: string) => page.getByRole('menuitem', { name, exact: true });
  await page.fill('#text', 'private words');
  await page.locator('#text').selectText();
  // An event made by a script must open no menu; the right click further down does.
  await page.evaluate(() => {
    const options = { bubbles: true, cancelable: true };
    document.querySelector('#text')!.dispatchEvent(new MouseEvent('contextmenu', options));
  });
  expect(await page.getByRole('menuitem').count()).toBe(0);

  await page.click('#text', { button: 'right' });
  // Of the four given entries two show as items: the separator is none, and the role for
  // substitutions is left out.
  expect(await page.getByRole('menuitem').allTextContents()).toEqual(['Cut', 'Paste']);
  // A click made by a script on an open item must paste nothing, or the page could read the
  // clipboard by itself.
  await item('Paste').evaluate((element) => (element as HTMLElement).click());
  expect(await page.inputValue('#text')).toBe('private words');
  // The words are still selected, so the pasted text replaces them.
  await item('Paste').click();
  await vi.waitFor(async () => expect(await page.inputValue('#text')).toBe('from the clipboard'));

  await page.click('#text', { button: 'right' });
  // After the paste nothing is selected and there is nothing to cut. The arrow key therefore has
  // to arrive at Paste.
  expect(await item('Cut').getAttribute('aria-disabled')).toBe('true');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  // The text of 18 characters is now there twice.
  await vi.waitFor(async () => expect(await page.inputValue('#text')).toHaveLength(36)); // pasted where the click was

  await page.fill('#text', 'Dear');
  await page.click('#text', { button: 'right' });
  await item('Paste').hover();
  // Typing while the menu is open goes on in the field and closes the menu.
  await page.keyboard.type(' all');
  expect([await page.inputValue('#text'), await item('Paste').count()]).toEqual(['Dear all', 0]);
});

test('text can be dropped into a field, but no file, link or picture opens anything', async () => {
  const address = 'https://elsewhere.example/picture.png';
  const link = [
    { mimeType: 'text/uri-list', data: address },
    { mimeType: 'text/plain', data: address },
  ];
  const picture = [
    { mimeType: 'text/uri-list', data: address },
    { mimeType: 'text/html', data: `<img src="${address}">` },
  ];
  const driver = await page.context().newCDPSession(page);
  const navigations: string[] = [];
  driver.on('Page.frameRequestedNavigation', ({ url }) => navigations.push(url));
  // Page events such as the requested navigation are sent only after this.
  await driver.send('Page.enable');
  await page.fill('#text', '');
  const field = (await page.locator('#text').boundingBox())!;
  const x = field.x + field.width / 2;
  // Goes through the three steps of a real drag at the given height, always in the middle of the
  // field's width.
  const drop = async (y: number, items: typeof link, ...files: string[]) => {
    const data = { items, files, dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      await driver.send('Input.dispatchDragEvent', { type, x, y, data });
  };
  // Once on the field and once 200 pixels below its middle, since a browser treats a drop on a
  // field and one on the bare page differently.
  for (const y of [field.y + field.height / 2, field.y + 200]) {
    await drop(y, link);
    await drop(y, picture);
    await drop(y, [], join(folder, 'secret.txt'));
  }
  await drop(field.y + field.height / 2, [{ mimeType: 'text/plain', data: 'a word' }]);
  // The value must be exactly this word, so none of the drops before it has left any text in the
  // field.
  await vi.waitFor(async () => expect(await page.inputValue('#text')).toBe('a word'));
  expect(navigations).toEqual([]);
  await driver.detach();
});

test('the memory of the processes is known', async () => {
  expect(await page.evaluate(() => api.privateMemoryKb())).toBeGreaterThan(1_000);
  const metrics = await shell.app.processMetrics();
  expect(new Set(metrics.map(({ type }) => type))).toContain('renderer');
  // The shell's main process is the one that runs this test, so its number is known.
  expect(metrics.find(({ type }) => type === 'main')).toMatchObject({ pid: process.pid });
});

test('a second window has a page and a channel of its own', async () => {
  // Answers with the id of the sender, so each page shows which window its request was credited
  // to.
  shell.messages.handle('ask', ({ sender }) => sender.id);
  const allClosed = vi.fn();
  const stop = shell.app.on('window-all-closed', allClosed);
  const second = await openWindow();
  await vi.waitFor(() => expect(tools.contexts()[0]!.pages()).toHaveLength(2));
  const secondPage = tools.contexts()[0]!.pages()[1]!;
  expect(await secondPage.evaluate(() => api.invoke('ask'))).toBe(second.contents.id);
  expect(await page.evaluate(() => api.invoke('ask'))).toBe(window.contents.id);
  second.close();
  await vi.waitFor(() => expect(shell.windows.all()).toEqual([window]));
  // One window was still open, so closing the other must not count as closing all.
  expect(allClosed).not.toHaveBeenCalled();
  stop();
});

test('a second start on the same profile is refused and heard by the first', async () => {
  const heard = vi.fn();
  const stop = shell.app.on('second-instance', heard);
  // Uses the same data folder as the running shell. It fails to claim the profile and opens no
  // window.
  const second = startShell();
  expect(await second.app.claimProfile()).toBe(false);
  await vi.waitFor(() => expect(heard).toHaveBeenCalledOnce());
  stop();
});

test('a crashed page loads again by itself, but not for ever', async () => {
  const crashed = vi.fn();
  const stop = shell.app.on('renderer-gone', crashed);
  shell.messages.handle('ask', () => 'here again');
  const crash = async () => {
    // Starts to listen before the crash, so the load that follows it cannot be missed.
    const loaded = new Promise<void>((resolve) => {
      window.contents.on('load-finished', resolve);
    });
    const driver = await page.context().newCDPSession(page);
    driver.send('Page.crash').catch(() => {}); // the page crashes before it can answer
    return loaded;
  };
  await crash();
  expect(crashed).toHaveBeenCalledOnce();
  // The old client still refers to the page that crashed, so a new connection is made and `page`
  // is set again.
  await tools.close();
  tools = await chromium.connectOverCDP(await shell.debuggingAddress());
  page = tools.contexts()[0]!.pages()[0]!;
  expect(await page.evaluate(() => api.invoke('ask'))).toBe('here again');
  const reloaded = vi.fn();
  window.contents.on('navigated', reloaded);
  // Not awaited: after this second crash no load is expected, so the promise would never resolve.
  void crash();
  await vi.waitFor(() => expect(crashed).toHaveBeenCalledTimes(2));
  expect(reloaded).not.toHaveBeenCalled();
  stop();
});

test('a browser that was killed is reported, and the next window brings a new one', async () => {
  const heard: Array<keyof ShellAppEvents | 'closed'> = [];
  const stops = (['child-gone', 'renderer-gone', 'window-all-closed'] as const).map((event) =>
    shell.app.on(event, () => heard.push(event)),
  );
  // Joins the list of the shell's events, so that the place of the window's closing among them is
  // checked too.
  window.on('closed', () => heard.push('closed'));
  // Ends the browser without any chance to say goodbye, unlike `quit`, which goes through the
  // shell.
  process.kill(browserPid(), 'SIGKILL');
  await vi.waitFor(() =>
    expect(heard).toEqual(['child-gone', 'renderer-gone', 'closed', 'window-all-closed']),
  );
  for (const stop of stops) stop();
  expect(() => window.contents.send('news', 1)).toThrow('The page is gone');

  // The shell itself has survived and starts a new browser for this window. The shared variables
  // are set again because the old window and page are gone.
  ({ window, page } = await openPage());
  shell.messages.handle('ask', () => 'here again');
  expect(await page.evaluate(() => api.invoke('ask'))).toBe('here again');
});

test('a quit closes the windows and ends in order', async () => {
  const heard: string[] = [];
  // Also listens for `window-all-closed`, although the list below lacks it: closing the last
  // window as part of a quit must not be announced.
  for (const event of ['before-quit', 'window-all-closed', 'will-quit', 'quit'] as const) {
    shell.app.on(event, () => heard.push(event));
  }
  window.on('closed', () => heard.push('closed'));
  expect(await quit(shell)).toBe(0);
  expect(heard).toEqual(['before-quit', 'closed', 'will-quit', 'quit']);
});

test('a browser that hangs does not keep the program from ending', async () => {
  // The test before has ended the shared shell, so a new one takes its place, also for
  // `browserPid` and the clean-up.
  shell = startShell();
  await shell.app.claimProfile();
  ({ window } = await openPage());
  // The process stays alive but answers nothing, so the quit cannot rely on the browser's
  // cooperation.
  process.kill(browserPid(), 'SIGSTOP');
  expect(await quit(shell)).toBe(0);
});

/** Writes a silent WAV file. */
function writeWave(path: string, seconds: number) {
  // 8,000 samples of two bytes each second. The lengths are stored in 32 bits, so more than
  // 268,435 seconds cannot be written.
  const bytesPerSecond = 16_000;
  const length = seconds * bytesPerSecond;
  const header = Buffer.alloc(44);
  header.write('RIFF', 0);
  // Counts what follows this field: the 44 bytes of the header without the first 8, and the
  // samples.
  header.writeUInt32LE(36 + length, 4);
  header.write('WAVEfmt ', 8);
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(1, 20); // uncompressed samples
  header.writeUInt16LE(1, 22); // one channel
  header.writeUInt32LE(8_000, 24);
  header.writeUInt32LE(bytesPerSecond, 28);
  header.writeUInt16LE(2, 32);
  header.writeUInt16LE(16, 34);
  header.write('data', 36);
  header.writeUInt32LE(length, 40);
  // The samples are all zero, which is silence. The whole file is built in memory before it is
  // written.
  writeFileSync(path, Buffer.concat([header, Buffer.alloc(length)]));
}
