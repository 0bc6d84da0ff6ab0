/*
 * Runs the job runner against a test database, a hand-driven clock and an imitation of Telegram,
 * and checks which requests leave, when, and what the jobs record. Each test sets the shared
 * variables that `invoke` answers from, creates jobs, advances the clock with `run`, and compares
 * `changes` and `outcome`. Nothing that waits for time proceeds until the clock is advanced. A
 * restart is played by stopping the runner and calling `startRunner`, which builds a new one on
 * the same database. `beforeEach` resets the shared variables, so a test states just what differs
 * from an account whose requests succeed.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createTestCore, type TestCore } from '../../core/testing';
import { delay } from '../../shared/concurrency';
import type { BulkMembershipJobInput } from '../../shared/membership-jobs';
import type { TelegramClient, TelegramObject } from '../../telegram/port';
import { classifyMembershipError } from './errors';
import { BulkMembershipJobRunner } from './job-runner';
import { planMembershipTasks } from './plan';
import type { JobWorkspaces } from './workspaces';

const MINUTE_MS = 60_000;
/**
 * The first two have no successor in Telegram; `invoke` reports the third as a basic group that
 * was upgraded to the fourth.
 */
const [chat, otherChat, basicGroup, supergroup] = [-1, -2, -3, -1003];
const users = (count: number) => Array.from({ length: count }, (_, index) => index + 1);

interface Change {
  action: 'add' | 'remove';
  chatId: number;
  userIds: number[];
  atMs: number;
}

/** Workspaces without any later decisions. */
const workspaces: JobWorkspaces = {
  // These answers hold nothing back: decisions are known, nobody is overruled, and no chat has a
  // replacement. Tests spread this object and replace single functions.
  isCurrent: () => true,
  isGone: () => false,
  refresh: async () => true,
  findOverruled: () => new Set(),
  findReplacement: async () => null,
};

let core: TestCore;
let jobs: BulkMembershipJobRunner;
let signedInAs: number;
/** The changes requested of Telegram, which throws, waits, or returns the users that it refuses. */
let changes: Change[];
let react: (change: Change) => void | number[] | Promise<void>;
/** The users whom Telegram's library may still get to see. */
let unseen: number[];
/** Everybody's status in every chat; empty while Telegram does not tell it. */
let standing: string;
/** The user's own status in basic groups. */
let ownStanding: string;
/** The chats' log; null for a user who may not read it. */
let log: object[] | null;
/** How long Telegram's time is on its way, in milliseconds. */
let timeDelayMs: number;
/** Where in its range each pause between two tasks lies, from 0 to 1. */
let pause: number;

/**
 * Answers the runner's questions from the shared variables. What is left over at the end is taken
 * for a change of membership, so a new kind of question needs its own branch here, or it would be
 * counted in `changes`.
 */
async function invoke(request: TelegramObject): Promise<object> {
  if (request._ === 'getMe') return { id: signedInAs };
  if (request._ === 'getChat') {
    // Just -3 gets a group id of its own; other chats share 0, for which the next branch reports
    // an active group without a successor.
    return { type: { _: 'chatTypeBasicGroup', basic_group_id: request.chat_id === basicGroup ? 3 : 0 } };
  }
  if (request._ === 'getBasicGroup') {
    // For group 3 the negated id is -3, so it is inactive and names supergroup 3 as its successor.
    // For group 0 the result is active with 0, which stands for no upgrade.
    const isActive = -Number(request.basic_group_id) !== basicGroup;
    return { is_active: isActive, status: { _: ownStanding }, upgraded_to_supergroup_id: isActive ? 0 : 3 };
  }
  if (request._ === 'createSupergroupChat') return { id: supergroup };
  if (request._ === 'getChatMember')
    return standing ? { status: { _: standing } } : refuse('CHANNEL_PRIVATE');
  if (request._ === 'getOption') {
    // The time is read after the delay, so a slow answer carries the second in which it arrives,
    // not the one in which it was asked for.
    if (timeDelayMs) await delay(core.clock, timeDelayMs);
    return { _: 'optionValueInteger', value: String(Math.floor(core.clock.now() / 1000)) };
  }
  if (request._ === 'getChatEventLog') {
    if (!log) throw new Error('CHAT_ADMIN_REQUIRED');
    return { events: log };
  }
  // A removal names its user inside member_id, an addition at the top level as user_id or
  // user_ids. That difference also tells the two actions apart below.
  const { user_id, user_ids } = (request.member_id ?? request) as { user_id: number; user_ids?: number[] };
  const change: Change = {
    action: request.member_id ? 'remove' : 'add',
    chatId: Number(request.chat_id),
    userIds: user_ids ?? [user_id],
    atMs: core.clock.now(),
  };
  // The change is recorded before `react` sees it. Therefore `changes.length === 1` inside a
  // reaction means the very first request, and refused or unanswered requests are counted too.
  changes.push(change);
  // Users returned by `react` come back as people whom Telegram did not add although the request
  // itself succeeded; a thrown error fails the request as a whole.
  return { failed_to_add_members: ((await react(change)) ?? []).map((user_id) => ({ user_id })) };
}

/**
 * Called again after `jobs.stop()`, this continues from what the database holds, because the new
 * runner shares nothing else with the old one than `core` and the variables above.
 */
