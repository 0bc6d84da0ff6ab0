/** Opening and scrolling the member list of a large group, against a small one, in the real window. */
import type * as Td from 'tdlib-types';
import type { SandboxApp } from '../sandbox/launch';
import { loadSandbox, scrollFrames } from './real-window';
import { type BenchResult, limited, median } from './result';

const SMALL_GROUP = 50;
const LARGE_GROUP = 5000;
/** The groups take turns, so that other work of the program slows both. */
const TURNS = 3;
const OPENINGS_PER_TURN = 5;
const SCROLLED_FRAMES = 240;
const SCROLL_STEP_PX = 30;
/** At 60 frames a second, a longer gap means that one was dropped. */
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

const ask = (app: SandboxApp, method: string, fields: Record<string, unknown>) =>
  app.page.evaluate(([name, params]) => window.zulvo.chats.legacy.invoke(name, params), [
    method,
    fields,
  ] as const);

/** Adds people to a small supergroup until it has `SMALL_GROUP` members. */
async function fillGroup(app: SandboxApp, chatId: string): Promise<void> {
  const chat_id = Number(chatId);
  for (const { id } of app.world.world.people) {
    const found = (await ask(app, 'searchChatMembers', { chat_id, limit: 1 })) as Td.chatMembers;
    if (found.total_count >= SMALL_GROUP) return;
    await ask(app, 'addChatMember', { chat_id, user_id: Number(id) });
  }
}

/** Opens the chat and then its panel several times; the last one stays open. */
async function timeOpenings(app: SandboxApp, chatId: string): Promise<number[]> {
  const { page } = app;
  const dialogs = page.getByRole('dialog');
  const close = async () => {
    await page.keyboard.press('Escape');
    await dialogs.waitFor({ state: 'detached' });
  };
  if (await dialogs.count()) await close();
  const { title } = (await ask(app, 'getChat', { chat_id: Number(chatId) })) as Td.chat;
  await page.evaluate((id) => location.assign(`#/?chatId=${id}`), chatId);
  const opener = page.locator('#chat-area').getByRole('button').filter({ hasText: title }).first();
  const openings: number[] = [];
  for (let round = 0; round < OPENINGS_PER_TURN; round += 1) {
    if (round > 0) await close();
    openings.push(await opener.evaluate(timeOpening));
  }
  return openings;
}

export async function run(): Promise<BenchResult[]> {
  const { createOutside, launchApp } = await loadSandbox();
  const outside = await createOutside({ world: { workspaceSizes: [LARGE_GROUP], chats: 60 } });
  const app = await launchApp({ world: outside });
  try {
    const { fewRightsGroup: smallGroup, largeGroup } = outside.world.landmarks;
    await app.signIn();
    await app.page.getByRole('navigation', { name: 'Main' }).waitFor();
    await fillGroup(app, smallGroup);

    const small: number[] = [];
    const large: number[] = [];
    for (let turn = 0; turn < TURNS; turn += 1) {
      small.push(...(await timeOpenings(app, smallGroup)));
      large.push(...(await timeOpenings(app, largeGroup)));
    }
    const heading = app.page.getByRole('heading', { name: /\d Members$/ });
    const panel = heading.locator('xpath=ancestor::section[1]/..');
    const frames = await scrollFrames(panel, SCROLLED_FRAMES, SCROLL_STEP_PX);
    const dropped = frames.filter(({ ms }) => ms > DROPPED_FRAME_MS).length;
    return [
      limited(
        'opening the members of a group of 5,000, against 50',
        median(large) / median(small),
        'x',
        1.5,
        median(small),
      ),
      limited(`frames dropped of ${SCROLLED_FRAMES} while scrolling them`, dropped, 'frames', 0),
    ];
  } finally {
    await app.kill();
    await outside.close();
  }
}
