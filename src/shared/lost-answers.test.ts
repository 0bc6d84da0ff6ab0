import { expect, it, vi } from 'vitest';
import { ManualClock } from './concurrency';
import { failUnlessDone } from './lost-answers';

const workspace = { id: '7' };
const lost = new Error('The connection broke');
const offline = () => Promise.reject(new Error('Offline'));
const isLost = Array<() => Promise<never>>(4).fill(offline);

it.each([
  ['what was done', [async () => workspace], workspace],
  ['what was done, once the line is back', [...isLost.slice(1), async () => workspace], workspace],
  ['the failure of what was not done', [async () => null], lost],
  ['the failure when nobody can tell', isLost, lost],
])('reports %s', async (_case, lookups, outcome) => {
  const clock = new ManualClock();
  const lookUp = vi.fn<() => Promise<object | null>>();
  for (const answer of lookups) lookUp.mockImplementationOnce(answer);
  const reported = failUnlessDone<object>(() => Promise.reject(lost), lookUp, clock).catch((error) => error);
  await clock.advance(10_000);
  expect(await reported).toBe(outcome);
  expect(lookUp).toHaveBeenCalledTimes(lookups.length);
});
