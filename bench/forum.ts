/** What an incoming message costs the page in a forum with many topics, against a group without any. */
import type { CDPSession } from 'playwright-core';
import type * as Sandbox from '../sandbox/launch';
import { loadSandbox } from './real-window';
import { type BenchResult, limited, median } from './result';

const TOPICS = 512;
const ROUNDS = 3;
const MESSAGES = 20;
/** Messages at shorter intervals reach the page in one batch. */
const MESSAGE_INTERVAL_MS = 300;
/** By then the topic of the last message has been fetched and drawn. */
const SETTLE_MS = 3_000;

export async function run(): Promise<BenchResult[]> {
  const { createOutside, launchApp } = await loadSandbox();
  const world = await createOutside({ world: { workspaceSizes: [40] } });
  const { topics, chatId: forumId } = world.world.telegram.forums[0]!;
  while (topics.length < TOPICS) topics.push(`Topic ${topics.length + 1}`);
  const app = await launchApp({ world });
  try {
    await app.signIn();
    await app.page.locator('[data-chat-id]').first().waitFor();
    const browser = await app.page.context().newCDPSession(app.page);
    await browser.send('Performance.enable');
    const plain: number[] = [];
    const forum: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      plain.push(await measureMessages(app, browser, world.world.landmarks.showcase));
      forum.push(await measureMessages(app, browser, forumId));
    }
    const baseline = median(plain);
    return [
      limited(
        `script for an incoming message with ${TOPICS} topics, against a plain group`,
        median(forum) / baseline,
        'x',
        1.5,
        baseline,
      ),
    ];
  } finally {
    await app.kill();
    await world.close();
  }
}

/** The page's script time for each message, in milliseconds. */
async function measureMessages(
  { page, telegram, world: { world } }: Sandbox.SandboxApp,
  browser: CDPSession,
  chatId: string,
): Promise<number> {
  const scriptMs = async () => {
    const { metrics } = await browser.send('Performance.getMetrics');
    return 1000 * metrics.find(({ name }) => name === 'ScriptDuration')!.value;
  };
  const writerId = world.chats.find(({ id }) => id === chatId)!.memberIds.find((id) => id !== world.userId)!;
  await page.evaluate((id) => location.assign(`#/?chatId=${id}`), chatId);
  await page.locator('.ProseMirror').click();
  await page.waitForTimeout(SETTLE_MS);

  const before = await scriptMs();
  for (let count = 0; count < MESSAGES; count += 1) {
    telegram.as(writerId).send(chatId, `Message ${count}`);
    await page.waitForTimeout(MESSAGE_INTERVAL_MS);
  }
  await page.waitForTimeout(SETTLE_MS);
  return ((await scriptMs()) - before) / MESSAGES;
}
