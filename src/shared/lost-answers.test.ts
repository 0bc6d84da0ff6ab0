import { expect, it, vi } from 'vitest';
import { ManualClock } from './concurrency';
import { failUnlessDone } from './lost-answers';

const lost = new Error('The connection broke');
const offline = () => Promise.reject(new Error('Offline'));

it.each([
  ['what was done', [async () => 'workspace 7'], 'workspace 7'],
  ['what was done, once the line is back', [offline, offline, async () => 'workspace 7'], 'workspace 7'],
  ['the failure of what was not done', [async () => null], lost],
  ['the failure when nobody can tell', [offline, offline, offline], lost],
])('reports %s', async (_case, lookups, outcome) => {
  const clock = new ManualClock();
  const lookUp = vi.fn<() => Promise<string | null>>();
  for (const answer of lookups) lookUp.mockImplementationOnce(answer);
  const reported = failUnlessDone<string>(() => Promise.reject(lost), lookUp, clock).catch((error) => error);
  await clock.advance(10_000);
  expect(await reported).toBe(outcome);
  expect(lookUp).toHaveBeenCalledTimes(lookups.length);
});
