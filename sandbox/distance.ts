import { setTimeout as delay } from 'node:timers/promises';
import { createRandom } from './world/random';

/** The way to a party outside, which takes no time until it is made `far`. */
export interface Distance {
  /** Resolves when something has gone there, or come back. */
  cross(): Promise<void>;
  /** Every crossing takes its own time in the range, in ms, until the returned function is called. */
  far(seed: number, shortestMs: number, longestMs: number): () => void;
}

export function createDistance(): Distance {
  let nextMs: (() => number) | null = null;
  return {
    async cross() {
      if (nextMs) await delay(nextMs());
    },
    far(seed, shortestMs, longestMs) {
      const random = createRandom(seed);
      nextMs = () => random.between(shortestMs, longestMs);
      return () => {
        nextMs = null;
      };
    },
  };
}
