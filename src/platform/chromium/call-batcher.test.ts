import { expect, test } from 'vitest';
import { CallBatcher } from './call-batcher';

function setUp(fullLength = 100) {
  const scripts: string[] = [];
  const pending: Array<{ resolve(value: null): void; reject(error: Error): void }> = [];
  const batcher = new CallBatcher((script) => {
    scripts.push(script);
    return new Promise((resolve, reject) => pending.push({ resolve, reject }));
  }, fullLength);
  return { scripts, pending, batcher };
}

test('sends at once to an idle page, and what came meanwhile together, after a failure too', async () => {
  const { scripts, pending, batcher } = setUp();
  for (const call of ['a()', 'b()', 'c()']) batcher.add(call);
  expect(scripts).toEqual(['a();']);

  pending[0]!.reject(new Error('Cannot find context'));
  await expect.poll(() => scripts).toEqual(['a();', 'b();c();']);
});

test('keeps the order and holds little back while the page does not answer', () => {
  const { scripts, batcher } = setUp(8);
  // With a limit of 8, `b();c();` fills the wait exactly; `d()` would make 11, so those two go out
  // although `a();` is unanswered.
  for (const call of ['a()', 'b()', 'c()', 'd()']) batcher.add(call);
  expect(scripts).toEqual(['a();', 'b();c();']);

  batcher.flush();
  // Finds nothing waiting, so no empty script may follow.
  batcher.flush();
  expect(scripts).toEqual(['a();', 'b();c();', 'd();']);
});