function startRunner(): void {
  jobs = new BulkMembershipJobRunner({
    ...core,
    runtime: { getClient: () => ({ invoke }) as TelegramClient },
    // The callbacks read `unseen`, `core.db` and `pause` when they are called, so a test may
    // change these after the runner has started.
    findUnseen: (_, userIds) => userIds.filter((id) => unseen.includes(id)),
    getDb: () => core.db,
    random: () => pause,
  });
  jobs.setWorkspaces(workspaces);
  jobs.start();
}

// The account activated here and the one that getMe reports are both 1000; jobs wait when the two
// differ. The variables must be set before `startRunner`, since the runner may ask Telegram as
// soon as it runs.
beforeEach(async () => {
  core = await createTestCore();
  core.activate('1000');
  core.account.taskDrain.start();
  [signedInAs, changes, react, unseen] = [1000, [], () => {}, []];
  [standing, ownStanding, log, timeDelayMs] = ['chatMemberStatusMember', 'chatMemberStatusMember', null, 0];
  pause = 0;
  startRunner();
});
afterEach(() => core.dispose());

/**
 * By default a job adds user 1 to one chat. Where a test passes chatTargets, those count and the
 * default chatIds do not.
 */
const create = async (input: Partial<BulkMembershipJobInput>) =>
  (
    await jobs.create({
      organizationId: 'w',
      subgroupId: '',
      action: 'add',
      userIds: [1],
      chatIds: [chat],
      ...input,
    })
  ).jobId;
/**
 * Without an argument a minute passes, enough for the short pauses and retries here. `run(0)` lets
 * work that is due at once proceed while later turns stay in the future.
 */
const run = (ms = MINUTE_MS) => core.clock.advance(ms);
/**
 * The return type never lets this stand in a conditional expression whose other branch gives a
 * value.
 */
const refuse = (message: string): never => {
  throw new Error(message);
};
const added = (chatId: number) =>
  changes.filter((it) => it.action === 'add' && it.chatId === chatId).flatMap((it) => it.userIds);

/** Status, then succeeded, failed and cancelled assignments. */
function outcome(jobId: string) {
  const job = jobs.get(jobId)!;
  return [job.status, job.succeededAssignments, job.failedAssignments, job.cancelledAssignments];
}

/** Holds the next request until the returned function is called, which may make it fail. */
function holdNext(): (failure?: string) => void {
  // `release` does nothing until the request has arrived and replaced it, so a test has to advance
  // the clock before letting go. The returned function looks the variable up when called, not when
  // created.
  let release: (failure?: string) => void = () => {};
  react = () => {
    // Restored at once, so that just one request is held and those after it succeed.
    react = () => {};
    return new Promise<void>((resolve, reject) => {
      release = (failure) => (failure ? reject(new Error(failure)) : resolve());
    });
  };
  return (failure) => release(failure);
}

describe('planning', () => {
  // 41 users in bulk make slices of 20, 20 and 1. Chat 2 appears as a number and as a string, once
  // in bulk and once single; the two merge, single wins, and it gets 41 tasks of one user. The
  // tasks then alternate between the chats until chat 1 has no slice left.
  it('gives every chat its first slice before any its second', () => {
    const tasks = planMembershipTasks('add', users(41), [
      { chatId: 2, executionMode: 'bulk' },
      { chatId: '1', executionMode: 'bulk' },
      { chatId: '2', executionMode: 'single' },
    ]);
    expect(tasks).toHaveLength(3 + 41);
    expect(
      tasks
        .slice(0, 7)
        .map((it) => `${it.chatId}:${it.userIds.length}`)
        .join(' '),
    ).toBe('1:20 2:1 1:20 2:1 1:1 2:1 2:1');
  });

  // '12' and 12 are one person. 2 ** 53 is beyond the safe integers, '0x10' would become 16 if
  // converted by Number, and chat 0 is dropped like user 0. One request for user 12 remains.
  it('takes only Telegram ids for ids', async () => {
    await create({
      userIds: ['12', 12, 'x', '', null, true, 1.5, 2 ** 53, '0x10', 0] as never,
      chatIds: [chat, 0],
    });
    await run();
    expect(changes).toMatchObject([{ chatId: chat, userIds: [12] }]);
  });

  // The empty list at the end matters as much as the message: a refused input must not leave a
  // stored job behind.
  it.each([
    [{ action: 'ban' }, 'Invalid membership operation'],
    [{ maxDelayMs: Number.NaN }, 'Invalid membership delay'],
    [{ userIds: ['x'] }, 'At least one user and chat are required.'],
    [{ chatIds: [] }, 'At least one user and chat are required.'],
    [{ action: 'remove', userIds: [1, 2] }, 'Removal jobs support exactly one user.'],
  ])('refuses %o', async (input, message) => {
    await expect(create(input as never)).rejects.toThrow(message);
    expect(jobs.list()).toEqual([]);
  });

  // Creating, pausing and cancelling each raise `synchronous` to FULL and lower it again, which
  // makes three pairs. The `run(0)` in between sends a request and stores its progress without
  // adding a fourth.
  it('commits decisions to the disk, and progress only as the cache is', async () => {
    const pragma = vi.spyOn(core.db, 'pragma');
    const jobId = await create({ chatIds: [chat, otherChat] });
    await run(0);
    jobs.pause(jobId);
    jobs.cancel(jobId);
    expect(pragma.mock.calls.flat()).toEqual(
      Array(3).fill(['synchronous = FULL', 'synchronous = NORMAL']).flat(),
    );
  });
});

