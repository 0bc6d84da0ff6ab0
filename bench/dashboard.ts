import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Page } from 'playwright-core';
import type * as Sandbox from '../sandbox/launch';
import { generateWorld, type World } from '../sandbox/world';
import { type BenchResult, limited, median } from './result';

const TABS = ['Team', 'Group Chats', 'Subgroups', 'Overview'];
const ROUNDS = 15;
const SCROLL_FRAMES = 240;
const SCROLL_STEP_PX = 30;
/** A frame counts as dropped when the next comes this much later, in milliseconds. */
const DROPPED_AFTER_MS = 28;
const LOAD_TIMEOUT_MS = 240_000;

/** The dashboard of a very large workspace against that of a small one, in the real window. */
export async function run(): Promise<BenchResult[]> {
  const launcher = join(process.cwd(), 'dist/sandbox/launch.js');
  if (!existsSync(launcher)) {
    console.log('skipped: the program is not built, run `npm run build` first');
    return [];
  }
  const sandbox = (await import(pathToFileURL(launcher).href)) as typeof Sandbox;
  const small = await inDashboard(sandbox, worldWith(40, 8), timeTabs);
  return inDashboard(sandbox, worldWith(20_000, 2000), async (page) => {
    const large = await timeTabs(page);
    const results = TABS.map((tab, index) =>
      limited(
        `Opening ${tab} with 20,000 members and 2,000 chats, against 40 and 8`,
        large[index]! / small[index]!,
        'x',
        1.5,
        small[index],
      ),
    );
    for (const tab of ['Team', 'Group Chats']) {
      results.push(
        limited(
          `Dropped frames of ${SCROLL_FRAMES} while scrolling ${tab}`,
          await droppedFrames(page, tab),
          'frames',
          0,
        ),
      );
    }
    return results;
  });
}

/** One workspace, which manages further groups of the user until it has enough. */
function worldWith(members: number, chats: number): World {
  const world = generateWorld({ workspaceSizes: [members], chats: chats * 4 });
  const managed = world.workspaces[0]!.chats;
  const taken = new Set(managed.map(({ telegramChatId }) => telegramChatId));
  for (const { id, kind } of world.chats) {
    if (managed.length >= chats || kind !== 'supergroup' || taken.has(id)) continue;
    managed.push({ ...managed[0]!, id: `managed${id}`, telegramChatId: id });
  }
  return world;
}

async function inDashboard<Result>(
  { createOutside, launchApp }: typeof Sandbox,
  world: World,
  measure: (page: Page) => Promise<Result>,
): Promise<Result> {
  const outside = await createOutside({ world });
  const app = await launchApp({ world: outside });
  try {
    app.page.setDefaultTimeout(LOAD_TIMEOUT_MS);
    await app.signIn();
    await app.page.getByRole('button', { name: /Organization dashboard/ }).click();
    const chats = world.workspaces[0]!.chats.length.toLocaleString('en-US');
    await app.page.getByRole('button', { name: new RegExp(`^${chats} chats`) }).waitFor();
    await app.page.getByRole('tab', { name: 'Team' }).click();
    await app.page
      .getByRole('region', { name: 'Members', exact: true })
      .getByRole('heading')
      .first()
      .waitFor();
    return await measure(app.page);
  } finally {
    await app.kill();
    await outside.close();
  }
}

/** From the click on each tab until its frame has been drawn. */
async function timeTabs(page: Page): Promise<number[]> {
  const times = TABS.map((): number[] => []);
  for (let round = 0; round < ROUNDS; round++) {
    for (const [index, name] of TABS.entries()) {
      const time = await page.getByRole('tab', { name }).evaluate(async (tab: HTMLElement) => {
        await new Promise(requestAnimationFrame);
        const begin = performance.now();
        tab.click();
        await new Promise(requestAnimationFrame);
        await new Promise(requestAnimationFrame);
        return performance.now() - begin;
      });
      times[index]!.push(time);
    }
  }
  return times.map(median);
}

async function droppedFrames(page: Page, tab: string): Promise<number> {
  await page.getByRole('tab', { name: tab }).click();
  return page
    .getByRole('tabpanel')
    .getByRole('region')
    .evaluate(
      async (grid, { frames, step, late }) => {
        let dropped = 0;
        let last = await new Promise(requestAnimationFrame);
        for (let frame = 0; frame < frames; frame++) {
          grid.scrollTop += step;
          const now = await new Promise(requestAnimationFrame);
          if (now - last > late) dropped += 1;
          last = now;
        }
        return dropped;
      },
      { frames: SCROLL_FRAMES, step: SCROLL_STEP_PX, late: DROPPED_AFTER_MS },
    );
}
