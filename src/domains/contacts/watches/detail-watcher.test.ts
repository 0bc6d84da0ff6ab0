/*
 * Drives a `ContactDetailWatcher` with a manual clock, a local state the tests replace at will and
 * a mocked `refresh`, so retries are tested without real waiting. The watcher reads `presentation`
 * anew through the closure given in `beforeEach`: a test changes the data first and then calls a
 * method such as `changed` to have it noticed. Snapshots of all listeners land in `pushed` in the
 * order they were sent.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { ManualClock } from '../../../shared/concurrency';
import type { ContactDetailSnapshot } from '../../../shared/contact-requests';
import { type ContactDetailPresentation, ContactDetailWatcher, type DetailSources } from './detail-watcher';

const scope = { viewerId: '1', organizationId: 'workspace', contactId: 'contact' };
const member = (telegramUserId: string) => ({
  telegramUserId,
  status: 'active',
  invitationStatus: 'accepted',
});

let clock: ManualClock;
let presentation: ContactDetailPresentation;
let watcher: ContactDetailWatcher;
let pushed: ContactDetailSnapshot[];
const refresh = vi.fn<DetailSources['refresh']>();

beforeEach(() => {
  clock = new ManualClock();
  pushed = [];
  // Stale notes that may be refreshed make the first `watch` call `refresh` at once.
  presentation = {
    members: [member('1'), member('2')],
    membersReady: true,
    notes: { payload: null, status: 'stale' },
    canRefresh: true,
    freshnessKey: 'first',
  };
  refresh.mockReset().mockRejectedValue(new Error('Offline'));
  watcher = new ContactDetailWatcher({ read: () => presentation, refresh, clock });
});

/**
 * The key names the listener, while the scope is the same for all, so 'a' and 'b' share one
 * watched contact.
 */
const watch = (key: string, visible: boolean) =>
  watcher.watch(key, scope, visible, (snapshot) => pushed.push(snapshot));

async function refreshesAfter(ms: number): Promise<number> {
  await clock.advance(ms);
  return refresh.mock.calls.length;
}

it('tries four times for all its watchers together, then shows the failure until it is asked again', async () => {
  watch('a', true);
  watch('b', false);
  const counts = [];
  // The first attempt is made at once and the others after pauses of 1, 2 and 4 seconds: 999 ms
  // still shows one call, one more millisecond the second.
  for (const ms of [999, 1, 2_000, 3_999, 1, 60_000]) counts.push(await refreshesAfter(ms));
  expect(counts).toEqual([1, 2, 3, 3, 4, 4]);
  expect(pushed.at(-1)).toMatchObject({ refreshing: false, recoveryError: 'Offline' });

  refresh.mockResolvedValue({ payload: null, status: 'stale' });
  // The hidden listener 'b' can ask as well, since the attempts belong to the contact.
  watcher.retry('b');
  expect(pushed.at(-1)).toMatchObject({ refreshing: true, recoveryError: null });
  // 1,000 + 2,000 + 4,000 ms use up the new series. The answers succeed, but the notes read
  // afterwards are still stale, which counts as a failure.
  await clock.advance(7_000);
  expect(pushed.at(-1)?.recoveryError).toBe('Contact notes remain stale');
});

it('neither retries nor shows a failure of hidden notes, until they are shown or the workspace is synced', async () => {
  watch('a', false);
  expect(await refreshesAfter(60_000)).toBe(1);
  expect(pushed.at(-1)?.recoveryError).toBeNull();
  watcher.resume();
  expect(await refreshesAfter(0)).toBe(2);
  watcher.visibility('a', true);
  expect(await refreshesAfter(0)).toBe(3);
  watcher.unwatch('a');
  // The third attempt failed while visible and left a retry timer, which the end of the watch must
  // cancel.
  expect(clock.pending).toBe(0);
});

it('disowns a refresh when the contact moves on, and when the watch ends', () => {
  // A promise that never settles keeps both refreshes running, so only `isAlive` can tell them
  // apart.
  refresh.mockReturnValue(new Promise(() => {}));
  watch('a', true);
  presentation = { ...presentation, freshnessKey: 'second' };
  watcher.changed('other workspace');
  expect(refresh).toHaveBeenCalledOnce();
  watcher.changed('workspace');
  const alive = () => refresh.mock.calls.map(([, isAlive]) => isAlive());
  expect(alive()).toEqual([false, true]);
  watcher.reset();
  expect(alive()).toEqual([false, false]);
});

it('pushes only what has changed, and loses no member while they are loaded anew', () => {
  presentation.notes = { payload: null, status: 'fresh' };
  watch('a', true);
  watcher.changed();
  presentation = { ...presentation, members: [member('3')], membersReady: false };
  watcher.changed();
  expect(pushed.map(({ members, revision }) => [revision, members.length])).toEqual([
    [1, 2],
    [2, 3],
  ]);
  expect(refresh).not.toHaveBeenCalled();
});
