/** What the measurements in the real window share. */
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Page } from 'playwright-core';
import type * as Sandbox from '../sandbox/launch';
import { type BenchResult, limited } from './result';

/** Long enough for what was left to be unmounted and its timers to run out. */
const SETTLE_MS = 1_000;

/** The built sandbox, taken as it is: it starts the built program that lies beside it. */
export function loadSandbox(): Promise<typeof Sandbox> {
  return import(pathToFileURL(join(process.cwd(), 'dist/sandbox/launch.js')).href);
}

/** What a page holds on to once its garbage is gone. */
export interface PageWeight {
  heapBytes: number;
  elements: number;
  listeners: number;
}

export async function weighPage(page: Page): Promise<PageWeight> {
  await page.waitForTimeout(SETTLE_MS);
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  const { nodes, jsEventListeners } = await session.send('Memory.getDOMCounters');
  await session.detach();
  return { heapBytes: usedSize, elements: nodes, listeners: jsEventListeners };
}

/** The limits on what a long day may leave behind; `when` ends the name of each. */
export function growth(when: string, early: PageWeight, late: PageWeight): BenchResult[] {
  return [
    limited(`the heap ${when}`, late.heapBytes / early.heapBytes, 'x', 1.2),
    limited(`elements ${when}`, late.elements / early.elements, 'x', 1.05),
    limited(`listeners ${when}`, late.listeners / early.listeners, 'x', 1.05),
  ];
}
