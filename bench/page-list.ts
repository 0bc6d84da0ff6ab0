/** How quickly the page draws: a long list while it is scrolled, and menus and dialogs as they open. */
import type { CDPSession, Page } from 'playwright-core';
import { browseCatalogue } from '../sandbox/catalogue/browse';
import { type BenchResult, limited, median } from './result';

/** One frame of a display at 60 Hz, in milliseconds. */
const FRAME_MS = 1000 / 60;
const SCROLL_STEP_PX = 70;
const SCROLL_FRAMES = 180;
/** Other work on the machine can only cost frames, so the best of a few runs is the page's own. */
const SCROLL_RUNS = 3;
const OPENINGS = 9;
/** By then everything that opened has been drawn, in milliseconds. */
const SETTLED_MS = 250;

export async function run(): Promise<BenchResult[]> {
  const catalogue = await browseCatalogue({ root: process.cwd() });
  try {
    const list = await catalogue.open('long-list');
    const dropped: number[] = [];
    for (let round = 0; round < SCROLL_RUNS; round += 1) dropped.push(await countDroppedFrames(list));
    await list.close();

    const menu = await catalogue.open('menu');
    const dialog = await catalogue.open('dialog');
    return [
      limited('frames dropped while scrolling 1,000 rows', Math.min(...dropped), 'frames', 0),
      limited('script to open a menu', await measureOpening(menu, 'Workspace settings'), 'ms', FRAME_MS),
      limited('script to open a dialog', await measureOpening(dialog, 'New subgroup'), 'ms', FRAME_MS),
    ];
  } finally {
    await catalogue.close();
  }
}

/** Scrolls a little every frame, as a wheel does, and counts the frames that did not come. */
function countDroppedFrames(page: Page): Promise<number> {
  return page.evaluate(
    async ({ frameMs, frames, step }) => {
      const list = document.querySelector('[data-virtuoso-scroller]')!;
      const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));
      list.scrollTop = 0;
      await nextFrame();
      let last = await nextFrame();
      let dropped = 0;
      for (let frame = 0; frame < frames; frame += 1) {
        list.scrollTop += step;
        const now = await nextFrame();
        dropped += Math.max(0, Math.round((now - last) / frameMs) - 1);
        last = now;
      }
      return dropped;
    },
    { frameMs: FRAME_MS, frames: SCROLL_FRAMES, step: SCROLL_STEP_PX },
  );
}

/** The median time that the page's scripts take from the press of a button until what it opens stands. */
async function measureOpening(page: Page, name: string): Promise<number> {
  const session = await page.context().newCDPSession(page);
  const box = (await page.getByRole('button', { name, exact: true }).boundingBox())!;
  const times: number[] = [];
  for (let opening = 0; opening < OPENINGS; opening += 1) {
    const before = await readScriptMs(session);
    await page.mouse.click(box.x + box.width / 2, box.y + box.height / 2);
    await page.waitForTimeout(SETTLED_MS);
    times.push((await readScriptMs(session)) - before);
    await page.keyboard.press('Escape');
    await page.waitForTimeout(SETTLED_MS);
  }
  return median(times);
}

async function readScriptMs(session: CDPSession): Promise<number> {
  // Counts the time of the page's own thread, whatever else the machine does meanwhile.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const { metrics } = await session.send('Performance.getMetrics');
  return metrics.find(({ name }) => name === 'ScriptDuration')!.value * 1000;
}
