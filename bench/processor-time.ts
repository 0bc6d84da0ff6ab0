/** The processor time of a process group, such as the main process with its browser. Linux only. */
import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as delay } from 'node:timers/promises';

const WATCH_MS = 10_000;
/** Loading is over, and both halves have collected its garbage. */
const QUIET_WATCHES = 4;
/** A large workspace's members are looked for during the first minutes. */
const MAX_WATCHES = 60;
/** Below this share of a core, in percent, loading is over. */
const QUIET_PERCENT = 5;
const MS_PER_TICK = 10;

/** Waits until the group has been quiet for a while. */
export async function waitForRest(groupId: number): Promise<void> {
  for (let watch = 0, quiet = 0; quiet < QUIET_WATCHES; watch++) {
    if (watch === MAX_WATCHES) throw new Error('The program does not come to rest');
    quiet = (await percentOfCore(groupId, WATCH_MS)) < QUIET_PERCENT ? quiet + 1 : 0;
  }
}

export async function percentOfCore(groupId: number, watchMs: number): Promise<number> {
  const before = cpuMs(groupId);
  await delay(watchMs);
  return (100 * (cpuMs(groupId) - before)) / watchMs;
}

/** The processor time of the group so far. */
export function cpuMs(groupId: number): number {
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
