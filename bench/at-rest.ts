import { existsSync, readFileSync } from 'node:fs';
import { percentOfCore, waitForRest } from './processor-time';
import { loadSandbox } from './real-window';
import { type BenchResult, limited } from './result';

/** Long enough to include everything that the program does periodically. */
const IDLE_MS = 60_000;

/** What the idle program uses, with the chats showing and a large workspace open. */
export async function run(): Promise<BenchResult[]> {
  if (!existsSync('/proc/self/stat')) return []; // only Linux provides these figures about other processes
  const smallKb = await atRest(200, residentKb);
  const large = await atRest(20_000, async (id) => ({
    kb: residentKb(id),
    percent: await percentOfCore(id, IDLE_MS),
  }));
  return [
    limited(
      'At rest: the main process’s memory with 20,000 chats, against 200',
      large.kb / smallKb,
      'x',
      1.5,
    ),
    limited(
      'At rest: all processes together, with 20,000 chats and members',
      large.percent,
      '% of a core',
      1.5,
    ),
  ];
}

async function atRest<T>(chats: number, measure: (processId: number) => T | Promise<T>): Promise<T> {
  const { createOutside, launchApp } = await loadSandbox();
  const world = await createOutside({ world: { chats, workspaceSizes: [20_000] } });
  const app = await launchApp({ world });
  try {
    await app.signIn();
    await waitForRest(app.processId);
    return await measure(app.processId);
  } finally {
    await app.quit();
    await world.close();
  }
}

function residentKb(processId: number): number {
  return Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${processId}/status`, 'utf8'))?.[1]);
}