describe('pacing', () => {
  // No request is ever answered, so each keeps its place. The second job finds -1 and -2 occupied
  // by the first and goes on with -4; -5 would be the fourth at once and waits. A minDelayMs of 1
  // does not bring the distance below 500 ms.
  it('spaces the requests of all jobs on one line, three at most and one a chat', async () => {
    react = () => new Promise(() => {});
    await create({ chatIds: [-1, -2], minDelayMs: 1 });
    await create({ chatIds: [-1, -2, -4, -5] });
    await run();
    const start = changes[0]!.atMs;
    expect(changes.map((it) => [it.chatId, it.atMs - start])).toEqual([
      [-1, 0],
      [-2, 500],
      [-4, 1_000],
    ]);
  });

  // The first reading takes 700 ms, the later ones 20. Each request still leaves 20 ms after the
  // last reading for its chat, so the slow one has been read a second time rather than acted on
  // when stale.
  it('keeps that distance, and the decisions fresh, however long the workspaces take to answer', async () => {
    const answerMs = [700];
    const readAt = new Map<string, number>();
    const refresh: JobWorkspaces['refresh'] = async (_job, { chatId }) => {
      readAt.set(chatId, core.clock.now());
      await delay(core.clock, answerMs.shift() ?? 20);
      return true;
    };
    jobs.setWorkspaces({ ...workspaces, refresh });
    await create({ chatIds: [-1, -2, -4] });
    await run();
    const times = changes.map(({ atMs }) => atMs).sort((a, b) => a - b);
    const distances = times.slice(1).map((time, index) => time - times[index]!);
    expect(Math.min(...distances)).toBeGreaterThanOrEqual(500);
    expect(changes.map(({ chatId, atMs }) => atMs - readAt.get(String(chatId))!)).toEqual([20, 20, 20]);
  });

  // With pauses in the middle of their range the turns lie at 0, 1,000 and 2,000 ms. The first
  // request leaves at 300 because its reading took that long; the others leave 20 ms after their
  // own turns, not later. 300 ms is still fresh enough, hence three readings and no fourth.
  it('lets a late answer delay no other request, nor have the workspaces read again', async () => {
    pause = 0.5;
    const answerMs = [300, 20, 20];
    const refresh = vi.fn(() => delay(core.clock, answerMs.shift()!).then(() => true));
    jobs.setWorkspaces({ ...workspaces, refresh });
    await create({ chatIds: [-1, -2, -4] });
    await run();
    const start = changes[0]!.atMs - 300;
    expect(changes.map(({ atMs }) => atMs - start)).toEqual([300, 1_020, 2_020]);
    expect(refresh).toHaveBeenCalledTimes(3);
  });

  // One millisecond before the 30 seconds are over, chat -2 of the same job has not been asked,
  // while the other job is finished. Both texts hold the job back, but only FLOOD_WAIT has the
  // refused task itself repeated; after "Retry after 30" that one counts as failed.
  it.each(['FLOOD_WAIT_30', 'Retry after 30'])(
    'holds back the waiting tasks of the job, and only those, after "%s"',
    async (text) => {
      react = () => (changes.length === 1 ? refuse(text) : undefined);
      const flooded = await create({ chatIds: [-1, -2] });
      const other = await create({ chatIds: [-4] });
      await run(29_999);
      expect(changes.map(({ chatId }) => chatId)).toEqual([-1, -4]);
      expect(outcome(other)).toEqual(['completed', 1, 0, 0]);
      await run();
      expect(outcome(flooded)).toEqual(
        text.startsWith('FLOOD') ? ['completed', 2, 0, 0] : ['completed', 1, 1, 0],
      );
    },
  );

  // Resuming must not shorten what Telegram demanded. After 29 seconds there is still one request,
  // and the deadline is still 30,000 ms after it.
  it('sits out a waiting time that a pause and its end fall into', async () => {
    react = () => (changes.length === 1 ? refuse('FLOOD_WAIT_30') : undefined);
    const jobId = await create({ chatIds: [chat, otherChat] });
    await run(1_000);
    jobs.pause(jobId);
    jobs.resume(jobId);
    await run(28_000);
    expect([changes.length, jobs.get(jobId)!.pauseUntilMs - changes[0]!.atMs]).toEqual([1, 30_000]);
    await run();
    expect(outcome(jobId)).toEqual(['completed', 2, 0, 0]);
  });

  // Moving updated_at_ms together with the deadlines imitates a clock that was five hours ahead
  // when they were written: their distance from each other stays the same. At 21 seconds nothing
  // has been repeated, and by 41 seconds the job is done instead of waiting for hours.
  it('waits as long as Telegram asks, also when the clock was hours ahead before a restart', async () => {
    react = () => {
      react = () => {};
      refuse('FLOOD_WAIT_30');
    };
    const jobId = await create({});
    await run(1_000);
    jobs.stop();
    const hoursMs = 5 * 60 * MINUTE_MS;
    core.db.exec(`
      UPDATE td_bulk_membership_jobs SET pause_until_ms = pause_until_ms + ${hoursMs}, updated_at_ms = updated_at_ms + ${hoursMs};
      UPDATE td_bulk_membership_tasks SET next_attempt_at_ms = next_attempt_at_ms + ${hoursMs};`);
    startRunner();
    await run(20_000);
    expect(changes).toHaveLength(1);
    await run(20_000);
    expect(outcome(jobId)).toEqual(['completed', 1, 0, 0]);
  });

  // One refusal holds three jobs: the one that met it, one that was waiting, and one created
  // later. Neither retrying failures nor a restart gets round that, while a removal passes.
  // Resuming one job frees new additions as well, but the earlier two stay paused until each is
  // resumed; the first then completes its 30 users in 2 chats, 60 assignments.
  it('stops every addition, new ones too, once the account is restricted, until the user lets one go on', async () => {
    react = ({ action }) => (action === 'add' ? refuse('PEER_FLOOD') : undefined);
    const earlier = [await create({ userIds: users(30), chatIds: [chat, otherChat] }), await create({})];
    await run();
    const later = await create({ chatIds: [-4] });
    jobs.retryFailures(earlier[0]!);
    jobs.stop();
    startRunner();
    await run();
    expect(changes).toHaveLength(1);
    const removal = await create({ action: 'remove' });
    await run();
    expect(outcome(removal)).toEqual(['completed', 1, 0, 0]);
    for (const jobId of [...earlier, later]) {
      expect(jobs.get(jobId)).toMatchObject({ status: 'paused', holdReason: 'account_restricted' });
    }
    react = () => {};
    jobs.resume(later);
    const afterwards = await create({ chatIds: [-5] });
    await run();
    expect([later, afterwards, ...earlier].map((jobId) => outcome(jobId)[0])).toEqual([
      'completed',
      'completed',
      'paused',
      'paused',
    ]);
    jobs.resume(earlier[0]!);
    await run();
    expect(outcome(earlier[0]!)).toEqual(['completed', 60, 0, 0]);
  });

  // The status has to say that the user is absent. With the default "member", the check after a
  // timeout would take the addition for done and there would be no second attempt.
  it('gives a transient failure three attempts', async () => {
    react = () => refuse('Request timeout');
    standing = 'chatMemberStatusLeft';
    const jobId = await create({});
    await run();
    expect(changes[2]!.atMs - changes[1]!.atMs).toBeGreaterThanOrEqual(1_000);
    expect(jobs.report(jobId).items).toMatchObject([
      { status: 'failed', attemptCount: 3, errorMessage: 'Request timeout' },
    ]);
  });

  // The slices are 1 to 20 and 21 to 22. Without 2, 3 and 22 they shrink to 18 and 1 users, which
  // in two chats makes 4 requests and 38 assignments. Those held back follow in their own
  // requests, 4 more assignments for [2, 3] and 2 for [22], up to 44. The job meanwhile stays
  // running and shows the reason of its waiting tasks.
  it('lets only those wait whom Telegram has yet to see on this device', async () => {
    unseen = [2, 3, 22];
    const jobId = await create({ userIds: users(22), chatIds: [chat, otherChat] });
    await run();
    expect(added(chat)).toEqual(users(22).filter((id) => !unseen.includes(id)));
    expect([changes.length, outcome(jobId)]).toEqual([4, ['running', 38, 0, 0]]);
    expect(jobs.get(jobId)?.holdReason).toBe('people_unseen');
    unseen = [];
    await run(10_000);
    expect(jobs.get(jobId)?.holdReason).toBeNull();
    expect(changes.slice(4).map(({ userIds }) => userIds)).toEqual([[2, 3], [2, 3], [22], [22]]);
    expect(outcome(jobId)).toEqual(['completed', 44, 0, 0]);
  });

  // A runner that polled would ask whether the account is active, so the spy on that question
  // reveals needless wake-ups. The second job shows that a sleeping runner is still woken by new
  // work.
  it('does not wake while there is nothing to do', async () => {
    const jobId = await create({});
    await run();
    expect(outcome(jobId)).toEqual(['completed', 1, 0, 0]);
    const looks = vi.spyOn(core.account.accountLifecycle, 'isAccountActive');
    await run(30 * MINUTE_MS);
    expect(looks).not.toHaveBeenCalled();
    const next = await create({});
    await run();
    expect(outcome(next)).toEqual(['completed', 1, 0, 0]);
  });

  // After `run(0)` the first request is done and the second chat's turn lies ahead. The pause has
  // to be checked again when that turn comes, or the request would leave all the same.
  it('starts nothing while paused, not even a task whose turn was reserved', async () => {
    const jobId = await create({ chatIds: [chat, otherChat] });
    await run(0);
    jobs.pause(jobId);
    await run();
    expect(outcome(jobId)).toEqual(['paused', 1, 0, 0]);
    jobs.resume(jobId);
    await run();
    expect(outcome(jobId)).toEqual(['completed', 2, 0, 0]);
  });

  // A cancelled job is complete only when its outstanding request is settled. An answer counts as
  // it is; after a network failure the member's status decides, so "Left" makes both assignments
  // cancelled and "Member" records one as succeeded. The second chat is never asked.
  it.each([
    [undefined, 'Left', ['cancelled', 1, 0, 1]],
    ['NETWORK', 'Left', ['cancelled', 0, 0, 2]],
    ['NETWORK', 'Member', ['cancelled', 1, 0, 1]],
  ])(
    'records what became (%s, %s) of the request that a cancelled job had sent, and is finished then',
    async (failure, status, expected) => {
      standing = `chatMemberStatus${status}`;
      const release = holdNext();
      const jobId = await create({ chatIds: [chat, otherChat] });
      await run(0);
      jobs.cancel(jobId);
      expect(jobs.get(jobId)?.completedAtMs).toBeNull();
      release(failure);
      await run();
      expect([outcome(jobId), changes.length]).toEqual([expected, 1]);
      expect(jobs.get(jobId)?.completedAtMs).not.toBeNull();
    },
  );
});

