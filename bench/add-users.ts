/** Opening the list of people who can be added to a subgroup, in a large workspace against a small one. */
import type { Page } from 'playwright-core';
import { switchTo } from '../sandbox/tours/workspace-steps';
import { loadSandbox } from './real-window';
import { type BenchResult, limited, median } from './result';

const SMALL_WORKSPACE = 100;
const LARGE_WORKSPACE = 5000;
/** The workspaces take turns, so that other work of the program slows both. */
const TURNS = 2;
const OPENINGS_PER_TURN = 3;
const LOAD_TIMEOUT_MS = 60_000;

/** Runs in the page: presses the menu's item and returns the milliseconds until people are offered. */
async function timeOpening(item: HTMLElement): Promise<number> {
  const start = performance.now();
  item.click();
  while (!document.querySelector('[role=dialog] [data-index]')) {
    if (performance.now() - start > 30_000) throw new Error('Nobody is offered');
    await new Promise(requestAnimationFrame);
  }
  return performance.now() - start;
}

async function timeOpenings(page: Page, workspace: { name: string; size: number }): Promise<number[]> {
  await switchTo(page, workspace.name);
  await page.getByRole('tab', { name: 'Overview' }).click();
  const people = `${workspace.size.toLocaleString('en-US')} people`;
  await page.getByRole('button', { name: new RegExp(`^${people}`) }).waitFor();
  await page.getByRole('tab', { name: 'Subgroups' }).click();
  const openings: number[] = [];
  for (let round = 0; round < OPENINGS_PER_TURN; round++) {
    const card = page.locator('#tabpanel-subgroups').getByRole('article').first();
    await card.getByRole('button', { name: 'More options' }).click();
    openings.push(await page.getByRole('menuitem', { name: 'Add Users' }).evaluate(timeOpening));
    await page.getByRole('dialog').getByRole('button', { name: 'Add All' }).waitFor(); // everybody is there
    await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click();
  }
  return openings;
}

export async function run(): Promise<BenchResult[]> {
  const { createOutside, launchApp } = await loadSandbox();
  const outside = await createOutside({ world: { workspaceSizes: [LARGE_WORKSPACE, SMALL_WORKSPACE] } });
  const app = await launchApp({ world: outside });
  try {
    app.page.setDefaultTimeout(LOAD_TIMEOUT_MS);
    app.telegram.acquaintDevices(); // only people whom Telegram has described are offered
    await app.signIn();
    await app.page.getByRole('button', { name: /Organization dashboard/ }).click();
    const [large, small] = outside.world.workspaces.map(({ name, members }) => ({
      name,
      size: members.length,
    }));
    const times = { small: [] as number[], large: [] as number[] };
    for (let turn = 0; turn < TURNS; turn++) {
      times.small.push(...(await timeOpenings(app.page, small!)));
      times.large.push(...(await timeOpenings(app.page, large!)));
    }
    const baseline = median(times.small);
    return [
      limited(
        `Opening "Add Users" with ${LARGE_WORKSPACE} members against ${SMALL_WORKSPACE}`,
        median(times.large) / baseline,
        'x',
        2,
        baseline,
      ),
    ];
  } finally {
    await app.kill();
    await outside.close();
  }
}
