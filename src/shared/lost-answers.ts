import { type Clock, delay, systemClock } from './concurrency';

/** How long to wait before looking again when the lookup itself fails, which it does while the line is down. */
const LOOKUP_PAUSES_MS = [1_000, 3_000];

/** The result that the action would have returned, or null if it was not done; a boolean if it returns nothing. */
type Finding<Result> = [Result] extends [void] ? boolean : Result | null;

/**
 * Does what must not be reported as failed, or repeated, when only its answer was lost: after a failure it looks
 * whether the thing was done. Fails with the action's own error if it was not, or if that cannot be found out.
 */
export async function failUnlessDone<Result>(
  action: () => Promise<Result>,
  lookUp: (error: unknown) => Promise<Finding<Result>>,
  clock: Clock = systemClock,
): Promise<Result> {
  try {
    return await action();
  } catch (error) {
    const found = await repeated(() => lookUp(error), clock);
    if (found === null || found === false) throw error;
    return found as Result;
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
