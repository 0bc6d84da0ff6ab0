/*
 * Checks that a request id stands for one run of one task: repeats share its outcome, other input
 * is refused, and old outcomes expire. The tasks count or record their runs, so a second run would
 * show. Several tests depend on the order of microtasks, as a task starts only after the call that
 * requested it has returned.
 */
import { describe, expect, it } from 'vitest';
import { IdempotentCommandRegistry } from './idempotent-commands';

/**
 * A timer fires after all pending promise callbacks, so the registry has finished its bookkeeping
 * by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve, 0));

describe('a command of the page', () => {
  it('runs once, whoever repeats its request, and never within the call', async () => {
    const registry = new IdempotentCommandRegistry();
    let runs = 0;
    const ask = () => registry.run('a', { text: 'hello' }, async () => ++runs);
    const first = ask();
    expect(runs).toBe(0);
    expect(ask()).toBe(first);
    expect(await first).toBe(1);
    expect(await ask()).toBe(1);

    const fail = () => registry.run('b', {}, () => Promise.reject(new Error(`failed ${++runs}`)));
    // `runs` was 1, so the first failure carries 2. Seeing 2 again below shows that the task did
    // not run a second time.
    await expect(fail()).rejects.toThrow('failed 2');
    await expect(fail()).rejects.toThrow('failed 2');
  });

  // Inputs are compared as JSON text: member order matters, and members that are undefined vanish.
  // Bytes are compared by the part that a view covers, not by the buffer behind it.
  it.each([
    ['members in another order', { a: 1, b: 2 }, { b: 2, a: 1 }, false],
    ['members without a value', { a: 1 }, { a: 1, b: undefined }, true],
    [
      'equal bytes',
      { bytes: new Uint8Array([1, 2]) },
      { bytes: new Uint8Array([0, 1, 2]).subarray(1) },
      true,
    ],
    ['equal bytes in a buffer', { bytes: new Uint8Array([1, 2]) }, { bytes: Buffer.from([1, 2]) }, true],
    ['another byte', { bytes: new Uint8Array([1, 2]) }, { bytes: new Uint8Array([1, 3]) }, false],
  ])('is recognised by its input: %s', async (_case, first, second, same) => {
    const registry = new IdempotentCommandRegistry();
    const outcome = registry.run('a', first, () => 'done');
    if (same) expect(registry.run('a', second, () => 'again')).toBe(outcome);
    else expect(() => registry.run('a', second, () => 'again')).toThrow('REQUEST_ID_REUSED');
    expect(await outcome).toBe('done');
  });

  it.each([
    ['', false],
    [7, false],
    ['x'.repeat(129), false],
    ['x'.repeat(128), true],
  ])('needs an id of 1 to 128 characters: %s', async (requestId, valid) => {
    const run = () => new IdempotentCommandRegistry().run(requestId, {}, () => 'done');
    // An invalid id throws within the call itself instead of giving a rejected promise.
    if (valid) expect(await run()).toBe('done');
    else expect(run).toThrow('INVALID_REQUEST_ID');
  });

  it('is forgotten after 100 later ones, but not while it runs', async () => {
    const registry = new IdempotentCommandRegistry();
    let finish = (_value: string) => {};
    const slow = registry.run(
      'slow',
      {},
      () =>
        new Promise<string>((resolve) => {
          finish = resolve;
        }),
    );
    // With `slow` this makes 102 commands. The two oldest finished ones, 0 and 1, are dropped to
    // get back to 100; `slow` is older but skipped because it is still running. So 2 is the oldest
    // finished one with an outcome.
    for (let id = 0; id < 101; id++) await registry.run(`${id}`, {}, () => id);
    await settled();
    expect(() => registry.run('0', {}, () => 'twice')).toThrow('REQUEST_RESULT_EXPIRED');
    expect(await registry.run('2', {}, () => 'twice')).toBe(2);
    finish('done');
    expect(await slow).toBe('done');
  });

  it('fails when the account changes while it runs, and may then be asked anew', async () => {
    const registry = new IdempotentCommandRegistry();
    const steps: string[] = [];
    const run = () =>
      registry.run('a', {}, async (assertCurrent) => {
        steps.push('begun');
        await settled();
        assertCurrent();
        steps.push('gone on');
      });
    const before = run();
    // Lets the task begin before the reset. Without this step it would fail before recording its
    // first `begun`.
    await Promise.resolve();
    registry.reset();
    const after = run();
    await expect(before).rejects.toThrow('ACCOUNT_CHANGED');
    await after;
    // The first run stopped at its `assertCurrent`; only the second got past it.
    expect(steps).toEqual(['begun', 'begun', 'gone on']);

    // This task never checks for itself, so the registry's own check after it ends has to reject
    // the result.
    const unheeding = registry.run('b', {}, () => settled());
    await Promise.resolve();
    registry.reset();
    await expect(unheeding).rejects.toThrow('ACCOUNT_CHANGED');
  });
});
