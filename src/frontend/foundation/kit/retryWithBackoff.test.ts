/*
 * Drives the retry loop with a hand-moved clock and a task that always rejects.
 */
import { expect, it, vi } from 'vitest';
import { ManualClock } from '../../../shared/concurrency';
import { retryWithBackoff } from './retryWithBackoff';

it('waits longer after each failure, tries at once when the network returns, and can be given up', async () => {
  const clock = new ManualClock();
  const task = vi.fn(() => Promise.reject(new Error('away')));
  const stop = retryWithBackoff(task, () => {}, clock);
  await clock.advance(0);
  await clock.advance(6_999); // attempts at 0, 1 and 3 s
  expect(task).toHaveBeenCalledTimes(3);
  // The next timed attempt is due at 7 s, still 1 ms away, so a fourth call here can only come
  // from the event.
  window.dispatchEvent(new Event('online'));
  expect(task).toHaveBeenCalledTimes(4);
  stop();
  await clock.advance(60_000);
  window.dispatchEvent(new Event('online'));
  expect(task).toHaveBeenCalledTimes(4);
});
