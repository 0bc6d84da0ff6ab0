/** Shared by the measurements in the real window. */
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { CDPSession, Locator, Page } from 'playwright-core';
import type * as Sandbox from '../sandbox/launch';
import { type BenchResult, limited } from './result';

/** Long enough for the previous screen to be unmounted and its timers to end. */
const SETTLE_MS = 1_000;

/** The built sandbox, which starts the built program next to it. */
export function loadSandbox(): Promise<typeof Sandbox> {
  return import(pathToFileURL(join(process.cwd(), 'dist/sandbox/launch.js')).href);
}

export interface ScrolledFrame {
  /** How long the frame took. */
  ms: number;
  /** False when the list stood at its end. */
  hasMoved: boolean;
}

/** Scrolls a little every frame, as a wheel does; a negative step goes up. */
export function scrollFrames(scroller: Locator, count: number, stepPx: number): Promise<ScrolledFrame[]> {
  return scroller.evaluate(
    async (list, [count, stepPx]) => {
      const frames: ScrolledFrame[] = [];
      let last = await new Promise(requestAnimationFrame);
      while (frames.length < count) {
        const before = list.scrollTop;
        list.scrollTop += stepPx;
        const hasMoved = list.scrollTop !== before;
        const now = await new Promise(requestAnimationFrame);
        frames.push({ ms: now - last, hasMoved });
        last = now;
      }
      return frames;
    },
    [count, stepPx] as const,
  );
}

/** What a page keeps in memory after garbage collection. */
export interface PageWeight {
  heapBytes: number;
  /** The heap's share of compiled code: it grows while functions are optimised, and then stops. */
  codeBytes: number;
  elements: number;
  listeners: number;
}

export async function weighPage(page: Page): Promise<PageWeight> {
  await page.waitForTimeout(SETTLE_MS);
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  const { nodes, jsEventListeners } = await session.send('Memory.getDOMCounters');
  const codeBytes = await weighCode(session);
  await session.detach();
  return { heapBytes: usedSize, codeBytes, elements: nodes, listeners: jsEventListeners };
}

interface HeapSnapshot {
  snapshot: { meta: { node_fields: string[]; node_types: [string[]] } };
  nodes: number[];
}

async function weighCode(session: CDPSession): Promise<number> {
  const chunks: string[] = [];
  session.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => chunks.push(chunk));
  await session.send('HeapProfiler.takeHeapSnapshot');
  const { snapshot, nodes } = JSON.parse(chunks.join('')) as HeapSnapshot;
  const { node_fields: fields, node_types: types } = snapshot.meta;
  const [type, size, code] = [fields.indexOf('type'), fields.indexOf('self_size'), types[0].indexOf('code')];
  let bytes = 0;
  for (let at = 0; at < nodes.length; at += fields.length) {
    if (nodes[at + type] === code) bytes += nodes[at + size]!;
  }
  return bytes;
}

/** The limits on how much the page may grow in a long day of use; `when` ends the name of each. */
export function growth(when: string, early: PageWeight, late: PageWeight): BenchResult[] {
  const dataBytes = ({ heapBytes, codeBytes }: PageWeight) => heapBytes - codeBytes;
  return [
    { name: `the whole heap ${when}`, value: late.heapBytes / early.heapBytes, unit: 'x', ok: true },
    limited(`the heap without compiled code ${when}`, dataBytes(late) / dataBytes(early), 'x', 1.2),
    limited(`elements ${when}`, late.elements / early.elements, 'x', 1.05),
    limited(`listeners ${when}`, late.listeners / early.listeners, 'x', 1.05),
  ];
}
