/** Opens the catalogue in a real browser: for pictures, tests and measurements. */
import { accessSync, constants, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import react from '@vitejs/plugin-react';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build, preview } from 'vite';

export interface CatalogueBrowser {
  /** The ids of all entries and what is pressed before their pictures. */
  entries: Window['catalogue'];
  /** Opens one entry in a page of its own. */
  open: (id: string) => Promise<Page>;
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

export async function browseCatalogue({ root }: { root: string }): Promise<CatalogueBrowser> {
  const outDir = mkdtempSync(join(tmpdir(), 'zulvo-catalogue-'));
  const config = { root: join(root, 'sandbox/catalogue'), configFile: false, logLevel: 'warn' } as const;
  await build({ ...config, base: './', plugins: [react()], build: { outDir, emptyOutDir: true } });
  const server = await preview({ ...config, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } });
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
    return { entries, open, close };
  } catch (error) {
    await close();
    throw error;
  }
}
