import { performance } from 'node:perf_hooks';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import type { Clock } from '../../shared/concurrency';

const CHECK_INTERVAL_MS = 15_000;
/** The share of the time that the event loop may have been busy for the process to count as resting. */
const RESTING_UTILIZATION = 0.05;
/** Less is not worth a pause of some 30 ms. */
const GROWTH_BYTES = 32 * 2 ** 20;

/** The process, as far as the trimmer looks at it. */
interface ProcessGauges {
  residentBytes(): number;
  /** The share of the time since the last call in which the event loop was busy. */
  utilization(): number;
  collectGarbage(): void;
}

/**
 * Gives memory back once a burst of work is over. Loading tens of thousands of chats leaves garbage and database pages
 * behind, and a process that then rests allocates too little to ever be rid of them. Returns a function that stops it.
 */
export function startMemoryTrimmer(
  clock: Clock,
  releaseCaches: () => void,
  gauges = ownGauges(),
): () => void {
  let trimmedBytes = gauges.residentBytes();
  const check = () => {
    cancel = clock.after(CHECK_INTERVAL_MS, check);
    const isResting = gauges.utilization() < RESTING_UTILIZATION;
    if (!isResting || gauges.residentBytes() - trimmedBytes < GROWTH_BYTES) return;
    releaseCaches();
    gauges.collectGarbage();
    trimmedBytes = gauges.residentBytes();
  };
  let cancel = clock.after(CHECK_INTERVAL_MS, check);
  return () => cancel();
}

function ownGauges(): ProcessGauges {
  let last = performance.eventLoopUtilization();
  return {
    residentBytes: () => process.memoryUsage.rss(),
    utilization() {
      const { utilization } = performance.eventLoopUtilization(last);
      last = performance.eventLoopUtilization();
      return utilization;
    },
    collectGarbage() {
      setFlagsFromString('--expose-gc'); // holds for contexts made from now on
      const collect = runInNewContext('gc') as () => void;
      collect();
    },
  };
}
