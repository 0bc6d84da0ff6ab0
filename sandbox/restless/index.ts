/**
 * A user who clicks, types and resizes at random, while colleagues, friends and the user's own phone act too, and
 * Telegram and the backend delay, refuse and reorder. Whenever all have calmed down, the program must agree with
 * the world.
 */
import { watchFaults } from '../faults';
import type { SandboxApp } from '../launch';
import { createRandom } from '../world/random';
import { awaitAgreement } from './agreement';
import { Aims } from './aims';
import { Book } from './book';
import { letOthersAct } from './company';
import { doSomething, type Tried } from './deeds';
import { Diary } from './diary';
import { turnOnPhone } from './phone';
import { findWayBack, goToPlace, type Place, places, switchWorkspace } from './places';
import { awaitRest } from './rest';
import { findUnseenRead, watchSightings } from './sightings';
import { noTroubles, type Troubles, troubleParties } from './trouble';

export { pressDeliberately } from './presses';
export { awaitRest } from './rest';

/**
 * After this many steps Telegram and the backend answer normally for a moment, and all activity must end. The
 * number is low because only spinners that are still in view then are found.
 */
const STEPS_PER_ROUND = 10;
/** The most steps in one place; a short run divides its steps among all places. */
const MAX_STAY = 50;
/** A short run never loses its power. */
const ROUNDS_PER_START = 20;
const COMPANY_CHANCE = 0.3;
const REST_TIMEOUT_MS = 45_000;
/** Longer than the workspace's tick, which finds what the live events have missed. */
const AGREEMENT_TIMEOUT_MS = 70_000;

export interface RestlessRun {
  /** What went wrong; empty when nothing did. The run ends at the first round with a fault. */
  faults: string[];
  stepsTaken: number;
  /** The last steps, with the program's requests about the chats that the faults name. */
  lastSteps: string[];
  /** The kinds of control that were pressed. */
  pressed: string[];
  /** How many words were written, and where. */
  written: Book['counts'];
  /** The places where the user arrived, in order. */
  visited: Place[];
  troubles: Troubles;
}

export interface RestlessOptions {
  /** The same seed makes the same choices; their results also depend on the machine's speed. */
  seed: number;
  steps: number;
  /** Starts the program again, on the same profile and world, after a power cut. */
  restart(): Promise<SandboxApp>;
}

export async function runRestlessUser(
  firstApp: SandboxApp,
  { seed, steps, restart }: RestlessOptions,
): Promise<RestlessRun> {
  let app = firstApp;
  let phone = await turnOnPhone(app.telegram);
  let readFaults = watchFaults(app);
  await watchSightings(app);
  const random = createRandom(seed);
  if (random.chance(0.5)) app.telegram.trimDrafts(); // it may or may not do so
  const companyRandom = createRandom(~seed);
  const stay = Math.min(MAX_STAY, steps / places.length);
  const roundsPerStay = Math.max(1, Math.floor(stay / STEPS_PER_ROUND));
  const tried: Tried = new Map();
  const book = new Book(app);
  const aims = new Aims();
  const troubles = noTroubles();
  const visited: Place[] = [];
  const diary = new Diary(app.telegram);
  let faults: string[] = [];
  let round = 0;
  const meanwhile = async () => {
    if (companyRandom.chance(COMPANY_CHANCE)) diary.note(await letOthersAct(app, phone, book, companyRandom));
  };
  for (; round * STEPS_PER_ROUND < steps && faults.length === 0; round++) {
    const isLeaving = round % roundsPerStay === 0;
    if (isLeaving) faults = await findWayBack(app, book);
    const calm = troubleParties(app, createRandom(random.between(0, 2 ** 31)), troubles);
    if (isLeaving) {
      const place = places[(round / roundsPerStay) % places.length]!;
      const hasArrived = await goToPlace(app, place, random);
      if (hasArrived) visited.push(place);
      diary.note(`${hasArrived ? 'go' : 'fail to go'} to ${place}`);
    }
    for (let step = 0; step < STEPS_PER_ROUND; step++) {
      diary.note(await doSomething({ app, random, tried, book, aims, meanwhile }));
      await meanwhile();
      await app.page.evaluate(() => new Promise(requestAnimationFrame));
    }
    if (round % ROUNDS_PER_START === ROUNDS_PER_START - 1) {
      faults.push(...(await readFaults()));
      book.losePower(app);
      await app.kill();
      calm();
      await phone.turnOff();
      app = await restart();
      phone = await turnOnPhone(app.telegram);
      readFaults = watchFaults(app);
      await watchSightings(app);
      await switchWorkspace(app, companyRandom);
      diary.note('lose the power, start again and open another workspace');
    }
    calm();
    faults.push(...(await awaitRest(app.page, REST_TIMEOUT_MS)));
    const differences = await awaitAgreement(app, phone, book, AGREEMENT_TIMEOUT_MS);
    faults.push(...differences, ...aims.missed(app), ...(await findUnseenRead(app, phone)));
    faults.push(...(await readFaults()));
    diary.note('come to rest');
  }
  await phone.turnOff();
  return {
    faults,
    stepsTaken: round * STEPS_PER_ROUND,
    lastSteps: diary.lastSteps(faults),
    pressed: [...tried.keys()],
    written: book.counts,
    visited,
    troubles,
  };
}
