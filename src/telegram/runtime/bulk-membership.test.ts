/*
 * Checks bulk adding and removing of chat members against a test runtime whose clock moves only
 * when a test advances it and whose Telegram answers are scripted. A test establishes a session,
 * installs an answer for the request it expects, starts a run without awaiting it, advances the
 * clock, and then compares the result with the recorded requests. The times matter as much as the
 * counts, since pauses, flood waits and the end of a session all show in when a request was made.
 * The runtime is built anew for each test, so nothing held back in one test delays the next.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { BulkMembershipResult, MembershipProgress } from '../../shared/bulk-membership';
import { floodWaitDelayMs } from '../../shared/telegram-failures';
import { classifyTelegramError, normalizeMembershipPairs } from './bulk-membership';
import { createTestRuntime, type TestRuntime, telegramError } from './testing';

let test: TestRuntime;

beforeEach(async () => {
  test = await createTestRuntime();
});
afterEach(() => test.dispose());

/** When each user was asked to be added, in milliseconds from now. */
function watchAdditions(answer: (userId: number, attempt: number) => unknown = () => undefined) {
  // Times count from this call, so a second watch within the same test starts from 0 again.
  const begin = test.clock.now();
  const attempts: Array<[userId: number, atMs: number]> = [];
  test.telegram.answers.addChatMember = ({ user_id }) => {
    const userId = Number(user_id);
    // Counted before the push, so the first attempt for a user is 0 and a script can fail just
    // that one.
    const attempt = attempts.filter(([other]) => other === userId).length;
    attempts.push([userId, test.clock.now() - begin]);
    // A script that returns nothing stands for success, which Telegram reports as an empty list;
    // one that throws fails the request after its attempt has been recorded.
    return answer(userId, attempt) ?? { _: 'failedToAddMembers', failed_to_add_members: [] };
  };
  return attempts;
}

/**
 * Starts the run, moves the clock, and only then awaits. Awaiting first would hang, because the
 * pauses of the run end only when the clock moves. A run that needs more than `forMs` would hang
 * as well.
 */
async function add(
  request: Parameters<TestRuntime['runtime']['membership']['bulkAddUsersToChats']>[0],
  forMs = 120_000,
): Promise<BulkMembershipResult> {
  const run = test.runtime.membership.bulkAddUsersToChats(request);
  await test.clock.advance(forMs);
  return (await run) as BulkMembershipResult;
}

it('takes every user with every chat, or the given pairs, each once', () => {
  expect(normalizeMembershipPairs({ pairs: [], userIds: [1, 2], chatIds: ['8', 9] })).toEqual([
    { userId: 1, chatId: 8 },
    { userId: 1, chatId: 9 },
    { userId: 2, chatId: 8 },
    { userId: 2, chatId: 9 },
  ]);
  // The number and the string form of one pair count as the same pair. 'nobody' gives no number,
  // and the empty string is dropped although `Number('')` would be 0. User 5 and chat 6 are
  // ignored because pairs are given.
  const pairs = [
    { userId: 1, chatId: 2 },
    { userId: '1', chatId: '2' },
    { userId: 'nobody', chatId: 2 },
    { userId: '', chatId: 2 },
  ];
  expect(normalizeMembershipPairs({ pairs, userIds: [5], chatIds: [6] })).toEqual([{ userId: 1, chatId: 2 }]);
});

it.each([
  ['FLOOD_WAIT_7', 'rate_limited', 7_000],
  ['Too Many Requests: retry after 3', 'rate_limited', 3_000],
  ['FLOOD_WAIT_0', 'rate_limited', 1_000],
  ['PEER_FLOOD', 'account_restricted', null],
  ['CHAT_ADMIN_REQUIRED', 'insufficient_rights', null],
  ['USER_PRIVACY_RESTRICTED', 'privacy_restricted', null],
  ['Chat not found', 'chat_unavailable', null],
  ['USER_ID_INVALID', 'user_unavailable', null],
  ['PEER_ID_INVALID', 'unknown', null],
])('reads Telegram’s %s as %s', (message, errorCode, waitMs) => {
  // The code is 400 in every row, even for the rate limits, so only the text can tell the cases
  // apart. The last column is the wait in milliseconds, or null where waiting is not asked for; a
  // wait of 0 seconds still becomes 1,000.
  const error = telegramError(400, message);
  expect(classifyTelegramError(error).errorCode).toBe(errorCode);
  expect(floodWaitDelayMs(error)).toBe(waitMs);
});

