/*
 * Starts the program in a real browser window and compares it with the least the same machine can
 * do. Starts are set against an empty page in the same browser, guarded calls against a bare echo,
 * and bytes read while seeking against bytes received. Starts of the two kinds alternate, each
 * program quits before the next measurement begins, and the profiles and files lie in one
 * temporary folder that is removed at the end.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { ensureDisplay } from '../sandbox/display';
import type * as Sandbox from '../sandbox/launch';
import { findBrowser } from '../src/platform/chromium/find-browser';
import { loadSandbox } from './real-window';
import { type BenchResult, limited, median } from './result';

const ROUNDS = 5;
const CALLS = 300;
const LARGE_ANSWER = 'x'.repeat(200_000);
const VIDEO_BYTES = 1_000_000_000;
const SEEK_BYTES = 1_000_000;
/**
 * 40 seeks over 1,000,000,000 bytes lie 25,000,000 bytes apart, and each asks for 1,000,000, so 4
 * percent of the file is sent.
 */
const SEEKS = 40;

type Page = Sandbox.SandboxApp['page'];

/** The program in its real window: how soon it answers, what a call costs, and what seeking in a large file reads. */
export async function run(): Promise<BenchResult[]> {
  const { launchApp, createOutside } = await loadSandbox();
  const display = await ensureDisplay();
  // Browsers started from this process inherit its environment, so the display has to be in it
  // before the first window opens.
  Object.assign(process.env, display.env);
  const folder = mkdtempSync(join(tmpdir(), 'zulvo-bench-'));
  try {
    const bare: number[] = [];
    const whole: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      // Each round gets profiles of its own, so no start profits from what an earlier one left on
      // disk.
      bare.push(await startBareWindow(join(folder, `bare-${round}`)));
      const app = await launchApp({ profile: join(folder, `program-${round}`) });
      whole.push(await app.answeredAfter);
      await app.quit();
    }
    const baseline = median(bare);
    // Calls and seeking share one further program, whose start is not timed.
    const app = await launchApp({ profile: join(folder, 'calls') });
    const results = [
      limited(
        'Start to the first answer, against a bare window',
        median(whole) / baseline,
        'x',
        1.5,
        baseline,
      ),
      ...(await measureCalls(app.page)),
      ...(await measureSeeking(app, join(folder, 'video.mp4'))),
    ];
    // The program must be gone before the second start is measured, or it would compete for the
    // same machine.
    await app.quit();
    return [...results, await measureSecondStart(launchApp, createOutside, folder)];
  } finally {
    display.release();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** From a signed-in start until the navigation rail is visible, the driver's connection included. */
async function measureSecondStart(
  launchApp: typeof Sandbox.launchApp,
  createOutside: typeof Sandbox.createOutside,
  folder: string,
): Promise<BenchResult> {
  // All starts share one profile and one outside world, so the sign-in of the first, untimed start
  // still holds for the later ones.
  const options = { profile: join(folder, 'signed-in'), world: await createOutside() };
  const first = await launchApp(options);
  await first.signIn();
  await first.quit();
  const bare: number[] = [];
  const whole: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // These names differ from those of the first series, whose profile folders still exist and
    // would make the bare start a repeated one.
    bare.push(await startBareWindow(join(folder, `bare-again-${round}`)));
    const startedAt = performance.now();
    const app = await launchApp(options);
    await app.page.waitForFunction(() => document.querySelector('nav') !== null);
    whole.push(performance.now() - startedAt);
    await app.quit();
  }
  // The world outlives the single programs and was created here, so it is closed here, after the
  // last of them has quit.
  await options.world.close();
  const baseline = median(bare);
  return limited(
    'A second start to the frame, against a bare window',
    median(whole) / baseline,
    'x',
    2.5,
    baseline,
  );
}

/** Opens an empty page in a window of the same browser, and returns the time until its script has run. */
export async function startBareWindow(profile: string): Promise<number> {
  // The arrival of the request is the whole signal, so the answer may be empty. Port 0 lets the
  // system choose a free one.
  const server = createServer((_request, response) => response.end());
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const page = `${profile}.html`;
  writeFileSync(page, `<script>fetch('http://127.0.0.1:${(server.address() as AddressInfo).port}')</script>`);
  const executable = findBrowser();
  if (!executable) throw new Error('There is no browser');
  // The server, the page and the path of the browser are ready by now, so only the browser's own
  // start is timed.
  const startedAt = performance.now();
  const flags = [
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-background-networking',
    '--disable-sync',
  ];
  // Chromium refuses to run as root with its sandbox on. On platforms without getuid the
  // comparison is false and no flag is added.
  const root = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];
  // A data folder of its own keeps the browser from passing the page to an instance that already
  // runs. The process started here is then the one that shows the window, and the one that is
  // killed below.
  const browser = spawn(
    executable,
    [`--app=${pathToFileURL(page).href}`, `--user-data-dir=${profile}`, ...flags, ...root],
    { stdio: 'ignore' },
  );
  await once(server, 'request');
  const elapsed = performance.now() - startedAt;
  browser.kill();
  // Waiting for the exit keeps this browser from running on into the next measurement.
  await once(browser, 'exit');
  server.closeAllConnections();
  server.close();
  return elapsed;
}

