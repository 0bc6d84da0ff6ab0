/*
 * Tests the account's session state and the draining of its background work. The lifecycle tests
 * share a fresh database and a locked lifecycle made before each test, and a listener collects the
 * published states in `heard`. The drain tests make their own controller on a clock moved by hand,
 * so time-outs pass without waiting. Several of them depend on calling a drain first and awaiting
 * it only after a task was finished or the clock advanced.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { Db } from '../../services/sqlite';
import { openTestDatabase } from '../../services/sqlite/testing';
import { ManualClock } from '../../shared/concurrency';
import {
  AccountLifecycle,
  type AccountLifecycleState,
  AccountStoreGuard,
  readMeta,
  TaskDrainController,
} from '.';

describe('the account lifecycle', () => {
  let db: Db;
  let lifecycle: AccountLifecycle;
  let heard: AccountLifecycleState[];

  beforeEach(() => {
    db = openTestDatabase();
    lifecycle = new AccountLifecycle();
    heard = [];
    lifecycle.subscribe((state) => heard.push(state));
  });

  // How to bring a new lifecycle into each state; it starts locked, so that entry does nothing.
  // The functions read the variable `lifecycle` when called, and so act on whichever instance was
  // assigned last.
  const inState: Record<string, () => void> = {
    locked: () => {},
    active: () => lifecycle.establish(db, 'sub', '1'),
    'blocked-mismatch': () => lifecycle.blockMismatch(),
    resetting: () => lifecycle.beginReset(),
    'shutting-down': () => lifecycle.beginShutdown(),
  };

  // Each row holds the starting state, then the outcome of the four steps in the order of `steps`.
  // Outcomes in capitals are error messages: from `resetting`, establish throws
  // ACCOUNT_IDENTITY_PENDING while the other three steps stay at `resetting`.
  it.each([
    ['locked', 'active', 'blocked-mismatch', 'resetting', 'shutting-down'],
    ['active', 'active', 'blocked-mismatch', 'resetting', 'shutting-down'],
    ['blocked-mismatch', 'ACCOUNT_SWITCH_REQUIRES_LOGOUT', 'blocked-mismatch', 'resetting', 'shutting-down'],
    ['resetting', 'ACCOUNT_IDENTITY_PENDING', 'resetting', 'resetting', 'resetting'],
    [
      'shutting-down',
      'ACCOUNT_IDENTITY_PENDING',
      'shutting-down',
      'ACCOUNT_RESET_UNAVAILABLE_DURING_SHUTDOWN',
      'shutting-down',
    ],
  ])('from %s: establish gives %s, a mismatch %s, a reset %s, shutdown %s', (from, ...outcomes) => {
    const steps = [
      () => lifecycle.establish(db, 'sub', '1'),
      () => lifecycle.blockMismatch(),
      () => lifecycle.beginReset(),
      () => lifecycle.beginShutdown(),
    ];
    // Each step gets a new lifecycle, because the step before may have changed the state. The
    // database stays the same, which is harmless as every establish here names the same owner.
    for (const [index, step] of steps.entries()) {
      lifecycle = new AccountLifecycle();
      inState[from]?.();
      const outcome = (() => {
        try {
          return step().state;
        } catch (error) {
          return (error as Error).message;
        }
      })();
      expect(outcome).toBe(outcomes[index]);
    }
  });

  it('publishes a change of the reason once, and never unlocks by it', () => {
    // The initial reason is identity-pending, so the first call publishes and the second finds
    // nothing changed.
    lifecycle.markIdentityPending('session-draining');
    lifecycle.markIdentityPending('session-draining');
    expect(heard).toEqual([{ state: 'locked', reason: 'session-draining' }]);
  });

  it('binds the profile to its first owner and refuses everybody else', () => {
    lifecycle.establish(db, 'sub', '1');
    expect(readMeta(db, 'account_owner_state')).toBe('verified');
    expect(lifecycle.getActiveTelegramUserId()).toBe('1');

    // A second lifecycle on the same database acts like a restarted program: it can know the first
    // owner only from the stored rows. It refuses before binding, so the stored id stays 1.
    const next = new AccountLifecycle();
    expect(() => next.establish(db, 'sub', '2')).toThrow('ACCOUNT_SWITCH_REQUIRES_LOGOUT');
    expect(next.getState()).toEqual({ state: 'blocked-mismatch' });
    expect(readMeta(db, 'account_owner_telegram_id')).toBe('1');
  });

  it('rolls a write back when the account is locked within it', () => {
    const store = new AccountStoreGuard(lifecycle);
    const write = () => store.commit(db, () => db.prepare("INSERT INTO app_meta VALUES ('x', 'y')").run());
    // The lifecycle is still locked here; the same write goes through once the owner is
    // established.
    expect(write).toThrow('ACCOUNT_IDENTITY_PENDING');
    lifecycle.establish(db, 'sub', '1');
    write();
    expect(readMeta(db, 'x')).toBe('y');
  });
});

describe('draining the account’s work', () => {
  it('aborts, stops every service it may stop, and waits for tracked tasks', async () => {
    const drain = new TaskDrainController(new ManualClock());
    const signal = drain.start();
    // The stopper rejects, yet the drain below still resolves to true.
    const stop = vi.fn(() => Promise.reject(new Error('a stopper’s failure is its own')));
    const excluded = vi.fn();
    drain.registerStopper('one', stop);
    drain.registerStopper('two', excluded);
    let finish = () => {};
    const task = drain.track(
      new Promise<void>((resolve) => {
        // The promise runs this function at once, so `finish` is the real resolver before the
        // drain begins.
        finish = resolve;
      }),
    );
    const drained = drain.stopAndDrain({ requireFullDrain: true, excludeStoppers: ['two'] });
    // Nothing is awaited since the drain was called, so this shows that the abort happens within
    // the call itself.
    expect(signal.aborted).toBe(true);
    // No new work may start while the drain is running; the last line shows that a fresh signal is
    // given once it has ended.
    expect(() => drain.start()).toThrow('ACCOUNT_IDENTITY_PENDING');
    finish();
    await task;
    expect(await drained).toBe(true);
    expect(stop).toHaveBeenCalledOnce();
    expect(excluded).not.toHaveBeenCalled();
    expect(drain.start().aborted).toBe(false);
  });

  it('gives up on a task that never ends, also for a caller who joins a drain without an end', async () => {
    const clock = new ManualClock();
    const drain = new TaskDrainController(clock);
    void drain.track(new Promise(() => {}));
    const signOut = vi.fn();
    // This caller sets no time limit, so it must go on waiting for the endless task.
    void drain.stopAndDrain({ requireFullDrain: true }).then(signOut);
    // Joins the drain already under way with a limit of its own; at 5,000 ms this caller gets
    // false, and the sign-out is still not told that the work has ended.
    const quit = drain.stopAndDrain({ timeoutMs: 5_000 });
    await clock.advance(5_000);
    expect(await quit).toBe(false);
    expect(signOut).not.toHaveBeenCalled();
  });

  it('lets a new drain begin after one that was given up', async () => {
    const clock = new ManualClock();
    const drain = new TaskDrainController(clock);
    const stop = vi.fn();
    drain.registerStopper('service', stop);
    void drain.track(new Promise(() => {}));
    for (const times of [1, 2]) {
      const drained = drain.stopAndDrain({ timeoutMs: 100 });
      await clock.advance(100);
      expect(await drained).toBe(false);
      // The count is a total: the second drain calls the stopper again instead of returning the
      // result of the first.
      expect(stop).toHaveBeenCalledTimes(times);
    }
  });

  it('keeps a stopper whose name was taken over', async () => {
    const drain = new TaskDrainController(new ManualClock());
    const later = vi.fn();
    const removeEarlier = drain.registerStopper('service', () => {});
    drain.registerStopper('service', later);
    // Removing the earlier registration must not take away the later one, though both used the
    // same name.
    removeEarlier();
    await drain.stopAndDrain();
    expect(later).toHaveBeenCalledOnce();
  });
});