describe('refusals', () => {
  // The refusal of one person fails the whole slice, so 1 request for 20 people is followed by 20
  // for one each. Only user 7 fails then, or nobody where the refusal says that user 7 is a member
  // already.
  it.each([
    ['User not found', ['completed', 19, 1, 0]],
    ['USER_ALREADY_PARTICIPANT', ['completed', 20, 0, 0]],
  ])('sends a slice one by one after "%s"', async (text, expected) => {
    react = ({ userIds }) => (userIds.includes(7) ? refuse(text) : undefined);
    const jobId = await create({ userIds: users(20) });
    await run();
    expect(changes.map(({ userIds }) => userIds)).toEqual([users(20), ...users(20).map((id) => [id])]);
    expect(outcome(jobId)).toEqual(expected);
  });

  // Chat -1 refuses 2 of its 5 users, and the two unusable chats count 5 failures each: 12 of 15.
  // The code of chat -8 rules out a retry, so 2 + 5 = 7 remain. After the retry 3 + 2 + 5 = 10
  // have succeeded.
  it('retries only the people who failed, and only where that can help', async () => {
    react = () => [2, 3];
    const unusable = (chatId: number, errorCode: string) => ({ chatId, errorCode, errorMessage: 'No' });
    const chatFailures = [unusable(-8, 'legacy_repair_deferred'), unusable(-9, 'upgrade_mapping_unresolved')];
    const jobId = await create({ userIds: users(5), chatFailures });
    await run();
    expect(jobs.get(jobId)).toMatchObject({
      totalAssignments: 15,
      failedAssignments: 12,
      retryableFailedAssignments: 7,
    });
    react = () => {};
    jobs.retryFailures(jobId);
    await run();
    expect([added(chat).slice(5), added(-8), added(-9)]).toEqual([[2, 3], [], users(5)]);
    expect(outcome(jobId)).toEqual(['completed', 10, 5, 0]);
    // The attempts start over with a retry: chat -1 shows 1 although it was asked twice, and chat
    // -8 shows 0 because it was not asked at all.
    expect(jobs.report(jobId).items.map(({ attemptCount }) => attemptCount)).toEqual([1, 0, 1]);
    const told = core.page.received('td:bulkMembershipJobsChanged').length;
    // Only failures that cannot be retried are left, so a second call changes nothing and the page
    // must not be told of a change.
    jobs.retryFailures(jobId);
    expect(core.page.received('td:bulkMembershipJobsChanged')).toHaveLength(told);
  });

  // The first request is refused as a whole for user 2, then the five are asked for singly. All
  // four refusals stay retryable because their cause can pass: here users 2 and 3 succeed the
  // second time, 4 and 5 fail again.
  it('asks again for everybody whom Telegram has refused', async () => {
    const refusals: Record<number, string> = {
      2: 'USER_NOT_MUTUAL_CONTACT',
      3: 'USER_KICKED',
      4: 'USER_CHANNELS_TOO_MUCH',
      5: 'USERS_TOO_MUCH',
    };
    react = ({ userIds }) => {
      const refused = userIds.find((id) => refusals[id]);
      if (refused) refuse(refusals[refused]!);
    };
    const jobId = await create({ userIds: users(5) });
    await run();
    expect(jobs.get(jobId)).toMatchObject({ failedAssignments: 4, retryableFailedAssignments: 4 });
    delete refusals[2]; // a mutual contact now
    delete refusals[3]; // the ban is lifted
    jobs.retryFailures(jobId);
    await run();
    expect(outcome(jobId)).toEqual(['completed', 3, 2, 0]);
  });

  // Both jobs end up at the successor -1003. The second job names the old group and the new one,
  // so following the upgrade would add user 3 twice; one of its assignments is cancelled instead,
  // and each user arrives once.
  it.each(['Chat not found', 'Chat is deactivated'])(
    'follows an upgraded group after "%s", doing nothing twice',
    async (text) => {
      react = ({ chatId }) => (chatId === basicGroup ? refuse(text) : undefined);
      const alone = await create({
        userIds: [1, 2],
        chatTargets: [{ chatId: basicGroup, executionMode: 'single' }],
      });
      const both = await create({ userIds: [3], chatIds: [basicGroup, supergroup] });
      await run();
      expect(added(supergroup).sort()).toEqual([1, 2, 3]);
      expect([outcome(alone), outcome(both)]).toEqual([
        ['completed', 2, 0, 0],
        ['completed', 1, 0, 1],
      ]);
    },
  );

  // Telegram reports neither group as upgraded, so the workspace is the last source. It knows a
  // replacement for the first chat, whose task succeeds there; the second has none and fails.
  it('asks the workspace for a chat that Telegram knows no successor of', async () => {
    react = ({ chatId }) => (chatId === supergroup ? undefined : refuse('Chat not found'));
    jobs.setWorkspaces({
      ...workspaces,
      // The id arrives as a string, hence the conversion of the numeric constant.
      findReplacement: async (_workspace, chatId) => (chatId === String(chat) ? String(supergroup) : null),
    });
    const jobId = await create({ chatIds: [chat, otherChat] });
    await run();
    expect(outcome(jobId)).toEqual(['completed', 1, 1, 0]);
  });

  // An error without a text of its own, like the last one, falls back to the general code. The
  // message must not mention a retry, as this classification is shown where none follows by
  // itself.
  it.each([
    ['USER_PRIVACY_RESTRICTED', 'privacy_restricted'],
    ['CHAT_ADMIN_REQUIRED', 'insufficient_rights'],
    ['Have no access to the chat', 'chat_unavailable'],
    ['USER_ID_INVALID', 'user_unavailable'],
    ['FLOOD_WAIT_3', 'rate_limited'],
    ['PEER_FLOOD', 'account_restricted'],
    ['TDLIB_NOT_AUTHORIZED', 'telegram_error'],
  ])('reports "%s" as %s, without promising a retry', (text, code) => {
    expect(classifyMembershipError(new Error(text))).toEqual({
      code,
      message: expect.not.stringContaining('retry'),
    });
  });
});

