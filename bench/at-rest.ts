import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { setTimeout as delay } from 'node:timers/promises';
import { loadSandbox } from './real-window';
import { type BenchResult, limited } from './result';

const WATCH_MS = 10_000;
/** Loading is over, and both halves have collected its garbage. */
const QUIET_WATCHES = 4;
const MAX_WATCHES = 20;
/** Below this share of a core, in percent, nothing is being loaded any more. */
const QUIET_PERCENT = 5;
/** Long enough to hold everything that the program does periodically. */
const IDLE_MS = 60_000;
const MS_PER_TICK = 10;

/** What the program takes while nobody uses it, with the chats showing. */
export async function run(): Promise<BenchResult[]> {
  if (!existsSync('/proc/self/stat')) return []; // only Linux tells this much about other processes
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
    limited('At rest: all processes together, with 20,000 chats', large.percent, '% of a core', 2),
  ];
}

async function atRest<T>(chats: number, measure: (processId: number) => T | Promise<T>): Promise<T> {
  const { createOutside, launchApp } = await loadSandbox();
  const world = await createOutside({ world: { chats, workspaceSizes: [40] } });
  const app = await launchApp({ world });
  try {
    await app.signIn();
    for (let watch = 0, quiet = 0; quiet < QUIET_WATCHES; watch++) {
      if (watch === MAX_WATCHES) throw new Error('The program does not come to rest');
      quiet = (await percentOfCore(app.processId, WATCH_MS)) < QUIET_PERCENT ? quiet + 1 : 0;
    }
    return await measure(app.processId);
  } finally {
    await app.quit();
    await world.close();
  }
}

function residentKb(processId: number): number {
  return Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${processId}/status`, 'utf8'))?.[1]);
}

async function percentOfCore(groupId: number, watchMs: number): Promise<number> {
  const before = cpuMs(groupId);
  await delay(watchMs);
  return (100 * (cpuMs(groupId) - before)) / watchMs;
}

/** The processor time of a process group so far: the main process and its browser. */
function cpuMs(groupId: number): number {
  let ticks = 0;
  for (const name of readdirSync('/proc').filter((entry) => /^\d+$/.test(entry))) {
    try {
      const fields = readFileSync(`/proc/${name}/stat`, 'utf8')
        .replace(/^.*\) /s, '')
        .split(' ');
      if (Number(fields[2]) === groupId) ticks += Number(fields[11]) + Number(fields[12]);
    } catch {
      // it has ended meanwhile
    }
  }
  return ticks * MS_PER_TICK;
}
