import { type Clock, delay, systemClock } from './concurrency';

/** How long to wait before looking again when the lookup itself fails, which it does while the line is down. */
const LOOKUP_PAUSES_MS = [1_000, 3_000, 6_000];

/**
 * Does what must not be reported as failed, or repeated, when only its answer was lost: after a failure it looks
 * whether the thing was done. Fails with the action's own error if it was not, or if that cannot be found out.
 */
export function failUnlessDone(
  action: () => Promise<void>,
  wasDone: (error: unknown) => Promise<boolean>,
  clock?: Clock,
): Promise<void>;
/** The lookup returns what the action would have returned, or null if it was not done. */
export function failUnlessDone<Result extends object>(
  action: () => Promise<Result>,
  findResult: (error: unknown) => Promise<Result | null>,
  clock?: Clock,
): Promise<Result>;
export async function failUnlessDone(
  action: () => Promise<unknown>,
  lookUp: (error: unknown) => Promise<unknown>,
  clock: Clock = systemClock,
): Promise<unknown> {
  try {
    return await action();
  } catch (error) {
    const found = await repeated(() => lookUp(error), clock);
    if (!found) throw error;
    return found;
  }
}

async function repeated<Found>(lookUp: () => Promise<Found>, clock: Clock): Promise<Found | null> {
  for (const pauseMs of [...LOOKUP_PAUSES_MS, null]) {
    try {
      return await lookUp();
    } catch {
      if (pauseMs !== null) await delay(clock, pauseMs);
    }
  }
  return null;
}
