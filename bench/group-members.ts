/** Opening and scrolling the member list of a large group, against a small one, in the real window. */
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type * as Sandbox from '../sandbox/launch';
import { scrollFrames } from './real-window';
import { type BenchResult, limited, median } from './result';

const ROUNDS = 7;
const SCROLLED_FRAMES = 240;
const SCROLL_STEP_PX = 30;
/** At 60 frames a second, a longer gap means that one was left out. */
const DROPPED_FRAME_MS = 30;

/** Runs in the page: presses the chat's title and returns the milliseconds until members are in sight. */
async function timeOpening(title: HTMLElement): Promise<number> {
  const start = performance.now();
  title.click();
  while (!document.querySelector('[role=dialog] [data-index]')) {
    [...document.querySelectorAll('[role=dialog] h3')].at(-1)?.scrollIntoView();
    await new Promise(requestAnimationFrame);
  }
  return performance.now() - start;
}

async function measure({ createOutside, launchApp }: typeof Sandbox, members: number) {
  const outside = await createOutside({ world: { workspaceSizes: [members], chats: 60 } });
  const app = await launchApp({ world: outside });
  try {
    const { page } = app;
    await app.signIn();
    await page.getByRole('navigation', { name: 'Main' }).waitFor();
    await page.evaluate((id) => location.assign(`#/?chatId=${id}`), outside.world.landmarks.largeGroup);
    const title = page.locator('#chat-area').getByRole('button').filter({ hasText: 'Town square' }).first();

    const openings: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      if (round > 0) await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click();
      openings.push(await title.evaluate(timeOpening));
    }
    const heading = page.getByRole('heading', { name: /\d Members$/ });
    const panel = heading.locator('xpath=ancestor::section[1]/..');
    const frames = await scrollFrames(panel, SCROLLED_FRAMES, SCROLL_STEP_PX);
    return { openingMs: median(openings), dropped: frames.filter(({ ms }) => ms > DROPPED_FRAME_MS).length };
  } finally {
    await app.kill();
    await outside.close();
  }
}

export async function run(): Promise<BenchResult[]> {
  const sandbox = (await import(
    pathToFileURL(join(process.cwd(), 'dist/sandbox/launch.js')).href
  )) as typeof Sandbox;
  const small = await measure(sandbox, 50);
  const large = await measure(sandbox, 5000);
  return [
    limited(
      'opening the members of a group of 5,000, against 50',
      large.openingMs / small.openingMs,
      'x',
      1.5,
      small.openingMs,
    ),
    limited(`frames dropped of ${SCROLLED_FRAMES} while scrolling them`, large.dropped, 'frames', 0),
  ];
}
