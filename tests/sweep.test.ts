/*
 * Sweeps desks with seeded random presses, one test per desk, and expects no misled letter and no
 * fault from the app. Both suites share one world but launch their own app, which the tests reach
 * through `app` and `faults` only once they run.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { watchFaults } from '../sandbox/faults';
import { type Desk, desks, firstDesk, sweep } from '../sandbox/sweep';
import { createRandom } from '../sandbox/world/random';
import { createOutside, launchApp, type Outside, type SandboxApp } from './launch';

// Every control beside every text, which takes an hour: SWEEP_PRESSES=1000 npm test -- sweep
const { SWEEP_PRESSES, SWEEP_SEED = 1 } = process.env;
const presses = Number(SWEEP_PRESSES ?? 3);
const seed = Number(SWEEP_SEED);
/** A short run visits only some desks; the seed chooses them. */
const SHORT_VISITS = 10;
/**
 * Caps the time limit: 3 presses allow 195 seconds, while 1000 count as 200 and allow 1180.
 */
const MOST_PRESSES_IN_REACH = 200;

let world: Outside;
let app: SandboxApp;
let faults: () => Promise<string[]>;

beforeAll(async () => {
  world = await createOutside({ world: { workspaceSizes: [40] } });
});
afterAll(() => world.close());

function leavesTheNextLetterTo(places: Desk[]): void {
  it.each(places)(
    '$name',
    { timeout: 180_000 + Math.min(presses, MOST_PRESSES_IN_REACH) * 5_000 },
    async (desk) => {
      const { faults: misled, pressed } = await sweep(app, desk, createRandom(seed), presses);
      expect([...misled, ...(await faults())]).toEqual([]);
      // A sweep that pressed nothing would find no faults either.
      expect(pressed).not.toEqual([]);
    },
  );
}

describe('whatever the mouse presses, the next letter belongs to', () => {
  beforeAll(async () => {
    app = await launchApp({ world, browserFlags: ['--use-fake-device-for-media-stream'] });
    faults = watchFaults(app);
    await app.page.setViewportSize({ width: 1280, height: 900 });
    await app.signIn();
  });
  afterAll(() => app.kill());
  // Chosen while tests are being collected, before any app exists; the same seed gives the same
  // desks, and setting SWEEP_PRESSES to a count visits them all.
  const visited = createRandom(seed).sample(desks, SWEEP_PRESSES ? desks.length : SHORT_VISITS);
  leavesTheNextLetterTo(desks.filter((desk) => visited.includes(desk))); // in their order
});

describe('also before the first sign-in, to', () => {
  beforeAll(async () => {
    app = await launchApp({ world });
    faults = watchFaults(app);
  });
  afterAll(() => app.kill());
  leavesTheNextLetterTo([firstDesk]);
});
