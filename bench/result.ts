import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';

/**
 * One measurement. Both sides of a ratio are measured in the same run, so that it is valid on any machine.
 */
export interface BenchResult {
  name: string;
  value: number;
  /** "ms", or "x" for a multiple of the baseline. */
  unit: string;
  /** The time of which the value is a multiple, in milliseconds. */
  baseline?: number;
  /** The highest accepted value. */
  limit?: number;
  ok: boolean;
}

/** A measurement with a limit to keep. */
export function limited(
  name: string,
  value: number,
  unit: string,
  limit: number,
  baseline?: number,
): BenchResult {
  return { name, value, unit, limit, ok: value <= limit, ...(baseline !== undefined && { baseline }) };
}

/** Unlike the average, barely affected by a few slow rounds on a busy machine. */
export function median(values: readonly number[]): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}

/** How long the work takes, in milliseconds. */
export function timeOf(work: () => unknown): number {
  const begin = performance.now();
  work();
  return performance.now() - begin;
}

/** The same for asynchronous work. */
export async function timeOfTask(work: () => Promise<unknown>): Promise<number> {
  const begin = performance.now();
  await work();
  return performance.now() - begin;
}

/** The longest time for which the work has blocked the event loop. */
export async function longestPause(work: () => Promise<unknown>): Promise<number> {
  const delay = monitorEventLoopDelay({ resolution: 1 });
  delay.enable();
  await work();
  await wait(5);
  delay.disable();
  return delay.max / 1e6;
}
