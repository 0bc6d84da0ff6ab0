/** Time as the program sees it; tests pass one that they advance themselves. */
export interface Clock {
  /** Milliseconds since the epoch. */
  now(): number;
  /** Calls back once after `ms` milliseconds; the returned function cancels it. */
  after(ms: number, callback: () => void): () => void;
}

/** This computer's clock. It jumps, also back, when the user or a time service sets it right. */
export const wallClock: Clock = {
  now: () => Date.now(),
  after(ms, callback) {
    const timer = setTimeout(callback, ms);
    return () => clearTimeout(timer);
  },
};

/** When the running time began by the wall clock, in milliseconds; rises when that clock is set forward, or after sleep. */
let startOfRunningTime = 0;

/** The wall clock, but never going back, so that a pause ends and the newest state stays the newest. */
export const systemClock: Clock = {
  ...wallClock,
  now() {
    const runningTime = performance.now();
    startOfRunningTime = Math.max(startOfRunningTime, Date.now() - runningTime);
    return Math.floor(startOfRunningTime + runningTime);
  },
};

/** Resolves after `ms` milliseconds, or at once when the signal is aborted. */
export function delay(clock: Clock, ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    if (signal?.aborted) return resolve();
    const finish = () => {
      cancel();
      signal?.removeEventListener('abort', finish);
      resolve();
    };
    const cancel = clock.after(ms, finish);
    signal?.addEventListener('abort', finish);
  });
}

/** A clock that stands still until it is advanced. */
export class ManualClock implements Clock {
  private time: number;
  private timers: Array<{ at: number; order: number; callback: () => void }> = [];
  private order = 0;

  constructor(start = 0) {
    this.time = start;
  }

  now(): number {
    return this.time;
  }

  after(ms: number, callback: () => void): () => void {
    const timer = { at: this.time + Math.max(0, ms), order: this.order++, callback };
    this.timers.push(timer);
    return () => {
      this.timers = this.timers.filter((other) => other !== timer);
    };
  }

  /** The number of timers that have not fired yet. */
  get pending(): number {
    return this.timers.length;
  }

  /** Moves on by `ms`, running every timer due on the way and letting promises settle after each. */
  async advance(ms: number): Promise<void> {
    const end = this.time + ms;
    await settle();
    for (;;) {
      const next = this.timers
        .filter((timer) => timer.at <= end)
        .sort((a, b) => a.at - b.at || a.order - b.order)[0];
      if (!next) break;
      this.timers = this.timers.filter((timer) => timer !== next);
      this.time = next.at;
      next.callback();
      await settle();
    }
    this.time = end;
  }
}

/** Lets every promise that can settle without a timer do so. */
async function settle(): Promise<void> {
  for (let turn = 0; turn < 20; turn++) await Promise.resolve();
  await new Promise<void>((resolve) => setTimeout(resolve, 0));
}
