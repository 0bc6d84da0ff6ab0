/** A user who clicks, types and resizes at random, while Telegram and the backend delay, refuse and reorder. */
import { watchFaults } from '../faults';
import type { SandboxApp } from '../launch';
import { createRandom } from '../world/random';
import { doSomething, type Tried } from './deeds';
import { goToPlace, type Place, places } from './places';
import { awaitRest } from './rest';
import { noTroubles, type Troubles, troubleParties } from './trouble';

export { awaitRest } from './rest';

/**
 * After this many steps Telegram and the backend answer normally for a moment, and all activity must end. The
 * number is low because only spinners that are still in view then are found.
 */
const STEPS_PER_ROUND = 10;
/** The most steps in one place; a short run divides its steps among all places. */
const LONGEST_STAY = 60;
const REST_TIMEOUT_MS = 45_000;
const REMEMBERED_STEPS = 30;

export interface RestlessRun {
  /** What went wrong; empty when nothing did. The run ends at the first round with a fault. */
  faults: string[];
  stepsTaken: number;
  /** The last steps, to reproduce the fault. */
  lastSteps: string[];
  /** The kinds of control that were pressed. */
  pressed: string[];
  /** The places where the user arrived, in order. */
  visited: Place[];
  troubles: Troubles;
}

/** The same seed makes the same choices; their results also depend on the machine's speed. */
export async function runRestlessUser(app: SandboxApp, seed: number, steps: number): Promise<RestlessRun> {
  const { page } = app;
  const random = createRandom(seed);
  const readFaults = watchFaults(app);
  const stay = Math.min(LONGEST_STAY, steps / places.length);
  const roundsPerStay = Math.max(1, Math.floor(stay / STEPS_PER_ROUND));
  const tried: Tried = new Map();
  const troubles = noTroubles();
  const visited: Place[] = [];
  const done: string[] = [];
  let faults: string[] = [];
  let round = 0;
  for (; round * STEPS_PER_ROUND < steps && faults.length === 0; round++) {
    const calm = troubleParties(app, createRandom(random.between(0, 2 ** 31)), troubles);
    if (round % roundsPerStay === 0) {
      const place = places[(round / roundsPerStay) % places.length]!;
      const hasArrived = await goToPlace(app, place, random);
      if (hasArrived) visited.push(place);
      done.push(`${hasArrived ? 'go' : 'fail to go'} to ${place}`);
    }
    for (let step = 0; step < STEPS_PER_ROUND; step++) {
      done.push(await doSomething(page, random, tried));
      await page.evaluate(() => new Promise(requestAnimationFrame));
    }
    calm();
    faults = [...(await awaitRest(page, REST_TIMEOUT_MS)), ...(await readFaults())];
  }
  return {
    faults,
    stepsTaken: round * STEPS_PER_ROUND,
    lastSteps: done.slice(-REMEMBERED_STEPS),
    pressed: [...tried.keys()],
    visited,
    troubles,
  };
}