describe('adding members', () => {
  it('answers without a client, and without pairs, at once', async () => {
    // The client is looked for before the pairs are read, so even an empty request gets the error
    // until a session is established.
    expect(await test.runtime.membership.bulkAddUsersToChats({})).toEqual({
      error: 'TDLib client not initialized',
    });
    test.establish();
    expect(await test.runtime.membership.bulkAddUsersToChats({})).toMatchObject({ total: 0, outcomes: [] });
  });

  it('spaces the additions, and does those of one chat one after another', async () => {
    test.establish();
    let underWay = 0;
    let most = 0;
    const attempts = watchAdditions(async () => {
      underWay += 1;
      most = Math.max(most, underWay);
      // Each answer takes a second, which is longer than the pause of 300 ms, so overlapping
      // requests would show in `most`.
      await new Promise<void>((resolve) => test.clock.after(1_000, resolve));
      underWay -= 1;
      return { _: 'failedToAddMembers', failed_to_add_members: [] };
    });
    // A batch size of 30 is cut to 3, which would still allow overlaps; it is the shared chat 9
    // that forces one at a time, at 0, 1,000, 2,000 and 3,000 ms.
    await add({ userIds: [1, 2, 3, 4], chatIds: [9], batchSize: 30, delayMs: 300 });
    expect([most, attempts]).toEqual([1, [1, 2, 3, 4].map((userId, index) => [userId, index * 1_000])]);

    const spread = watchAdditions();
    // With four different chats and immediate answers only the pause is left to space the
    // requests.
    await add({ pairs: [1, 2, 3, 4].map((id) => ({ userId: id, chatId: id })), delayMs: 300 });
    expect(spread.map(([, atMs]) => atMs)).toEqual([0, 300, 600, 900]);
  });

  it.each([
    [2, { succeeded: 2, failed: 0 }],
    [0, { succeeded: 1, failed: 1 }],
  ])(
    'holds back every pair of every run while Telegram wants to be left alone (%i retries)',
    async (retryLimit, counts) => {
      test.establish();
      const attempts = watchAdditions((userId, attempt) => {
        if (userId === 1 && attempt === 0) throw telegramError(429, 'FLOOD_WAIT_12');
      });
      // Left running beside the run below, to show that separate runs share one pace: user 5 goes
      // at 0 and user 1 only at 500.
      const other = test.runtime.membership.bulkAddUsersToChats({
        userIds: [5],
        chatIds: [50],
        delayMs: 500,
      });
      const pairs = [1, 2].map((id) => ({ userId: id, chatId: id }));
      const result = await add({ pairs, delayMs: 500, retryLimit });
      await other;
      expect(attempts.slice(0, 2)).toEqual([
        [5, 0],
        [1, 500],
      ]);
      // User 1 is refused at 500 ms with a wait of 12 seconds, so nothing may follow before 500 +
      // 12,000 = 12,500. With no retries user 1 is given up at once, yet user 2 still has to wait.
      expect(attempts.slice(2).every(([, atMs]) => atMs >= 12_500)).toBe(true);
      expect(result).toMatchObject(counts);
    },
  );

  it('tells who was in already, who does not let others add them, and who failed for good', async () => {
    test.establish();
    watchAdditions((userId) => {
      if (userId === 1) throw telegramError(400, 'USER_ALREADY_PARTICIPANT');
      if (userId === 2) return { failed_to_add_members: [{ user_id: 2 }] };
      if (userId === 3) throw telegramError(429, 'Too Many Requests: retry after 1');
    });
    const progress: MembershipProgress[] = [];
    const run = test.runtime.membership.bulkAddUsersToChats(
      { userIds: [1, 2, 3, 4], chatIds: [9], retryLimit: 1 },
      (step) => {
        progress.push(step);
      },
    );
    await test.clock.advance(60_000);
    expect(await run).toEqual({
      total: 4,
      succeeded: 1,
      alreadyCorrect: 1,
      alreadyParticipant: 1,
      failed: 2,
      outcomes: [
        { userId: 1, chatId: 9, status: 'already_correct' },
        expect.objectContaining({ userId: 2, status: 'failed', errorCode: 'privacy_restricted' }),
        expect.objectContaining({ userId: 3, status: 'failed', errorCode: 'rate_limited' }),
        { userId: 4, chatId: 9, status: 'succeeded' },
      ],
      failures: [
        expect.objectContaining({ userId: 2, errorCode: 'privacy_restricted' }),
        { userId: 3, chatId: 9, error: 'Telegram rate limited this request.', errorCode: 'rate_limited' },
      ],
    });
    // Users 1, 2 and 4 take one request each and user 3 takes two, the first and its single retry.
    // Progress below is still told once per pair, not per request.
    expect(test.telegram.sent('addChatMember')).toHaveLength(5);
    expect(progress.map(({ processed }) => processed)).toEqual([1, 2, 3, 4]);
  });

  it('begins nothing more once Telegram has restricted the account for spam', async () => {
    test.establish();
    const attempts = watchAdditions((userId) => {
      if (userId === 2) throw telegramError(400, 'PEER_FLOOD');
    });
    const result = await add({ userIds: [1, 2, 3, 4, 5], chatIds: [9] });
    // User 2 meets the restriction, so users 3 to 5 are never asked for, but they are still listed
    // as failed with the same code: one success and four failures.
    expect(attempts.map(([userId]) => userId)).toEqual([1, 2]);
    expect(result).toMatchObject({ total: 5, succeeded: 1, failed: 4 });
    expect(new Set(result.failures.map(({ errorCode }) => errorCode))).toEqual(
      new Set(['account_restricted']),
    );
  });

  it('begins nothing more after a sign-out, not even after a long pause', async () => {
    test.establish();
    watchAdditions((userId) => {
      if (userId === 2) throw telegramError(429, 'FLOOD_WAIT_3600');
      // Never settles, so only the run's own limit on waiting can end this pair.
      if (userId === 3) return new Promise(() => {}); // offline
    });
    const pairs = [1, 2, 3, 4, 5].map((id) => ({ userId: id, chatId: id }));
    const run = test.runtime.membership.bulkAddUsersToChats({ pairs, delayMs: 0 });
    await test.clock.advance(1_000);
    test.account.accountLifecycle.markIdentityPending('session-draining');
    // Matches the five seconds that a run grants to requests under way after the session has
    // ended; with less, the run could still be waiting for user 3.
    await test.clock.advance(5_000);
    const result = (await run) as BulkMembershipResult;
    expect(result).toMatchObject({ total: 5, succeeded: 1, failed: 4 });
    expect(new Set(result.failures.map(({ errorCode }) => errorCode))).toEqual(
      new Set(['ACCOUNT_IDENTITY_PENDING']),
    );
  });

  it('does not make the next session wait for what the last one has given up', async () => {
    test.establish();
    watchAdditions();
    const userIds = Array.from({ length: 100 }, (_, index) => index + 1);
    const run = test.runtime.membership.bulkAddUsersToChats({ userIds, chatIds: [9], delayMs: 1_000 });
    await test.clock.advance(0);
    test.account.accountLifecycle.markIdentityPending('session-draining');
    // Awaited without moving the clock, so the run has to end through the sign-out itself and not
    // by sitting out its pauses.
    await run;
    test.activate();
    // A hundred additions a second apart would take well over a minute. The new run has five
    // seconds, so the pauses of the abandoned one must no longer count.
    expect(await add({ userIds: [1], chatIds: [9] }, 5_000)).toMatchObject({ succeeded: 1 });
  });
});

it('counts a user who has left already as removed', async () => {
  test.establish();
  // User 2 is refused as not being a member, which is the state that was wanted, so the pair
  // counts as already correct and not as failed.
  test.telegram.answers.setChatMemberStatus = ({ member_id }) => {
    if ((member_id as { user_id: number }).user_id === 2) throw telegramError(400, 'USER_NOT_PARTICIPANT');
  };
  const run = test.runtime.membership.bulkRemoveUsersFromChats({ userIds: [1, 2], chatIds: [9] });
  await test.clock.advance(10_000);
  expect(await run).toMatchObject({ succeeded: 1, alreadyCorrect: 1, alreadyNotParticipant: 1, failed: 0 });
  expect(test.telegram.sent('setChatMemberStatus')[0]).toMatchObject({
    status: { _: 'chatMemberStatusLeft' },
  });
});
