/** What an update for one chat costs the page when many rows listen, against when few do. */
import { join } from 'node:path';
import { build } from 'esbuild';
import { chromium } from 'playwright-core';
import { explainMissingBrowser, findBrowser } from '../src/platform/chromium/find-browser';
import { buildValues } from '../src/shared/build-values';
import type { UpdateCost } from './in-page/listening-rows';
import { type BenchResult, limited, median } from './result';

const FEW_ROWS = 5;
const MANY_ROWS = 500;
const ROUNDS = 11;
/**
 * React visits every sibling of the row that it renders again; that must stay a small part of a frame, in ms.
 */
const REDRAW_LIMIT_MS = 0.5;
/** Never contacted: the page is served from here. The page's code needs a secure address. */
const ADDRESS = 'http://127.0.0.1/';

async function bundleRows(): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [join(process.cwd(), 'bench/in-page/listening-rows.tsx')],
    bundle: true,
    write: false,
    minify: true,
    loader: { '.css': 'empty', '.module.css': 'empty', '.svg': 'empty' },
    define: { __ZULVO_BUILD__: JSON.stringify(buildValues), 'process.env.NODE_ENV': '"production"' },
    logLevel: 'error',
  });
  return outputFiles[0]!.text;
}

export async function run(): Promise<BenchResult[]> {
  const executablePath = findBrowser();
  if (!executablePath) throw new Error(explainMissingBrowser());
  // Chromium's own sandbox doesn't run as root.
  const browser = await chromium.launch({ executablePath, chromiumSandbox: process.getuid?.() !== 0 });
  try {
    const page = await browser.newPage();
    await page.route(ADDRESS, (route) => route.fulfill({ contentType: 'text/html', body: '<body></body>' }));
    await page.goto(ADDRESS);
    await page.addScriptTag({ content: await bundleRows() });

    const measure = (rows: number) => page.evaluate((count) => window.measureUpdateCost(count), rows);
    const few: UpdateCost[] = [];
    const many: UpdateCost[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      few.push(await measure(FEW_ROWS));
      many.push(await measure(MANY_ROWS));
    }

    const typical = (costs: UpdateCost[], field: keyof UpdateCost) =>
      median(costs.map((cost) => cost[field]));
    const baseline = typical(few, 'deliveryMs');
    const disturbed = Math.max(...many.map((cost) => cost.othersDisturbed));
    return [
      limited(
        'delivering 20,000 updates for one chat with 500 rows listening, against 5',
        typical(many, 'deliveryMs') / baseline,
        'x',
        1.5,
        baseline,
      ),
      limited('calls and redraws of the other 499 rows', disturbed, 'times', 0),
      limited(
        "one update with its row's redraw, among 500",
        typical(many, 'redrawMs'),
        'ms',
        REDRAW_LIMIT_MS,
      ),
    ];
  } finally {
    await browser.close();
  }
}
