import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';

/** One measurement. Both sides of a ratio are measured in the same run, so that it holds on any machine. */
export interface BenchResult {
  name: string;
  value: number;
  /** "ms", or "x" for a multiple of the baseline. */
  unit: string;
  /** What the value is a multiple of, in milliseconds. */
  baseline?: number;
  /** The highest value that is good enough. */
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

/** The value in the middle: a few slow rounds on a busy machine do not move it. */
export function median(values: readonly number[]): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}

/** How long the work takes, in milliseconds. */
export function timeOf(work: () => unknown): number {
  const begin = performance.now();
  work();
  return performance.now() - begin;
}

/** The same for work that is waited for. */
export async function timeOfTask(work: () => Promise<unknown>): Promise<number> {
  const begin = performance.now();
  await work();
  return performance.now() - begin;
}

/** The longest time for which the work has kept the event loop to itself. */
export async function longestPause(work: () => Promise<unknown>): Promise<number> {
  const delay = monitorEventLoopDelay({ resolution: 1 });
  delay.enable();
  await work();
  await wait(5);
  delay.disable();
  return delay.max / 1e6;
}