describe('the workspaces decide before every request', () => {
  /** From now on the workspaces want these users neither added nor removed. */
  const overrule = (...userIds: number[]) =>
    jobs.setWorkspaces({ ...workspaces, findOverruled: () => new Set(userIds) });

  // While the decisions are unknown nothing is sent and the job names that as its reason. Then
  // user 2 is overruled in the first chat and all three in the second, so 2 assignments succeed
  // and 1 + 3 = 4 are cancelled rather than failed.
  it('and a job waits until their decisions are known', async () => {
    jobs.setWorkspaces({ ...workspaces, isCurrent: () => false });
    const addition = await create({ userIds: users(3), chatIds: [chat, otherChat] });
    await run();
    expect([changes, jobs.get(addition)?.holdReason]).toEqual([[], 'workspace_unknown']);
    const findOverruled: JobWorkspaces['findOverruled'] = (_job, task) =>
      new Set(task.chatId === String(chat) ? [2] : task.userIds);
    jobs.setWorkspaces({ ...workspaces, findOverruled });
    await run();
    expect([added(chat), added(otherChat), jobs.get(addition)?.holdReason]).toEqual([[1, 3], [], null]);
    expect(outcome(addition)).toEqual(['completed', 2, 0, 4]);
  });

  // The first request is held and the second chat's turn has not come, so the change to running is
  // the one thing to tell.
  it('and the page hears once that a job has begun', async () => {
    holdNext();
    const jobId = await create({ chatIds: [chat, otherChat] });
    const told = core.page.received('td:bulkMembershipJobsChanged').length;
    await run(0);
    expect(jobs.get(jobId)?.status).toBe('running');
    expect(core.page.received('td:bulkMembershipJobsChanged')).toHaveLength(told + 1);
  });

  // The decision changes during the refresh. The overruled users therefore have to be looked up
  // after it has finished; a set read before would let the removal go out.
  it('also when a decision comes while they are being asked', async () => {
    let overruled = new Set<number>();
    const refresh = async () => {
      overruled = new Set([1]);
      return true;
    };
    jobs.setWorkspaces({ ...workspaces, refresh, findOverruled: () => overruled });
    const removal = await create({ action: 'remove' });
    await run();
    expect([changes, outcome(removal)]).toEqual([[], ['completed', 0, 0, 1]]);
  });

  // User 1 is overruled while the request is on its way. If it succeeds, both count as added. If
  // it fails, whether by timeout or refusal, the repetition names user 2 alone and user 1 counts
  // as cancelled, also when the user asks for the retry.
  it.each([
    [undefined, ['add 1,2'], ['completed', 2, 0, 0]],
    ['TIMEOUT', ['add 1,2', 'add 2'], ['completed', 1, 0, 1]],
    ['CHAT_WRITE_FORBIDDEN', ['add 1,2', 'add 2'], ['completed', 1, 0, 1]],
  ])('and again after a request that has ended with %s', async (failure, requests, expected) => {
    const release = holdNext();
    standing = 'chatMemberStatusLeft';
    const addition = await create({ userIds: [1, 2] });
    await run(0);
    overrule(1);
    release(failure);
    await run();
    jobs.retryFailures(addition);
    await run();
    expect(changes.map((it) => `${it.action} ${it.userIds}`)).toEqual(requests);
    expect(outcome(addition)).toEqual(expected);
  });
});

