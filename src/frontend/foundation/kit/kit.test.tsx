/*
 * Tests the helpers for asynchronous work by deciding exactly when each request is answered. Most
 * tests start a helper with a scripted request, change something while that request is open (a new
 * key, a reset, a second call) and only then let the answer in. What they check is which answers
 * still count and how many requests were made. Tests of time use fake timers instead, and
 * `runResets` stands for a sign-out or a dropped cache.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import { type ReactNode, StrictMode } from 'react';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { runResets } from '../stores';
import { type Deferred, deferred, scriptBridge } from '../testing';
import { ToastContext } from '../ui';
import {
  type FollowHandle,
  type FollowSource,
  follow,
  type Page,
  PagedList,
  ScopeGuard,
  useAsyncAction,
  useClock,
  useDebouncedValue,
  useFollow,
  usePagedList,
} from '.';

scriptBridge();
// Runs after a failed test as well, so fake timers can't leak into the next one.
afterEach(() => vi.useRealTimers());

/** A request whose calls the test resolves one by one. */
function requests<Value>() {
  const open: Deferred<Value>[] = [];
  const ask = vi.fn((..._args: unknown[]) => {
    open.push(deferred());
    return open.at(-1)!.promise;
  });
  // Settles the oldest open request first, so a test must give its answers in the order of the
  // calls. The async `act` lets the promise callbacks and the renders they cause finish before the
  // test goes on.
  const settle = (how: (answer: Deferred<Value>) => void) => act(async () => how(open.shift()!));
  return {
    ask,
    answer: (value: Value) => settle(({ resolve }) => resolve(value)),
    fail: (message: string) => settle(({ reject }) => reject(new Error(message))),
  };
}

it('tells an answer that its scope, its turn or its session is over', () => {
  const guard = new ScopeGuard();
  // `newer` supersedes `older` only; `plain` takes no part in turns and holds until the scope is
  // left.
  const [plain, older, newer] = [guard.begin(), guard.beginLatest(), guard.beginLatest()];
  expect([plain(), older(), newer()]).toEqual([true, false, true]);
  guard.leave();
  const next = guard.begin();
  expect([plain(), newer(), next()]).toEqual([false, false, true]);
  runResets('account');
  expect(next()).toBe(false);
});

describe('following', () => {
  function start(isNewer?: FollowSource<number>['isNewer']) {
    const reads = requests<number>();
    const seen: number[] = [];
    const unsubscribe = vi.fn();
    // Set by `subscribe`, which `follow` calls before it returns, so it is there when `start`
    // hands it out.
    let handle!: FollowHandle<number>;
    const subscribe = (given: FollowHandle<number>) => {
      handle = given;
      return unsubscribe;
    };
    const follower = follow({ subscribe, read: reads.ask, isNewer }, (value) => seen.push(value));
    return { reads, seen, handle, follower, unsubscribe };
  }

  it('answers a burst of changes during a read with one more read', async () => {
    const { reads, seen, handle } = start();
    // The first read is already open, and all five calls only set the same flag: 2 reads, not 6.
    for (let change = 0; change < 5; change++) handle.refresh();
    await reads.answer(1);
    await reads.answer(2);
    expect([seen, reads.ask.mock.calls.length]).toEqual([[1, 2], 2]);
  });

  it.each([
    ['a pushed value beats the read in flight', undefined, 9, [5]],
    ['a lower revision is dropped', (a: number, b: number) => a > b, 4, [5]],
    ['a higher revision is taken', (a: number, b: number) => a > b, 9, [5, 9]],
  ])('%s', async (_name, isNewer, answer, expected) => {
    const { reads, seen, handle } = start(isNewer);
    // Pushed while the first read is open. Without `isNewer` that read is dropped whatever it
    // brings; with it, 4 loses against the held 5 and 9 wins.
    handle.push(5);
    await reads.answer(answer);
    expect(seen).toEqual(expected);
  });

  it('never lets an older read undo a patch', async () => {
    const { reads, seen, handle } = start();
    await reads.answer(1);
    handle.refresh();
    // Shows 2 at once and marks the open read as outdated. Its answer 1 is dropped and one more
    // read follows, whose 2 is delivered although it equals the held value: hence [1, 2, 2].
    handle.patch((held) => held + 1);
    await reads.answer(1);
    await reads.answer(2);
    expect(seen).toEqual([1, 2, 2]);
  });

  it('delivers nothing after a sign-out or its disposal', async () => {
    const { reads, seen, handle, follower, unsubscribe } = start();
    runResets('account');
    // The dropped answer starts another read before the disposal; that is the one which 3 answers
    // below.
    await reads.answer(1);
    handle.refresh();
    follower.dispose();
    handle.push(2);
    await reads.answer(3);
    expect(seen).toEqual([]);
    expect(unsubscribe).toHaveBeenCalledOnce();
  });

  it('reads again what a reset has overtaken', async () => {
    const { reads, seen } = start();
    runResets('cache');
    await reads.answer(1);
    await reads.answer(2);
    expect(seen).toEqual([2]);
  });

  it("never shows one key's value under another, and keeps a value through a failure", async () => {
    const reads = requests<string>();
    // Collects every render, so even a single one that showed the value of `a` under `b` would be
    // noticed.
    const drawn = new Set<string>();
    const { result, rerender } = renderHook(
      (key) => {
        const followed = useFollow(key, { read: reads.ask });
        drawn.add(`${key}:${followed.value}`);
        return followed;
      },
      { initialProps: 'a' },
    );
    await reads.answer('of a');
    void result.current.refresh();
    rerender('b');
    expect(result.current.loading).toBe(true);
    // Goes to the refresh begun under `a`, which is older than the read of `b`.
    await reads.answer('of a, late');
    await reads.answer('of b');
    void result.current.refresh();
    await reads.fail('offline');
    expect([...drawn]).toEqual(['a:undefined', 'a:of a', 'b:undefined', 'b:of b']);
    expect(result.current).toMatchObject({ value: 'of b', error: new Error('offline'), loading: false });
  });
});

