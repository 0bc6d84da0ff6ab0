/*
 * Drives `systemClock` with faked time through one backward and one forward jump of the system
 * time, each step building on the last.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { HOUR_MS } from '../time-units';
import { systemClock } from './clock';

afterEach(() => vi.useRealTimers());

it('goes on when the computer’s clock is set back, and follows it when that is set forward', () => {
  vi.useFakeTimers();
  const start = systemClock.now();
  vi.setSystemTime(start - 3 * HOUR_MS);
  expect(systemClock.now()).toBe(start);
  vi.advanceTimersByTime(5_000);
  expect(systemClock.now()).toBe(start + 5_000);

  // Must exceed the `start + 5_000` already reached, or the clock would not jump.
  vi.setSystemTime(start + HOUR_MS);
  expect(systemClock.now()).toBe(start + HOUR_MS);
});