/**
 * The clock is read inside the page, so the driver's own connection is not part of any call.
 * Medians of 0.5 ms for the bare call and 0.6 ms for the guarded one would give 1.2, under the
 * limit of 1.3.
 */
async function measureCalls(page: Page): Promise<BenchResult[]> {
  // one by one and in turns, so that both see the same machine
  const { bare, guarded, large } = await page.evaluate(
    async ([calls, text]) => {
      const { invoke } = (window as unknown as { sandbox: { invoke(...args: unknown[]): Promise<unknown> } })
        .sandbox;
      const time = async (work: () => Promise<unknown>) => {
        const startedAt = performance.now();
        await work();
        return performance.now() - startedAt;
      };
      const times = { bare: [] as number[], guarded: [] as number[], large: [] as number[] };
      for (let call = 0; call < calls; call++) {
        times.bare.push(await time(() => invoke('sandbox:echo', null)));
        times.guarded.push(await time(() => window.zulvo.account.getState()));
        // Calls 0, 10 and so on up to 290 also send the long text, which makes 30 samples among
        // 300 rounds.
        if (call % 10 === 0) times.large.push(await time(() => invoke('sandbox:echo', text)));
      }
      return times;
    },
    [CALLS, LARGE_ANSWER] as const,
  );
  const baseline = median(bare);
  return [
    limited(
      'A small call through bridge and guard, against a bare one',
      median(guarded) / baseline,
      'x',
      1.3,
      baseline,
    ),
    // sent and answered: twice what an answer alone costs
    limited('An answer of 200 KB', median(large) / 2, 'ms', 15),
  ];
}

async function measureSeeking(app: Sandbox.SandboxApp, video: string): Promise<BenchResult[]> {
  const io = `/proc/${app.processId}/io`;
  if (!existsSync(io)) return []; // only Linux provides how much a process reads
  // rchar counts what the process asked for in read calls, also when the system serves it from its
  // cache, so a cached file cannot hide needless reading.
  const bytesRead = () => Number(/rchar: (\d+)/.exec(readFileSync(io, 'utf8'))?.[1]);
  // The kernel gives this value in kB, hence the division.
  const memoryMb = () =>
    Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${app.processId}/status`, 'utf8'))?.[1]) / 1_024;
  writeFileSync(video, '');
  // Extending the file by truncation sets its size without writing a gigabyte, and the unwritten
  // part reads as zeros.
  truncateSync(video, VIDEO_BYTES);
  // The choice has to be set before the dialog is opened, because it answers the next one.
  app.dialogs.next({ path: video });
  await app.invoke('dialog:openFile');
  const address = await app.invoke('get-image-path', video);
  const seek = (seeks: number) =>
    app.page.evaluate(
      async ([url, count, length, size]) => {
        let received = 0;
        for (let index = 0; index < count; index++) {
          // Of 40 seeks, number 1 starts at 25,000,000 and number 39 at 975,000,000, so the last
          // range still ends inside the file. The end of a range is inclusive, hence the 1 taken
          // off below.
          const start = Math.floor((size / count) * index);
          const response = await fetch(url, { headers: { Range: `bytes=${start}-${start + length - 1}` } });
          received += (await response.arrayBuffer()).byteLength;
        }
        return received;
      },
      [address, seeks, SEEK_BYTES, VIDEO_BYTES] as const,
    );
  await seek(SEEKS / 4); // the buffers along the way are allocated from now on
  const [readBefore, memoryBefore] = [bytesRead(), memoryMb()];
  // 40 answers of 1,000,000 bytes make 40 MB received, so the limit of 1.1 leaves room for 44 MB
  // read.
  const received = await seek(SEEKS);
  return [
    limited(
      'Seeking in 1 GB: bytes read for each byte sent',
      (bytesRead() - readBefore) / received,
      'x',
      1.1,
    ),
    limited('Seeking in 1 GB: growth of the main process', memoryMb() - memoryBefore, 'MB', 50),
  ];
}
