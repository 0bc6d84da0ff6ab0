import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { ensureDisplay } from '../sandbox/display';
import type * as Sandbox from '../sandbox/launch';
import { loadSandbox } from './real-window';
import { type BenchResult, limited, median } from './result';
import { startBareWindow } from './window';

const SMALL_ACCOUNT_CHATS = 200;
const LARGE_ACCOUNT_CHATS = 20_000;
const DEEP_ROWS = 5000;
const ROW_PX = 72;
const ROUNDS = 3;
const WRITING_PEOPLE = 200;
/** At 60 frames a second, a frame that comes `lateMs` after the last is late. */
const SCROLLING = { frames: 240, stepPx: 30, lateMs: 25 };
const UPDATE_INTERVAL_MS = 20;
const MESSAGE_ID_STEP = 2 ** 20;
const SINGLE_UPDATES = 7;
const SETTLE_MS = 1500;
/** A page whose scripts run for less than this within `SETTLE_MS` is idle. */
const AT_REST_MS = 15;
const LOAD_TIMEOUT_MS = 120_000;
const ROW = '[data-list-row][data-chat-id]';
const SCROLLER = '#main-chat-view [data-virtuoso-scroller]';

/** The chat list in the real window, on a large account against a small one. */
export async function run(): Promise<BenchResult[]> {
  const sandbox = await loadSandbox();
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
      limited(
        'A second start to the first rows, against a bare window',
        large.startMs / bare,
        'x',
        2.5,
        bare,
      ),
      limited('The same, 20,000 chats against 200', large.startMs / small.startMs, 'x', 1.1, small.startMs),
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
    await app.page.waitForFunction(isOnScreen, ROW);
    starts.push(performance.now() - startedAt);
    await app.quit();
  }
  await world.close();
  return { startMs: median(starts), results };
}

/** Runs in the page. While the account opens, the list is drawn beside the window. */
function isOnScreen(selector: string): boolean {
  const place = document.querySelector(selector)?.getBoundingClientRect();
  return place !== undefined && place.width > 0 && place.left >= 0;
}

async function measureUpdates(app: Sandbox.SandboxApp): Promise<BenchResult[]> {
  const { page, telegram } = app;
  await page.setViewportSize({ width: 1200, height: 800 });
  const devTools = await page.context().newCDPSession(page);
  // Only the thread's own time, without that of other programs.
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const busyMs = async () => {
    const { metrics } = await devTools.send('Performance.getMetrics');
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN) * 1000;
  };
  const workDuring = async (span: () => Promise<unknown>) => {
    const before = await busyMs();
    await span();
    return (await busyMs()) - before;
  };
  /** A first start fills the mirror for a while; that work must not be attributed to a message. */
  const untilAtRest = async () => {
    const deadline = performance.now() + LOAD_TIMEOUT_MS;
    while ((await workDuring(() => wait(SETTLE_MS))) >= AT_REST_MS)
      if (performance.now() > deadline) throw new Error('The page does not come to rest');
  };
  let sent = 0;
  const sendIn = (chatId: string) => telegram.as(chatId).send(chatId, `Message ${++sent}`);

  /** One message after another, each in the lowest private chat that is drawn, whose row then goes to the top. */
  const measureSingles = async () => {
    await untilAtRest();
    const costs: number[] = [];
    let others = 0;
    for (let round = 0; round < SINGLE_UPDATES; round++) {
      const drawings = await page.evaluateHandle(watchDrawings, ROW);
      const chatId = await page
        .locator(`${ROW}:not([data-chat-id^="-"])`)
        .last()
        .getAttribute('data-chat-id');
      if (!chatId) throw new Error('No private chat is drawn');
      costs.push(
        await workDuring(() => {
          sendIn(chatId);
          return wait(SETTLE_MS);
        }),
      );
      const redrawn = await drawings.evaluate((redrawnIds) => redrawnIds());
      others = Math.max(others, redrawn.filter((id) => id !== chatId).length);
    }
    return { costMs: median(costs), others };
  };

  const atTop = await measureSingles();

  const tellMessage = await createMessageTeller(app);
  const scrollUnderUpdates = async () => {
    const startedAt = performance.now();
    let told = 0;
    const stream = setInterval(() => {
      // By the clock, so that a late timer does not reduce the number of updates.
      for (; told < (performance.now() - startedAt) / UPDATE_INTERVAL_MS; told++) tellMessage();
    }, UPDATE_INTERVAL_MS);
    let dropped = 0;
    const workMs = await workDuring(async () => {
      dropped = await page.locator(SCROLLER).evaluate(countDroppedFrames, SCROLLING);
    }).finally(() => clearInterval(stream));
    return { dropped, busyShare: workMs / (performance.now() - startedAt) };
  };
  const scrolls: Array<{ dropped: number; busyShare: number }> = [];
  for (let round = 0; round < ROUNDS; round++) scrolls.push(await scrollUnderUpdates());

  await page.waitForFunction(
    ({ scroller, depth }) => {
      const list = document.querySelector(scroller);
      list?.scrollTo(0, list.scrollHeight);
      return (list?.scrollTop ?? 0) >= depth;
    },
    { scroller: SCROLLER, depth: DEEP_ROWS * ROW_PX },
    { timeout: LOAD_TIMEOUT_MS },
  );
  const deep = await measureSingles();

  const dropped = median(scrolls.map((scroll) => scroll.dropped));
  const busyShare = median(scrolls.map((scroll) => scroll.busyShare));
  return [
    limited('Other rows that a message redraws', Math.max(atTop.others, deep.others), 'rows', 0),
    limited(`Frames dropped of ${SCROLLING.frames}, scrolling at 50 messages a second`, dropped, 'frames', 0),
    limited('Share of the time that the page works meanwhile', busyShare, 'x', 0.5),
    limited(
      'A message after 5,000 rows, against one at the top',
      deep.costMs / atTop.costMs,
      'x',
      2,
      atTop.costMs,
    ),
  ];
}

