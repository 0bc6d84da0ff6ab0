import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { ensureDisplay } from '../sandbox/display';
import type * as Sandbox from '../sandbox/launch';
import { type BenchResult, limited, median } from './result';
import { startBareWindow } from './window';

const SMALL_ACCOUNT_CHATS = 200;
const LARGE_ACCOUNT_CHATS = 20_000;
const DEEP_ROWS = 5000;
const ROW_PX = 72;
const ROUNDS = 3;
const UPDATES = 150;
const UPDATE_INTERVAL_MS = 20;
const SINGLE_UPDATES = 5;
const SETTLE_MS = 1500;
/** A page that works less than this within `SETTLE_MS` is at rest. */
const AT_REST_MS = 15;
const LOAD_TIMEOUT_MS = 120_000;
const ROW = '[data-list-row][data-chat-id]';
const SCROLLER = '#main-chat-view [data-virtuoso-scroller]';

/** The chat list in the real window, on a large account against a small one. */
export async function run(): Promise<BenchResult[]> {
  const sandbox = (await import(
    pathToFileURL(join(process.cwd(), 'dist/sandbox/launch.js')).href
  )) as typeof Sandbox;
  const display = await ensureDisplay();
  Object.assign(process.env, display.env);
  const folder = mkdtempSync(join(tmpdir(), 'zulvo-bench-'));
  try {
    const bareStarts: number[] = [];
    for (let round = 0; round < ROUNDS; round++)
      bareStarts.push(await startBareWindow(join(folder, `bare-${round}`)));
    const bare = median(bareStarts);
    const small = await measureAccount(sandbox, SMALL_ACCOUNT_CHATS, folder);
    const large = await measureAccount(sandbox, LARGE_ACCOUNT_CHATS, folder, measureUpdates);
    return [
      limited('A second start to the first rows, against a bare window', large.startMs / bare, 'x', 3, bare),
      limited('The same, 20,000 chats against 200', large.startMs / small.startMs, 'x', 1.2, small.startMs),
      ...large.results,
    ];
  } finally {
    display.release();
    rmSync(folder, { recursive: true, force: true });
  }
}

async function measureAccount(
  { launchApp, createOutside }: typeof Sandbox,
  chats: number,
  folder: string,
  measure?: (app: Sandbox.SandboxApp) => Promise<BenchResult[]>,
) {
  const world = await createOutside({ world: { chats, workspaceSizes: [40] } });
  const options = { profile: join(folder, `chats-${chats}`), world };
  const first = await launchApp(options);
  await first.signIn();
  await first.page.locator(ROW).first().waitFor({ timeout: LOAD_TIMEOUT_MS });
  const results = (await measure?.(first)) ?? [];
  await first.quit();

  const starts: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const startedAt = performance.now();
    const app = await launchApp(options);
    await app.page.waitForFunction((row) => document.querySelector(row) !== null, ROW);
    starts.push(performance.now() - startedAt);
    await app.quit();
  }
  await world.close();
  return { startMs: median(starts), results };
}

async function measureUpdates(app: Sandbox.SandboxApp): Promise<BenchResult[]> {
  const devTools = await app.page.context().newCDPSession(app.page);
  await devTools.send('Performance.enable');
  const busyMs = async () => {
    const { metrics } = await devTools.send('Performance.getMetrics');
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN) * 1000;
  };
  const { items } = await app.invoke('td:listChats', {
    listKey: 'main',
    filters: { category: 'direct_messages' },
    limit: 30,
  });
  let sent = 0;
  /** The page's working time while messages arrive, each in another chat. */
  const costOf = async (count: number, intervalMs: number) => {
    const before = await busyMs();
    for (let index = 0; index < count; index++) {
      const chatId = items[sent++ % items.length]?.chatId ?? '';
      app.telegram.as(chatId).send(chatId, `Message ${sent}`);
      await wait(intervalMs);
    }
    return (await busyMs()) - before;
  };

  /** A first start fills the mirror for a while, and that work is no message's. */
  const untilAtRest = async () => {
    const deadline = performance.now() + LOAD_TIMEOUT_MS;
    while (performance.now() < deadline) {
      const before = await busyMs();
      await wait(SETTLE_MS);
      if ((await busyMs()) - before < AT_REST_MS) return;
    }
    throw new Error('The page does not come to rest');
  };

  await untilAtRest();
  const atTop = (await costOf(SINGLE_UPDATES, SETTLE_MS)) / SINGLE_UPDATES;
  const startedAt = performance.now();
  const busyShare = (await costOf(UPDATES, UPDATE_INTERVAL_MS)) / (performance.now() - startedAt);

  await app.page.waitForFunction(
    ({ scroller, depth }) => {
      const list = document.querySelector(scroller);
      list?.scrollTo(0, list.scrollHeight);
      return (list?.scrollTop ?? 0) >= depth;
    },
    { scroller: SCROLLER, depth: DEEP_ROWS * ROW_PX },
    { timeout: LOAD_TIMEOUT_MS },
  );
  await untilAtRest();
  const deep = (await costOf(SINGLE_UPDATES, SETTLE_MS)) / SINGLE_UPDATES;
  return [
    limited('Share of the time that the page works, at 50 messages a second', busyShare, 'x', 0.5),
    // A refresh reads every loaded row again, so this grows with the depth; it is reported without a limit.
    {
      name: 'A message after 5,000 rows, against one at the top',
      value: deep / atTop,
      unit: 'x',
      baseline: atTop,
      ok: true,
    },
  ];
}