describe('a paged list', () => {
  type Row = { id: number; name?: string };
  const page = (ids: number[], nextCursor: string | null) => ({
    rows: ids.map((id) => ({ id })),
    nextCursor,
  });
  const keyOf = ({ id }: Row) => id;
  function start() {
    const pages = requests<Page<Row, string>>();
    const list = new PagedList({ readPage: pages.ask, keyOf, pageSize: 2, maxPageSize: 3 });
    void list.loadMore();
    return { pages, list, ids: () => list.getState().rows.map(keyOf) };
  }

  it('asks once at a time, lists a row once and stops at a cursor that does not advance', async () => {
    const { pages, list, ids } = start();
    void list.loadMore();
    await pages.answer(page([1, 2], 'b'));
    void list.loadMore();
    void list.loadMore();
    // Row 2 comes again and is listed once. The cursor is the one just asked with, so the list
    // ends and the next `loadMore` sends nothing.
    await pages.answer(page([2, 3], 'b'));
    await list.loadMore();
    expect(pages.ask.mock.calls).toEqual([
      [null, 2],
      ['b', 2],
    ]);
    expect([ids(), list.getState().hasMore]).toEqual([[1, 2, 3], false]);
  });

  it('reloads all it holds after the running page, in one change, keeping unchanged rows', async () => {
    const { pages, list, ids } = start();
    await pages.answer(page([1, 2], 'b'));
    void list.loadMore();
    // Waits for the open page, then has 4 rows to replace. It asks for 3, the most allowed at
    // once, and then for 2, as a request is never smaller than a page although only 1 row is
    // lacking.
    void list.reload();
    await pages.answer(page([3, 4], 'd'));
    const before = list.getState().rows;
    await pages.answer(page([0, 1, 2], 'b'));
    // Half of the reload is in, and nothing of it may show yet.
    expect(list.getState().rows).toBe(before);
    await pages.answer({ rows: [{ id: 3, name: 'new' }, { id: 4 }], nextCursor: null });
    expect(pages.ask.mock.calls.slice(2)).toEqual([
      [null, 3],
      ['b', 2],
    ]);
    expect(ids()).toEqual([0, 1, 2, 3, 4]);
    // Rows 1, 2 and 4 are still the same objects; 0 is new and 3 has changed.
    expect(
      list
        .getState()
        .rows.filter((row) => before.includes(row))
        .map(keyOf),
    ).toEqual([1, 2, 4]);
  });

  it('keeps its rows through a failure and goes on from the same cursor', async () => {
    const { pages, list, ids } = start();
    await pages.answer(page([1, 2], 'b'));
    void list.loadMore();
    await pages.fail('offline');
    expect(list.getState()).toMatchObject({ error: new Error('offline'), pending: null, hasMore: true });
    void list.loadMore();
    await pages.answer(page([3], null));
    expect([ids(), list.getState().error]).toEqual([[1, 2, 3], undefined]);
  });

  it('takes no page after a sign-out', async () => {
    const { pages, list } = start();
    runResets('account');
    await pages.answer(page([1, 2], 'b'));
    // `pending` must be cleared too, or the list would look busy for good.
    expect(list.getState()).toMatchObject({ rows: [], pending: null });
  });

  it('starts afresh with another key, whatever comes late', async () => {
    const late = deferred<Page<Row, string>>();
    const { result, rerender } = renderHook(
      (key) =>
        usePagedList(key, {
          keyOf,
          pageSize: 2,
          // Strict mode may run effects twice; one shared promise answers however many reads `a`
          // starts.
          readPage: async () => (key === 'a' ? late.promise : page([7], null)),
        }),
      { initialProps: 'a', wrapper: StrictMode },
    );
    expect(result.current.loading).toBe(true);
    rerender('b');
    await waitFor(() => expect(result.current.loaded).toBe(true));
    await act(async () => late.resolve(page([1], null)));
    expect(result.current.rows).toEqual([{ id: 7 }]);
  });
});