describe('nothing is done twice, or for nothing', () => {
  // Ids below -1,000,000,000,000 belong to supergroups and channels, so the factor turns -1003
  // into one of that form; -1 has the form of a basic group. The goal is already reached in these
  // cases, so the removal succeeds without a request.
  it.each([
    ['chatMemberStatusBanned', supergroup * 1e10],
    ['chatMemberStatusLeft', supergroup * 1e10],
    ['chatMemberStatusLeft', chat],
  ])(
    'and nobody is "removed" whose status is %s in %i: that may lift a ban, or need a right that the user lacks',
    async (status, chatId) => {
      standing = status;
      const removal = await create({ action: 'remove', chatIds: [chatId] });
      await run();
      expect([changes, outcome(removal)]).toEqual([[], ['completed', 1, 0, 0]]);
    },
  );

  // "Left" is not believed where the group may simply be out of sight: the first was upgraded, and
  // in the second the user is no member any more. Both are asked. The first refusal leads to the
  // supergroup, where the member is found and removed; the second stands as a failure.
  it('but a basic group that only seems to be empty is asked', async () => {
    standing = 'chatMemberStatusLeft';
    react = ({ chatId }) => {
      standing = 'chatMemberStatusMember'; // as the supergroup tells
      if (chatId === basicGroup) refuse('Chat is deactivated');
    };
    const fromUpgraded = await create({ action: 'remove', chatIds: [basicGroup] });
    await run();
    [standing, ownStanding] = ['chatMemberStatusLeft', 'chatMemberStatusLeft'];
    react = () => refuse('Have no access to the chat');
    const fromLeft = await create({ action: 'remove', chatIds: [chat] });
    await run();
    expect(changes.map(({ chatId }) => chatId)).toEqual([basicGroup, supergroup, chat]);
    expect([outcome(fromUpgraded), outcome(fromLeft)]).toEqual([
      ['completed', 1, 0, 0],
      ['completed', 0, 1, 0],
    ]);
  });

  // The log counts in whole seconds, so the age is taken from the current second.
  const invited = (user_id: number, ageS: number) => ({
    date: Math.floor(core.clock.now() / 1000) - ageS,
    action: { _: 'chatEventMemberInvited', user_id },
  });
  // User 1's entry is 10 seconds old, as old as the request, and proves that it worked. User 2's
  // is 15 minutes old and proves nothing, so 2 is sent again: once lost, once told to wait, once
  // successful. Without a log the status decides, and as both are members nothing is repeated.
  it.each([
    ['the log has one of them, who may have left again', () => [invited(1, 10), invited(2, 900)], [2, 2, 2]],
    ['there is no log, and both are members', () => null, []],
  ])('after a lost answer, when %s', async (_case, readLog, repeated) => {
    holdNext();
    const addition = await create({ userIds: [1, 2] });
    await run(10_000);
    jobs.stop();
    log = readLog();
    react = () => new Promise(() => {}); // and the next one is lost as well
    startRunner();
    await run(2_000);
    jobs.stop();
    react = () => {
      react = () => {};
      refuse('FLOOD_WAIT_1');
    };
    startRunner();
    await run();
    expect(changes.slice(1).flatMap(({ userIds }) => userIds)).toEqual(repeated);
    expect(outcome(addition)).toEqual(['completed', 2, 0, 0]);
  });

  // The log entry bears the very second of the request. The time that Telegram tells arrives two
  // seconds late, and if that delay were taken for a difference between the clocks, the entry
  // could seem older than the request and user 1 would be added again.
  it('after a lost answer, when Telegram is slow to tell the time by which its log is read', async () => {
    holdNext();
    const addition = await create({});
    await run(10_000);
    jobs.stop();
    log = [{ ...invited(1, 0), date: Math.floor(changes[0]!.atMs / 1000) }];
    timeDelayMs = 2_000;
    startRunner();
    await run();
    expect([changes.length, outcome(addition)]).toEqual([1, ['completed', 1, 0, 0]]);
  });
});

