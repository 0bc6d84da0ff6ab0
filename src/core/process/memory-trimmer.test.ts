/*
 * Drives the trimmer with a manual clock and invented gauges and counts the calls of `release`, so
 * no real memory is measured or collected.
 */
import { expect, it, vi } from 'vitest';
import { ManualClock } from '../../shared/concurrency';
import { startMemoryTrimmer } from './memory-trimmer';

it('trims once after a burst, and never while the process is busy or has not grown', async () => {
  const clock = new ManualClock();
  const process = { megabytes: 100, utilization: 0 };
  const release = vi.fn();
  const stop = startMemoryTrimmer(clock, release, {
    residentBytes: () => process.megabytes * 2 ** 20,
    utilization: () => process.utilization,
    collectGarbage: () => {},
  });
  const trimsAfter = async (change: Partial<typeof process>) => {
    Object.assign(process, change);
    // A minute spans four checks of 15 seconds, so a count of 1 also shows that the trim moved the
    // baseline: the later checks see no growth.
    await clock.advance(60_000);
    return release.mock.calls.length;
  };
  expect(await trimsAfter({ megabytes: 110 })).toBe(0);
  expect(await trimsAfter({ megabytes: 250, utilization: 0.6 })).toBe(0);
  expect(await trimsAfter({ utilization: 0.01 })).toBe(1);
  stop();
  expect(await trimsAfter({ megabytes: 400 })).toBe(1);
});
