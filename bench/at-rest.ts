import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { setTimeout as delay } from 'node:timers/promises';
import { loadSandbox } from './real-window';
import { type BenchResult, limited } from './result';

const WATCH_MS = 10_000;
/** Loading is over, and the program has had time to notice that it rests. */
const QUIET_WATCHES = 4;
const MAX_WATCHES = 20;
/** Below this share of a core, in percent, nothing is being loaded any more. */
const QUIET_PERCENT = 5;
const MS_PER_TICK = 10;

/** What the program takes while nobody uses it, with the chats showing. */
export async function run(): Promise<BenchResult[]> {
  if (!existsSync('/proc/self/stat')) return []; // only Linux tells this much about other processes
  const small = await rest(200);
  const large = await rest(20_000);
  return [
    limited(
      'At rest: the main process’s memory with 20,000 chats, against 200',
      large.kb / small.kb,
      'x',
      1.5,
    ),
    limited('At rest: all processes together, with 20,000 chats', large.percent, '% of a core', 2),
  ];
}

async function rest(chats: number): Promise<{ kb: number; percent: number }> {
  const { createOutside, launchApp } = await loadSandbox();
  const world = await createOutside({ world: { chats, workspaceSizes: [40] } });
  const app = await launchApp({ world });
  try {
    await app.signIn();
    let quiet: number[] = [];
    for (let watch = 0; watch < MAX_WATCHES && quiet.length < QUIET_WATCHES; watch++) {
      const before = cpuMs(app.processId);
      await delay(WATCH_MS);
      const percent = (100 * (cpuMs(app.processId) - before)) / WATCH_MS;
      quiet = percent < QUIET_PERCENT ? [...quiet, percent] : [];
    }
    const status = readFileSync(`/proc/${app.processId}/status`, 'utf8');
    const percent = quiet.reduce((sum, value) => sum + value, 0) / quiet.length; // no number if it never came to rest
    return { kb: Number(/VmRSS:\s+(\d+)/.exec(status)?.[1]), percent };
  } finally {
    await app.quit();
    await world.close();
  }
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
