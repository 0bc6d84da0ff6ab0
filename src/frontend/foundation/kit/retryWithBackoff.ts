import { type Clock, systemClock } from '../../../shared/concurrency';

const FIRST_PAUSE_MS = 1_000;
const MAX_PAUSE_MS = 30_000;

/**
 * Runs a task until it succeeds: again after growing delays, and at once when the network returns.
 * Returns a function that stops retrying and aborts the running attempt's signal.
 */
export function retryWithBackoff(
  task: (signal: AbortSignal) => Promise<unknown>,
  onFailure: (error: unknown) => void,
  clock: Clock = systemClock,
): () => void {
  const abort = new AbortController();
  let pauseMs = FIRST_PAUSE_MS;
  let cancelPause = () => {};

  function endPause(): void {
    cancelPause();
    window.removeEventListener('online', attempt);
  }

  function attempt(): void {
    endPause();
    task(abort.signal).catch((error: unknown) => {
      if (abort.signal.aborted) return;
      onFailure(error);
      cancelPause = clock.after(pauseMs, attempt);
      pauseMs = Math.min(pauseMs * 2, MAX_PAUSE_MS);
      window.addEventListener('online', attempt);
    });
  }

  attempt();
  return () => {
    abort.abort();
    endPause();
  };
}
