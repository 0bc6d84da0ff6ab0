import { setImmediate as nextTurn } from 'node:timers/promises';

/** The longest that a long computation keeps the event loop to itself. */
const SLICE_MS = 10;

/** Lets a long computation breathe: awaited now and then, it gives the event loop a turn when its time is up. */
export class Breather {
  private sliceStartMs = performance.now();

  get isDue(): boolean {
    return performance.now() - this.sliceStartMs >= SLICE_MS;
  }

  async pause(): Promise<void> {
    await nextTurn();
    this.sliceStartMs = performance.now();
  }
}
