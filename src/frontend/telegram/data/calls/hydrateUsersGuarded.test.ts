/*
 * Checks the order of cached and final users, the handling of repeated or unreadable input, and a
 * reset during a read.
 */
import { expect, it, vi } from 'vitest';
import { runResets } from '../../../foundation/stores';
import { scriptBridge } from '../../../foundation/testing';
import { hydrateUsersGuarded } from './hydrateUsersGuarded';

const bridge = scriptBridge();
const ada = { id: 5, first_name: 'Ada' };

it('reads each user once, and gives nothing when a sign-out comes between', async () => {
  // The second row isn't valid JSON and has to be skipped without an error.
  bridge.answer('td:getUsers', [{ rawJson: JSON.stringify(ada) }, { rawJson: '{' }]);
  bridge.answer('entity:hydrateUsers', [{ user: ada }, { user: null }]);
  const listeners = { onCached: vi.fn(), onResolved: vi.fn() };
  expect([...(await hydrateUsersGuarded(['5', 5, '', '7'], listeners))]).toEqual([
    ['5', ada],
    ['7', null],
  ]);
  expect(bridge.calls('entity:hydrateUsers')).toEqual([{ userIds: ['5', '7'] }]);

  // Not awaited yet, so the reset below comes before the answers.
  const late = hydrateUsersGuarded([5], listeners);
  runResets('cache');
  expect((await late).size).toBe(0);
  expect(listeners.onCached.mock.calls).toEqual([[new Map([['5', ada]])]]);
  // Once each for 5 and 7, both from the first call.
  expect(listeners.onResolved).toHaveBeenCalledTimes(2);
});
