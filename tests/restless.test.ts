import { expect, it, onTestFinished } from 'vitest';
import { runRestlessUser } from '../sandbox/restless';
import { createOutside, launchApp } from './launch';

// A long run: RESTLESS_STEPS=5000 RESTLESS_SEED=7 npm test -- restless
const steps = Number(process.env.RESTLESS_STEPS ?? 150);
const seed = Number(process.env.RESTLESS_SEED ?? 1);

it('bears a restless user while Telegram and the backend misbehave', {
  timeout: 120_000 + steps * 500,
}, async () => {
  const world = await createOutside({ world: { workspaceSizes: [40, 300, 24, 16] } });
  const app = await launchApp({ world });
  onTestFinished(async () => {
    await app.kill();
    await world.close();
  });
  await app.signIn();
  await app.page.getByRole('navigation', { name: 'Main' }).waitFor();
  const { faults, lastSteps, pressed } = await runRestlessUser(app, seed, steps);
  expect(faults, lastSteps.join('\n')).toEqual([]);
  expect(pressed.length).toBeGreaterThan(5);
});