it('runs an action once at a time, words its failure, and forgets it with its scope', async () => {
  const saves = requests<string>();
  const onSuccess = vi.fn();
  const { result, rerender } = renderHook(
    (scope) => useAsyncAction(saves.ask, { scope, done: 'Saved', onSuccess }),
    {
      initialProps: 1,
    },
  );
  const press = () => act(() => result.current.run());
  press();
  press();
  expect([result.current.busy, saves.ask.mock.calls.length]).toEqual([true, 1]);
  await saves.fail('Too long');
  expect(result.current).toMatchObject({ busy: false, error: 'Too long' });

  press();
  // The new scope is free at once, though the old request is still open. The late answer to that
  // one must neither end the new run nor reach `onSuccess`.
  rerender(2);
  expect(result.current).toMatchObject({ busy: false, error: null });
  press();
  await saves.answer('of the first');
  expect(result.current.busy).toBe(true);
  await saves.answer('of the second');
  expect(onSuccess.mock.calls).toEqual([['of the second']]);
  expect(document.body.textContent).toBe('Saved');
});

it('reports an action by a toast once its place is left, unless nobody waits for it any more', async () => {
  const show = vi.fn();
  const wrapper = ({ children }: { children: ReactNode }) => (
    <ToastContext value={{ show, dismiss() {} }}>{children}</ToastContext>
  );
  const saves = requests<string>();
  function leave(failed?: null): void {
    const { result, unmount } = renderHook(() => useAsyncAction(saves.ask, { done: 'Saved', failed }), {
      wrapper,
    });
    act(() => result.current.run());
    // Unmounts before the answer, so that only a toast can report it. `failed: null` and a
    // sign-out each silence the failure, which leaves two toasts from four runs.
    unmount();
  }
  leave();
  await saves.answer('');
  leave();
  await saves.fail('Too long');
  leave(null);
  await saves.fail('No next page');
  leave();
  runResets('account');
  await saves.fail('Signed out');
  expect(show.mock.calls.map(([{ variant, title }]) => [variant, title])).toEqual([
    ['success', 'Saved'],
    ['error', 'Too long'],
  ]);
});

it('passes a value on once it has stood still', () => {
  vi.useFakeTimers();
  const { result, rerender } = renderHook((text) => useDebouncedValue(text), { initialProps: 'a' });
  for (const text of ['an', 'ann']) {
    rerender(text);
    // Each change restarts the wait of 160 ms: 318 ms after `an` the value is still `a`, and `an`
    // itself is never passed on.
    act(() => vi.advanceTimersByTime(159));
    expect(result.current).toBe('a');
  }
  act(() => vi.advanceTimersByTime(1));
  expect(result.current).toBe('ann');
});

it('draws what depends on the time again when that changes, and not before', async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 3, 23, 50) });
  const draw = vi.fn();
  const { unmount } = renderHook(() => draw(useClock(() => new Date().getDate())));
  await act(() => vi.advanceTimersByTimeAsync(9 * 60_000));
  // At 23:59 there has been one render only; the next comes with midnight.
  expect(draw.mock.calls).toEqual([[3]]);
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  expect(draw.mock.calls).toEqual([[3], [4]]);

  // Timers do not run while the computer sleeps for two days.
  vi.setSystemTime(new Date(2026, 2, 6, 8));
  act(() => void window.dispatchEvent(new Event('focus')));
  expect(draw).toHaveBeenLastCalledWith(6);
  unmount();
  // Counts fake timers, so it must come before the real ones return.
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});
