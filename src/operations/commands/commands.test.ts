/*
 * Tests the guarded mutations, the refreshable snapshot and the avatar form without a backend or
 * real waiting. Mutations are stubs that reject or switch the user midway, time is moved by a
 * manual clock, and `fetch` is replaced by a prepared response. The expected texts are part of
 * what is checked, since they tell apart which branch produced an error.
 */
import { describe, expect, it, vi } from 'vitest';
import { ManualClock } from '../../shared/concurrency';
import { parseUploadFields, uploadAvatarForm } from './avatar-upload';
import { runInvitationResponse, runRoleChange } from './guarded-mutations';
import { RefreshableSnapshot } from './refreshable-snapshot';

describe('a mutation for the signed-in user', () => {
  // The message says nothing useful, so the mutations can recognise the refusal only by the reason
  // in `errorInfo`.
  const refusal = (reason: string) => Object.assign(new Error('Refused'), { errorInfo: { reason } });
  // Refreshing fails by default, so a test also shows what happens when the local copy cannot be
  // updated.
  const mutation = (error: Error) => ({
    isCurrent: () => true,
    mutate: () => Promise.reject(error),
    apply: vi.fn(),
    reconcile: vi.fn(() => Promise.reject(new Error('Offline'))),
  });

  it.each([
    [(it: never) => runRoleChange(it), 'Workspace role change account context changed'],
    [(it: never) => runInvitationResponse(it), 'Invitation account context changed'],
  ])('is not applied once somebody else is signed in', async (run, message) => {
    // The user changes while the mutation is under way: the check made before a role change still
    // passes, and the one after the answer must stop `apply`.
    let isCurrent = true;
    const apply = vi.fn();
    const mutate = async () => {
      isCurrent = false;
    };
    await expect(run({ isCurrent: () => isCurrent, mutate, apply } as never)).rejects.toThrow(message);
    expect(apply).not.toHaveBeenCalled();
  });

  it.each([
    [true, 'OWNERSHIP_TRANSFER_TARGET_INELIGIBLE: Ownership can only', 1],
    [false, 'Refused', 0],
  ])(
    'refreshes the members only after a refused transfer (%s), whether or not that works',
    async (isOwnershipTransfer, message, refreshes) => {
      // In the first case the failed refresh is only logged and the specific error still appears.
      // In the second the original error passes through and `reconcile` is not called.
      const change = mutation(refusal('OWNERSHIP_TRANSFER_TARGET_INELIGIBLE'));
      await expect(runRoleChange({ ...change, isOwnershipTransfer })).rejects.toThrow(message);
      expect(change.reconcile).toHaveBeenCalledTimes(refreshes);
    },
  );

  it('does not call an invitation gone while the list of workspaces cannot be read', async () => {
    // The reason alone would mean that the invitation is gone, but the failed refresh comes first
    // and replaces that error.
    await expect(runInvitationResponse(mutation(refusal('INVITATION_NOT_PENDING')))).rejects.toThrow(
      'Invitation status could not be refreshed. Reconnect and try again.',
    );
  });
});

describe('a refreshable snapshot', () => {
  it('backs off to thirty seconds, and stops with its last watch', async () => {
    const clock = new ManualClock();
    const loads: number[] = [];
    const snapshot = new RefreshableSnapshot(async () => {
      loads.push(clock.now() / 1_000);
      throw new Error('Offline');
    }, clock);
    const observer = vi.fn();
    const unwatch = snapshot.watch(observer);
    await clock.advance(100_000);
    // The waits double from 1 to 16 seconds and then stay at 30: 15 + 16 = 31, 31 + 30 = 61, 61 +
    // 30 = 91. The next load would be due at 121, after the 100 seconds that pass here.
    expect(loads).toEqual([0, 1, 3, 7, 15, 31, 61, 91]);
    expect(observer.mock.lastCall).toMatchObject([{ refreshing: false, error: 'Offline' }]);
    unwatch();
    // The retry that was waiting for second 121 must be cancelled with the last watch.
    expect(clock.pending).toBe(0);
  });

  it('loads once more for all refreshes during a load, and shows neither that load nor one from before a reset', async () => {
    const clock = new ManualClock();
    let loads = 0;
    const snapshot = new RefreshableSnapshot(async () => ++loads, clock);
    const values: unknown[] = [];
    // Ending the only watch at once makes load 1 outdated. The next watch starts load 2, the two
    // refreshes during it share load 3, and only the value 3 may be shown.
    snapshot.watch(() => {})();
    snapshot.watch(({ value }) => values.push(value));
    snapshot.refresh();
    snapshot.refresh();
    await clock.advance(0);
    expect(values.filter(Boolean)).toEqual([3]);
  });
});

describe('the form of an avatar upload', () => {
  const fields = { key: 'k', Policy: 'p', 'X-Amz-Signature': 's' };

  it('may be encoded twice', () =>
    expect(parseUploadFields(JSON.stringify(JSON.stringify(fields)))).toEqual(fields));

  // In order: damaged JSON, no fields, the reserved name `file`, a value that is not a string, and
  // missing required fields.
  it.each(['{', null, { ...fields, file: 'x' }, { ...fields, Policy: 1 }, { key: 'k' }])(
    'is refused as %j',
    (bad) => {
      expect(() => parseUploadFields(bad)).toThrow(
        'Invalid avatar upload session. Please select the image again.',
      );
    },
  );

  // The pattern accepts one letter and up to 79 more characters, so a code of 81 is left out of
  // the message.
  it.each([
    ['<Error><Code>AccessDenied</Code></Error>', 'Avatar upload failed with status 403 (AccessDenied)'],
    [`<Code>${'A'.repeat(81)}</Code>`, 'Avatar upload failed with status 403'],
  ])("tells the store's refusal %#", async (body, message) => {
    vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(body, { status: 403 }));
    const target = { uploadUrl: 'https://store.invalid', method: 'POST', fields, objectKey: 'k' };
    // An `Error` is compared by its whole message, whereas a string would also match a part and
    // miss an appended code.
    await expect(uploadAvatarForm(target, new Uint8Array(1), 'image/png')).rejects.toThrow(
      new Error(message),
    );
  });
});
