/** How quickly the page draws: a long list while it is scrolled, stickers, and menus and dialogs as they open. */
import type { CDPSession, Page } from 'playwright-core';
import { browseCatalogue } from '../sandbox/catalogue/browse';
import { scrollFrames } from './real-window';
import { type BenchResult, limited, median } from './result';

/** One frame of a display at 60 Hz, in milliseconds. */
const FRAME_MS = 1000 / 60;
const SCROLL_STEP_PX = 70;
const SCROLL_FRAMES = 120;
/** Other work on the machine also drops frames, so the list may scroll this often until none is dropped. */
const SCROLL_ROUNDS = 12;
const OPENINGS = 9;
/** By then everything that opened has been drawn, in milliseconds. */
const SETTLED_MS = 250;
const WATCHED_MS = 1000;
/** The share that remains when nothing moves is the cost of measuring. */
const RESTING_SHARE = 0.02;

export async function run(): Promise<BenchResult[]> {
  const catalogue = await browseCatalogue({ root: process.cwd() });
  try {
    const list = await catalogue.open('long-list');
    const scrolling = await measureScrolling(list);
    await list.close();

    const shelf = await catalogue.open('stickers');
    const stickers = await measureStickers(shelf);
    await shelf.close();

    const menu = await catalogue.open('menu');
    const dialog = await catalogue.open('dialog');
    return [
      limited('frames dropped while scrolling 1,000 rows', scrolling.dropped, 'frames', 0),
      limited('work of the page for one such frame', scrolling.workMs, 'ms', FRAME_MS),
      limited(
        'work for 30 stickers outside the view, against in it',
        stickers.awayMs / stickers.inViewMs,
        'x',
        RESTING_SHARE,
        stickers.inViewMs,
      ),
      limited('script to open a menu', await measureOpening(menu, 'Workspace settings'), 'ms', FRAME_MS),
      limited('script to open a dialog', await measureOpening(dialog, 'New subgroup'), 'ms', FRAME_MS),
    ];
  } finally {
    await catalogue.close();
  }
}

async function measureScrolling(page: Page): Promise<{ dropped: number; workMs: number }> {
  const session = await page.context().newCDPSession(page);
  const workMs: number[] = [];
  let dropped = Number.POSITIVE_INFINITY;
  for (let round = 0; round < SCROLL_ROUNDS && dropped > 0; round += 1) {
    const before = await readMetricMs(session, 'TaskDuration');
    dropped = Math.min(dropped, await countDroppedFrames(page));
    workMs.push(((await readMetricMs(session, 'TaskDuration')) - before) / SCROLL_FRAMES);
  }
  return { dropped, workMs: median(workMs) };
}

/** Scrolls from the top, and counts the dropped frames. */
async function countDroppedFrames(page: Page): Promise<number> {
  const list = page.locator('[data-virtuoso-scroller]').first();
  await list.evaluate((scroller) => {
    scroller.scrollTop = 0;
    return new Promise(requestAnimationFrame);
  });
  const frames = await scrollFrames(list, SCROLL_FRAMES, SCROLL_STEP_PX);
  return frames.reduce((dropped, { ms }) => dropped + Math.max(0, Math.round(ms / FRAME_MS) - 1), 0);
}

/** The page's work in a second, with the stickers in the view and then scrolled out of it. */
async function measureStickers(page: Page): Promise<{ inViewMs: number; awayMs: number }> {
  const session = await page.context().newCDPSession(page);
  const measureWork = async () => {
    await page.waitForTimeout(SETTLED_MS);
    const before = await readMetricMs(session, 'TaskDuration');
    await page.waitForTimeout(WATCHED_MS);
    return (await readMetricMs(session, 'TaskDuration')) - before;
  };
  const shelf = page.getByRole('region', { name: 'Stickers' });
  await shelf.locator('svg').first().waitFor();
  const inViewMs = await measureWork();
  await shelf.evaluate((element) => element.scrollTo(0, element.scrollHeight));
  return { inViewMs, awayMs: await measureWork() };
}

/** The median script time of the page from the press of a button until the menu or dialog is open. */
async function measureOpening(page: Page, name: string): Promise<number> {
  const session = await page.context().newCDPSession(page);
  const box = (await page.getByRole('button', { name, exact: true }).boundingBox())!;
  const times: number[] = [];
  for (let opening = 0; opening < OPENINGS; opening += 1) {
    const before = await readMetricMs(session, 'ScriptDuration');
    await page.mouse.click(box.x + box.width / 2, box.y + box.height / 2);
    await page.waitForTimeout(SETTLED_MS);
    times.push((await readMetricMs(session, 'ScriptDuration')) - before);
    await page.keyboard.press('Escape');
    await page.waitForTimeout(SETTLED_MS);
  }
  return median(times);
}

/** Counts the time of the page's own thread, whatever else the machine does meanwhile. */
async function readMetricMs(session: CDPSession, metric: 'ScriptDuration' | 'TaskDuration'): Promise<number> {
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const { metrics } = await session.send('Performance.getMetrics');
  return metrics.find(({ name }) => name === metric)!.value * 1000;
}
