import { backoffMs } from '../shared/concurrency';

const FIRST_DELAY_MS = 1_000;
const MAX_DELAY_MS = 60_000;
/** Spreads the attempts of many programs over time. */
const JITTER_MS = 500;

/** How long to wait before the next attempt: 1 s for attempt 0, doubling up to a minute. */
export function retryDelayMs(attempt: number): number {
  return backoffMs(attempt + 1, FIRST_DELAY_MS, MAX_DELAY_MS) + Math.floor(Math.random() * JITTER_MS);
}