describe('a request whose answer is lost', () => {
  // The last value is the number of assignments that count as done: an addition is done if the
  // person is a member, a removal if the person has left.
  const cases = [
    ['add', 'Member', 1],
    ['add', 'Left', 0],
    ['remove', 'Left', 1],
    ['remove', 'Member', 0],
  ] as const;

  // The request leaves while the status is still "member", because a removal would not be sent for
  // somebody who has left already. The status of the case applies only after the stop. The restart
  // then looks without asking for a change again, and what was not done counts as cancelled,
  // including the second chat.
  it.each(cases)('is looked up after a restart also when its job was cancelled (%s, %s)', async (...it) => {
    const [action, status, done] = it;
    holdNext();
    const jobId = await create({ action, chatIds: [chat, otherChat] });
    await run(0);
    jobs.cancel(jobId);
    jobs.stop();
    const before = changes.length;
    standing = `chatMemberStatus${status}`;
    startRunner();
    await run();
    expect([outcome(jobId), changes.length]).toEqual([['cancelled', done, 0, 2 - done], before]);
    expect(jobs.get(jobId)?.completedAtMs).not.toBeNull();
  });

  // The status starts as the opposite of success, so the first two timeouts lead to another
  // attempt. It changes during the third request, the last one allowed: that outcome too must be
  // looked up before the task is called failed.
  it.each(cases)('is looked up also at the last attempt (%s, %s)', async (action, status, done) => {
    standing = `chatMemberStatus${action === 'add' ? 'Left' : 'Member'}`;
    react = () => {
      if (changes.length === 3) standing = `chatMemberStatus${status}`;
      refuse('Request timeout');
    };
    const jobId = await create({ action });
    await run();
    expect([outcome(jobId), changes.length]).toEqual([['completed', done, 1 - done, 0], 3]);
  });
});

