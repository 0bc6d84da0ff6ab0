/** How long the Contacts tab takes to open in the real window, in a large directory against a small one. */
import type * as Sandbox from '../sandbox/launch';
import { loadSandbox } from './real-window';
import { type BenchResult, limited, median } from './result';

const FEW_CONTACTS = 50;
const MANY_CONTACTS = 10_000;
/** The rest of a directory is private to others. */
const VISIBLE_SHARE = 0.8;
const ROUNDS = 9;
const FIRST_LOAD_MS = 180_000;

export async function run(): Promise<BenchResult[]> {
  const sandbox = await loadSandbox();
  const few = await measureOpening(sandbox, FEW_CONTACTS);
  const many = await measureOpening(sandbox, MANY_CONTACTS);
  return [limited('Opening the tab with 10,000 contacts, against 50', many / few, 'x', 1.5, few)];
}

async function measureOpening(sandbox: typeof Sandbox, contacts: number): Promise<number> {
  const world = await sandbox.createOutside({
    world: { workspaceSizes: [12] },
    contactCount: Math.ceil(contacts / VISIBLE_SHARE),
  });
  const app = await sandbox.launchApp({ world });
  const { page } = app;
  const openDashboard = () => page.getByRole('button', { name: /Organization dashboard/ }).click();
  const tab = (name: string) => page.getByRole('tab', { name });
  try {
    await app.signIn();
    await openDashboard();
    await tab('Contacts').click();
    await page.locator('tbody button').first().waitFor({ timeout: FIRST_LOAD_MS });

    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      // The tab stays mounted once it was opened; a reload resets it.
      await tab('Overview').click();
      await page.reload();
      await openDashboard();
      await tab('Contacts').hover();
      times.push(await tab('Contacts').evaluate(timeUntilFirstRow));
    }
    return median(times);
  } finally {
    await app.quit();
    await world.close();
  }
}

/** Runs in the page. */
async function timeUntilFirstRow(tab: HTMLElement): Promise<number> {
  const start = performance.now();
  tab.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  tab.click();
  while (!document.querySelector('tbody button')) await new Promise(requestAnimationFrame);
  return performance.now() - start;
}
