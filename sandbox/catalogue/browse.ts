/** Opens the catalogue in a real browser: for pictures, tests and measurements. */

import { execFile } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { chromium, type Page } from 'playwright-core';
import { preview } from 'vite';
import { explainMissingBrowser, findBrowser } from '../../src/platform/chromium/find-browser';
import { restOfAnimations } from './animations';
import type { Touch } from './Specimen';

export interface CatalogueBrowser {
  entries: Window['catalogue'];
  /** Opens an entry in a page of its own. */
  open: (id: string) => Promise<Page>;
  /** Opens an entry and its dialogs or menus in a page, and waits until all animations have ended. */
  pose: (page: Page, id: string) => Promise<void>;
  close: () => Promise<void>;
}

/** The default one writes into the project's folder, which may belong to another user. */
const configLoader = 'runner';
const WINDOW_SIZE = { width: 1280, height: 800 };

/** The browser's pseudo-classes for these states: on all parts of a control, and on the focused part. */
const touchedStates = {
  hovered: { all: ['hover'], focusable: [] },
  pressed: { all: ['hover', 'active'], focusable: [] },
  focused: { all: ['focus-within'], focusable: ['focus', 'focus-visible'] },
} satisfies Record<Touch, object>;

/** Shows specimens as hovered, pressed or focused, all at once, for as long as the page stays open. */
async function showTouched(page: Page): Promise<void> {
  if ((await page.locator('[data-touch]').count()) === 0) return;
  const session = await page.context().newCDPSession(page);
  await session.send('DOM.enable');
  await session.send('CSS.enable');
  const { root } = await session.send('DOM.getDocument', { depth: 0 });
  const force = async (selector: string, forcedPseudoClasses: string[]) => {
    const { nodeIds } = await session.send('DOM.querySelectorAll', { nodeId: root.nodeId, selector });
    for (const nodeId of nodeIds) await session.send('CSS.forcePseudoState', { nodeId, forcedPseudoClasses });
  };
  for (const [touch, { all, focusable }] of Object.entries(touchedStates)) {
    await force(`[data-touch="${touch}"] *`, all);
    if (focusable.length > 0)
      await force(`[data-touch="${touch}"] :is(button, input)`, [...all, ...focusable]);
  }
}

/** Builds the catalogue and serves it on this machine until it is closed. */
export async function browseCatalogue({ root }: { root: string }): Promise<CatalogueBrowser> {
  const executablePath = findBrowser();
  if (!executablePath) throw new Error(explainMissingBrowser());
  const outDir = mkdtempSync(join(tmpdir(), 'zulvo-catalogue-'));
  const undo: (() => unknown)[] = [() => rmSync(outDir, { recursive: true, force: true })];
  const close = async () => {
    for (const step of undo.splice(0).reverse()) await step();
  };
  try {
    const configFile = join(root, 'sandbox/catalogue/vite.config.ts');
    // A separate process, since this one's environment may select the slow build of the libraries.
    await promisify(execFile)(
      process.execPath,
      [
        join(root, 'node_modules/vite/bin/vite.js'),
        ...['build', '--config', configFile, '--configLoader', configLoader],
        ...['--outDir', outDir, '--emptyOutDir', '--logLevel', 'error'],
      ],
      { env: { ...process.env, NODE_ENV: 'production' } },
    );
    const server = await preview({
      configFile,
      configLoader,
      logLevel: 'warn',
      build: { outDir },
      preview: { host: '127.0.0.1', port: 0 },
    });
    undo.push(() => server.close());
    const address = server.resolvedUrls!.local[0]!;
    const browser = await chromium.launch({
      executablePath,
      // Chromium's own sandbox doesn't run as root.
      chromiumSandbox: process.getuid?.() !== 0,
    });
    undo.push(() => browser.close());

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
      await showTouched(page);
      await page.evaluate(restOfAnimations);
    };
    return { entries, open, pose, close };
  } catch (error) {
    await close();
    throw error;
  }
}
