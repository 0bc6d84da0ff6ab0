/** Opens the catalogue in a real browser: for pictures, tests and measurements. */
import { execFile } from 'node:child_process';
import { accessSync, constants, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { promisify } from 'node:util';
import { type Browser, chromium, type Page } from 'playwright-core';
import { preview } from 'vite';

export interface CatalogueBrowser {
  entries: Window['catalogue'];
  /** Opens an entry in a page of its own. */
  open: (id: string) => Promise<Page>;
  /** Turns a page to an entry and to what floats above it, and waits until everything has come to rest. */
  pose: (page: Page, id: string) => Promise<void>;
  close: () => Promise<void>;
}

const WINDOW_SIZE = { width: 1280, height: 800 };
const BROWSER_NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome'];

/** The browser named by ZULVO_BROWSER, else the first one on the search path. */
function findBrowser(): string {
  if (process.env.ZULVO_BROWSER) return process.env.ZULVO_BROWSER;
  const folders = (process.env.PATH ?? '').split(delimiter);
  const found = BROWSER_NAMES.flatMap((name) => folders.map((folder) => join(folder, name))).find(
    isExecutable,
  );
  if (!found) throw new Error('No Chromium or Chrome found: install one, or name it in ZULVO_BROWSER');
  return found;
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Runs in the page: ends when every animation that has an end has reached it. */
function restOfAnimations() {
  const animations = document
    .getAnimations()
    .filter(({ effect }) => effect?.getTiming().iterations !== Infinity);
  return Promise.allSettled(animations.map(({ finished }) => finished));
}

/** Builds the catalogue and serves it on this machine until it is closed. */
export async function browseCatalogue({ root }: { root: string }): Promise<CatalogueBrowser> {
  const outDir = mkdtempSync(join(tmpdir(), 'zulvo-catalogue-'));
  const configFile = join(root, 'sandbox/catalogue/vite.config.ts');
  // A process of its own: here the environment may ask for the slow development build of the libraries.
  await promisify(execFile)(
    process.execPath,
    [
      join(root, 'node_modules/vite/bin/vite.js'),
      ...['build', '--config', configFile, '--outDir', outDir, '--emptyOutDir', '--logLevel', 'error'],
    ],
    { env: { ...process.env, NODE_ENV: 'production' } },
  );
  const server = await preview({
    configFile,
    logLevel: 'warn',
    build: { outDir },
    preview: { host: '127.0.0.1', port: 0 },
  });
  const address = server.resolvedUrls!.local[0]!;

  let browser: Browser | undefined;
  const close = async () => {
    await browser?.close();
    await server.close();
    rmSync(outDir, { recursive: true, force: true });
  };
  try {
    browser = await chromium.launch({
      executablePath: findBrowser(),
      // Chromium's own sandbox refuses to work for the superuser.
      chromiumSandbox: process.getuid?.() !== 0,
    });
    const context = await browser.newContext({ viewport: WINDOW_SIZE });
    const open = async (id: string) => {
      const page = await context.newPage();
      await page.goto(`${address}#${id}`);
      await page.locator('main, nav').first().waitFor();
      await page.evaluate(() => document.fonts.ready);
      return page;
    };
    const contents = await open('');
    const entries = await contents.evaluate(() => window.catalogue);
    await contents.close();
    const pose = async (page: Page, id: string) => {
      await page.mouse.move(0, 0);
      await page.evaluate((address) => {
        location.hash = address;
      }, id);
      await page.locator(`main[data-entry="${id}"]`).waitFor();
      for (const [action, name] of entries.find((entry) => entry.id === id)!.steps) {
        const named = page
          .getByLabel(name, { exact: true })
          .or(page.getByText(name, { exact: true }))
          .last();
        if (action === 'hover') {
          await named.hover();
          await page.getByRole('tooltip').waitFor();
        } else {
          await named.click({ button: action === 'press' ? 'left' : 'right' });
        }
      }
      await page.evaluate(restOfAnimations);
    };
    return { entries, open, pose, close };
  } catch (error) {
    await close();
    throw error;
  }
}
