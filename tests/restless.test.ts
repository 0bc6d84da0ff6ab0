/*
 * Lets a simulated user press through the real window, first deliberately and then at random, and
 * expects no faults. The seed fixes the random choices, the error of this computer's clock and
 * whether the servers answer late, so a failing run can be repeated with the same conditions. All
 * tests share one outside and one program, which `restart` may replace during the restless run.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { awaitRest, pressDeliberately, runRestlessUser } from '../sandbox/restless';
import { createRandom } from '../sandbox/world/random';
import { systemClock } from '../src/shared/concurrency';
import { HOUR_MS } from '../src/shared/time-units';
import { createOutside, launchApp, type Outside, type SandboxApp } from './launch';

// A long run: RESTLESS_STEPS=5000 RESTLESS_SEED=7 npm test -- restless
const steps = Number(process.env.RESTLESS_STEPS ?? 120);
/**
 * Seed 1 gives a clock three hours ahead and prompt answers, seed 2 a clock three hours behind and
 * late answers, seed 3 a right clock and prompt answers.
 */
const seed = Number(process.env.RESTLESS_SEED ?? 1);
// More presses: DELIBERATE_PRESSES=300 npm test -- restless -t deliberate
const presses = Number(process.env.DELIBERATE_PRESSES ?? 40);

/** How far this computer's clock is ahead of everybody else's; some are hours off. */
const clockErrorMs = [0, 3 * HOUR_MS, -3 * HOUR_MS][seed % 3]!;
/**
 * The time for everybody else: with this computer three hours ahead, the others are three hours
 * behind `Date.now()`.
 */
const now = () => Date.now() - clockErrorMs;
/** Whether Telegram and the backend answer as late as the real ones. */
const isFarAway = seed % 2 === 0;

let world: Outside;
let app: SandboxApp;

beforeAll(async () => {
  world = await createOutside({
    world: { workspaceSizes: [40, 300, 24, 16], nowMs: now() },
    telegramClock: { ...systemClock, now },
  });
  // The backend takes a difference instead of a clock, so the sign is turned to agree with `now`.
  world.backend.setClockAhead(-clockErrorMs);
  if (isFarAway) world.answerLate(seed);
  app = await launchApp({ world });
  await app.signIn();
  await app.page.locator('[data-chat-id]').first().waitFor();
}, 120_000);
afterAll(async () => {
  await app.kill();
  await world.close();
});

/**
 * Starts on the same profile and puts the new program into `app`, so that `afterAll` ends that
 * one. It does not end the previous program itself.
 */
async function restart(): Promise<SandboxApp> {
  app = await launchApp({ world, profile: app.profile });
  await app.signIn();
  await app.page.locator('[data-chat-id]').first().waitFor();
  return app;
}

it('tells a page that waits from one at rest', async () => {
  const release = app.telegram.hold('getChatHistory');
  await app.page.evaluate((id) => location.assign(`#/?chatId=${id}`), world.world.landmarks.slowModeGroup);
  await app.page.getByText(/^Loading messages/).waitFor();
  // Proves that the check can fail: while the history is held back, something must be reported as
  // unfinished. The empty lists expected elsewhere would mean little without this.
  expect(await awaitRest(app.page, 500)).not.toEqual([]);
  release();
  expect(await awaitRest(app.page, 45_000)).toEqual([]);
});

// The limit grows with the work: 40 presses give 200 seconds.
it('takes every deliberate press, also while others write and change the workspace', {
  timeout: 120_000 + presses * 2_000,
}, async () => {
  const { faults, counts } = await pressDeliberately(app, createRandom(seed), presses);
  expect(faults).toEqual([]);
  expect(counts.chats).toBeGreaterThan(0);
});

it('bears a restless user among others while Telegram and the backend misbehave', {
  timeout: 180_000 + steps * 2_000,
}, async () => {
  const { faults, lastSteps, pressed, written, troubles } = await runRestlessUser(app, {
    seed,
    steps,
    restart,
  });
  // The last steps are the message of a failure, to show what led to the fault.
  expect(faults, lastSteps.join('\n')).toEqual([]);
  // These lower bounds keep a run from passing because hardly anything was pressed, written or
  // asked.
  expect(pressed.length).toBeGreaterThan(5);
  expect((written.chat ?? 0) + (written.topic ?? 0)).toBeGreaterThan(0);
  expect(troubles.telegram.asked).toBeGreaterThan(0);
});