// Two ways lead here: the third timeout, and a cancelled job whose request was cut off by a
// restart. An empty status makes the question about the member fail, so neither success nor
// failure can be claimed. The second task is recorded as failed even though its job remains
// cancelled.
it('says that it is not known what became of a request if Telegram does not tell that either', async () => {
  react = () => {
    if (changes.length === 3) standing = '';
    refuse('Request timeout');
  };
  standing = 'chatMemberStatusLeft';
  const exhausted = await create({});
  await run();
  holdNext();
  const cancelled = await create({ chatIds: [otherChat] });
  await run(0);
  jobs.cancel(cancelled);
  jobs.stop();
  startRunner();
  await run();
  for (const jobId of [exhausted, cancelled]) {
    const [task] = jobs.report(jobId).items;
    expect(task).toMatchObject({ status: 'failed', failedUsers: [{ errorCode: 'outcome_unknown' }] });
  }
  expect([outcome(exhausted)[0], outcome(cancelled)[0]]).toEqual(['completed', 'cancelled']);
});

describe('across runs', () => {
  // The answer arrives when the account may no longer be written to, so it is not recorded. The
  // same runner is started again after the account is back and takes the task up a second time,
  // which the attempt count shows.
  it('takes up a task whose answer came after the account was locked', async () => {
    const release = holdNext();
    const jobId = await create({});
    await run(0);
    core.account.accountLifecycle.markIdentityPending();
    jobs.stop();
    release();
    await run();
    core.activate('1000');
    jobs.start();
    await run();
    expect(jobs.report(jobId).items).toMatchObject([{ status: 'completed', attemptCount: 2 }]);
  });

  // The clock does not move after the creation, so the job is still open when account 2000 signs
  // in. It waits without being polled for ten minutes and completes once account 1000 is back.
  it('lets a job wait for the account that began it', async () => {
    const jobId = await create({});
    for (const [accountId, status] of [
      [2000, 'waiting_auth'],
      [1000, 'completed'],
    ] as const) {
      jobs.stop();
      signedInAs = accountId;
      startRunner();
      await run(1_000);
      expect(jobs.get(jobId)?.status).toBe(status);
      const looks = vi.spyOn(core.account.accountLifecycle, 'isAccountActive');
      await run(10 * MINUTE_MS);
      expect(looks).not.toHaveBeenCalled();
      looks.mockRestore();
    }
  });

  // The age runs from the last update, here set to 31 and 29 days ago. Starting the runner clears
  // up, and reading the task table shows that the tasks have gone with their job.
  it('forgets a finished job with its tasks after thirty days', async () => {
    const [old, recent] = [await create({}), await create({})];
    await run(2_000);
    const age = core.db.prepare(
      'UPDATE td_bulk_membership_jobs SET updated_at_ms = updated_at_ms - ? WHERE job_id = ?',
    );
    age.run(31 * 24 * 60 * MINUTE_MS, old);
    age.run(29 * 24 * 60 * MINUTE_MS, recent);
    jobs.stop();
    startRunner();
    await run(50);
    expect(core.db.prepare('SELECT job_id FROM td_bulk_membership_tasks').pluck().all()).toEqual([recent]);
  });
});

// Chat -1 refuses all three users and has no title; chat -2 succeeds and has one. " ada " is
// trimmed and matches regardless of case, "üNÏ" needs folding beyond ASCII, which LIKE in SQLite
// does not do by itself, and "%" must match only the literal sign. The last search is empty
// because the chat with that sign has no failures.
it('reports page by page, and finds failures by the names of chats and people', async () => {
  core.db.exec(`INSERT INTO td_chats (chat_id, title) VALUES ('-2', 'Ünïcode 100%');
    INSERT INTO td_users (user_id, first_name, username) VALUES ('1', 'Ada', NULL), ('2', '', 'bo')`);
  react = ({ chatId }) => (chatId === chat ? [1, 2, 3] : undefined);
  const jobId = await create({ userIds: users(3), chatIds: [chat, otherChat] });
  await run();
  const found = (failuresOnly: boolean, search?: string) =>
    jobs.report(jobId, 0, 10, failuresOnly, search).items.map(({ chatId }) => Number(chatId));
  expect([
    found(true),
    found(false, ' ada '),
    found(false, 'üNÏ'),
    found(false, '%'),
    found(true, '%'),
  ]).toEqual([[chat], [chat], [otherChat], [otherChat], []]);
  const first = jobs.report(jobId, 0, 1);
  expect(first).toMatchObject({ total: 2, nextOffset: 1 });
  // User 1 has a name, user 2 only a username, and user 3 no row at all and so no label.
  expect(first.items[0]?.failedUsers.map(({ userLabel }) => userLabel)).toEqual(['Ada', '@bo', undefined]);
  expect(jobs.report(jobId, 1, 1)).toMatchObject({
    items: [{ chatTitle: 'Ünïcode 100%' }],
    nextOffset: null,
  });

  jobs.dismiss(jobId);
  // One user per request makes 201 tasks, one more than the largest page, so a limit of 500 is cut
  // to 200. The dismissed job is missing from the list.
  const large = await create({
    userIds: users(201),
    chatTargets: [{ chatId: chat, executionMode: 'single' }],
  });
  expect(jobs.list().map((job) => job.jobId)).toEqual([large]);
  expect(jobs.report(large, 0, 500).items).toHaveLength(200);
});
