/** Walks through the real program, takes a picture of every screen on the way, and checks each for accessibility. */
import { join } from 'node:path';
import axe from 'axe-core';
import type { Locator, Page } from 'playwright-core';
import { restOfAnimations } from '../catalogue/animations';
import { watchFaults } from '../faults';
import { pressLikeAPerson } from '../hand';
import type * as Sandbox from '../launch';
import type { WorldOptions } from '../world';

const sizes = { small: { width: 800, height: 600 }, large: { width: 1440, height: 900 } };
const STEP_TIMEOUT_MS = 20_000;
/** Gives images time to load and lists time to measure themselves; too little spoils only the picture. */
const SETTLE_MS = 350;

const axeOptions: axe.RunOptions = {
  resultTypes: ['violations'],
  preload: false,
  // Controls keep their name while they show initials, a count or a value, which this rule takes for a label.
  rules: { 'label-content-name-mismatch': { enabled: false } },
};

export interface Guide {
  app: Sandbox.SandboxApp;
  page: Page;
  /** The button of exactly this name. */
  button(name: string | RegExp): Locator;
  /** Saves a small and a large picture of the window; `pose` reopens for each what a resize closes. */
  show(name: string, pose?: () => Promise<unknown>): Promise<void>;
}

/** One area of the program. Its file's name begins the names of its pictures. */
export interface Tour {
  world?: WorldOptions;
  /** Starts at the sign-in instead of the chats. */
  signedOut?: boolean;
  walk(guide: Guide): Promise<void>;
}

/** Returns the faults: the serious accessibility violations of each screen, and the program's errors. */
export async function takeTour(
  { createOutside, launchApp }: typeof Sandbox,
  id: string,
  tour: Tour,
  folder: string,
): Promise<string[]> {
  const world = await createOutside({ world: tour.world });
  const app = await launchApp({ world, browserFlags: ['--use-fake-device-for-media-stream'] });
  const { page } = app;
  const readFaults = watchFaults(app);
  const complaints = new Set<string>();
  page.setDefaultTimeout(STEP_TIMEOUT_MS);
  pressLikeAPerson(page);

  const show: Guide['show'] = async (name, pose) => {
    for (const [sizeName, size] of Object.entries(sizes)) {
      await page.setViewportSize(size);
      await pose?.();
      await page.waitForTimeout(SETTLE_MS);
      await page.evaluate(restOfAnimations);
      await page.screenshot({ path: join(folder, `${id}-${name}-${sizeName}.png`) });
      for (const violation of await findViolations(page)) complaints.add(`${id}-${name}: ${violation}`);
      if (pose) await page.keyboard.press('Escape');
    }
  };
  try {
    await page.setViewportSize(sizes.large);
    if (!tour.signedOut) await app.signIn();
    await tour.walk({ app, page, show, button: (name) => page.getByRole('button', { name, exact: true }) });
  } catch (error) {
    complaints.add(`${id}: the tour broke off: ${(error as Error).message}`);
    await page.screenshot({ path: join(folder, `${id}-broken-off.png`) }).catch(() => {}); // the window may be gone
  }
  const faults = await readFaults();
  await app.kill();
  await world.close();
  return [...complaints, ...faults.map((fault) => `${id}: ${fault}`)];
}

async function findViolations(page: Page): Promise<string[]> {
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe.source);
  const { violations } = await page.evaluate(
    (options) => (window as unknown as { axe: typeof axe }).axe.run(options),
    axeOptions,
  );
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .map(
      ({ id, nodes }) =>
        `${id} (${nodes.length}), first ${nodes[0]?.html.slice(0, 160)} ${nodes[0]?.any[0]?.message ?? ''}`,
    );
}