/**
 * Returns a function that sends the updates of one new message, from each of many people in turn. The
 * sandbox's own `send` sorts all chats for every message, and with 20,000 manages only ten a second.
 */
async function createMessageTeller(app: Sandbox.SandboxApp): Promise<() => void> {
  const { telegram } = app;
  const filters = { category: 'direct_messages' } as const;
  const { items } = await app.invoke('td:listChats', { listKey: 'main', filters, limit: WRITING_PEOPLE });
  const firstId = items[0]?.chatId ?? '';
  const model = telegram.as(firstId).send(firstId, 'One of many');
  const list = { _: 'chatListMain' } as const;
  let count = 0;
  return () => {
    const chat_id = Number(items[++count % items.length]?.chatId);
    const sender_id = { _: 'messageSenderUser', user_id: chat_id } as const;
    const message = { ...model, id: model.id + count * MESSAGE_ID_STEP, chat_id, sender_id };
    const order = String((BigInt(model.date + 1) << 32n) + BigInt(count));
    const positions = [{ _: 'chatPosition', list, order, is_pinned: false } as const];
    const unread = { chat_list: list, unread_count: count, unread_unmuted_count: count };
    telegram.emit({ _: 'updateNewMessage', message });
    telegram.emit({ _: 'updateChatLastMessage', chat_id, last_message: message, positions });
    telegram.emit({ _: 'updateChatReadInbox', chat_id, last_read_inbox_message_id: 0, unread_count: count });
    telegram.emit({ _: 'updateUnreadMessageCount', ...unread });
  };
}

/**
 * Runs in the page. Returns a function that lists the rows that were rendered again since, even without a
 * visible change: React keeps the props of the last render on every element.
 */
function watchDrawings(rowSelector: string): () => string[] {
  const drawingOf = (row: Element) =>
    [row, ...row.querySelectorAll('*')].map(
      (element) => Object.entries(element).find(([key]) => key.startsWith('__reactProps'))?.[1] as unknown,
    );
  const rows = [...document.querySelectorAll<HTMLElement>(rowSelector)].map((row) => ({
    chatId: row.dataset.chatId ?? '',
    drawing: drawingOf(row),
  }));
  if (!rows[0]?.drawing[0]) throw new Error('The drawings of the rows cannot be told apart');
  return () =>
    rows
      .filter(({ chatId, drawing }) => {
        const row = document.querySelector(`${rowSelector}[data-chat-id="${chatId}"]`);
        return row && drawingOf(row).some((props, at) => props !== drawing[at]);
      })
      .map(({ chatId }) => chatId);
}

/** Runs in the page: scrolls frame by frame. */
async function countDroppedFrames(list: Element, { frames, stepPx, lateMs }: typeof SCROLLING) {
  let dropped = 0;
  let last = await new Promise<number>(requestAnimationFrame);
  for (let frame = 0; frame < frames; frame++) {
    list.scrollTop += stepPx;
    const now = await new Promise<number>(requestAnimationFrame);
    if (now - last > lateMs) dropped++;
    last = now;
  }
  return dropped;
}
