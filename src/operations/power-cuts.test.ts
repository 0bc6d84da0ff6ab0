/*
 * Drives the program against a simulated Telegram and backend, cuts its power at random moments,
 * and checks that the final state matches the decisions. The first test runs once per seed through
 * additions, removals, a colleague's changes and a group upgrade, while intercepted requests are
 * refused, delayed or cut; the second cuts one step of creating a group and lets the user try
 * again. All cases share one stage and world, so each seed has its own groups and each test takes
 * back its interceptors at the end.
 */
import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import { createStage, type Stage } from '../../sandbox/in-process';
import { jobClock } from '../../sandbox/job-clock';
import { Refusal } from '../../sandbox/telegram/refusal';
import { UnsteadyProgram } from '../../sandbox/unsteady-program';
import { addOwnGroups, organizationId, plainMembers } from '../../sandbox/workspace-session';
import { generateWorld } from '../../sandbox/world';
import { createRandom } from '../../sandbox/world/random';
import { getDb } from '../services/sqlite';
import { systemClock } from '../shared/concurrency';

/**
 * A seed also picks its groups: seed 2 takes supergroups 3 to 5 and basic group 1, counted from
 * zero. The numbers must therefore run from 1 without gaps.
 */
const seeds = [1, 2, 3, 4];
const world = generateWorld({ workspaceSizes: [70] });
const supergroups = addOwnGroups(world, 'supergroup', 3 * seeds.length);
const basicGroups = addOwnGroups(world, 'basicGroup', seeds.length);
/** More than one chunk at the backend. */
const userIds = plainMembers(world).slice(0, 52);
const isWilling = (id: string) => !world.telegram.reluctantIds.includes(id);
const willing = userIds.filter(isWilling);
/**
 * Not among the 52 people of the first decision. Only an old card, retried late in the test, names
 * this person, so their arrival shows that the retry still took effect.
 */
const latecomer = plainMembers(world).slice(52).find(isWilling)!;

vi.mock('./jobs', async (original) =>
  (await import('../../sandbox/job-clock')).runByJobClock(await original()),
);
vi.mock('./workflows/job-workspaces', async (original) =>
  (await import('../../sandbox/job-clock')).askByJobClock(await original()),
);

let stage: Stage;
beforeAll(async () => {
  stage = await createStage({
    world,
    telegramClock: { now: () => jobClock.now(), after: systemClock.after },
  });
});
afterAll(() => stage.close());

/** Changes the workspace as a colleague, in half of the cases while the program is closed. */
async function letColleague(
  program: UnsteadyProgram,
  isClosed: boolean,
  [field, input]: [field: string, input: object],
  [table, condition]: [string, string],
): Promise<void> {
  if (isClosed) await program.quit();
  await stage.backend.act(world.userId, field, { input: { organizationId, ...input } });
  if (isClosed) await program.start();
  // The backend's answer does not mean that the program has heard of the change, so this waits
  // until the local copy has lost the active row.
  const remaining = `SELECT 1 FROM ${table} WHERE status = 'active' AND ${condition}`;
  await program.until(() => getDb().prepare(remaining).get() === undefined);
}

it.each(seeds)(
  'holds exactly what was decided after power cuts among flood waits, refusals and an upgrade (seed %i)',
  async (seed) => {
    const { backend, telegram } = stage;
    const random = createRandom(seed);
    const program = new UnsteadyProgram(stage, random);
    const [supergroup, leaving, disbanded] = supergroups.slice(3 * (seed - 1)) as [string, string, string];
    const basicGroup = basicGroups[seed - 1]!;
    const [unknown, removed, returned, ousted, dropped] = random.sample(willing, 5) as [
      string,
      string,
      string,
      string,
      string,
    ];
    await program.start();
    const subgroupId = await program.session.createSubgroup([supergroup, leaving, basicGroup]);
    const crewId = await program.session.createSubgroup([disbanded]);

    // Keyed by the people alone, not by the chat: the same list sent to a second group no longer
    // counts as a first attempt.
    const seen = new Set<string>();
    /**
     * Pairs of people and chats that a decision has separated, and the people who were added nevertheless.
     */
    const unwanted = new Set<string>();
    const wronged: string[] = [];
    const undos = [
      ...['AddUsersToSubgroup', 'RemoveUserFromSubgroup'].map((name) =>
        backend.answer(name, ({ variables, proceed }) =>
          program.pass(JSON.stringify(variables), 0.35, proceed),
        ),
      ),
      ...['addChatMember', 'addChatMembers', 'setChatMemberStatus'].map((method) =>
        telegram.answer(method, ({ request, proceed }) => {
          const { chat_id, user_id, user_ids, member_id } = request;
          const people = JSON.stringify(user_ids ?? [member_id ?? user_id]);
          // Only at a task's first attempt: on its last one a flood wait would rightly be final.
          const named = [String(chat_id), ...(JSON.parse(people) as unknown[]).map(String)];
          // Checks the chat and the people alike, before a failure is simulated, so an attempt to
          // add counts even if it is then refused. Requests with member_id are exempt, since
          // taking out a separated person is right.
          if (!member_id) wronged.push(...named.filter((id) => unwanted.has(id)));
          const isFirst = !seen.has(people);
          seen.add(people);
          if (isFirst && random.chance(0.1)) throw new Refusal(429, 'Too Many Requests: retry after 3');
          // Cuts are rarer here than at the backend, 0.04 against 0.35. One unknown person fails
          // the whole list, yet the final check expects the others to be in the groups.
          return program.pass(`${method} ${chat_id} ${people}`, 0.04, async () => {
            if (people.includes(unknown)) throw new Refusal(400, 'User not found');
            return proceed();
          });
        }),
      ),
    ];

    onTestFinished(async () => {
      for (const undo of undos) undo();
      await program.session.quit();
      await jobClock.advance(60_000); // resets Telegram's rate limit
    });

    const scope = { organizationId, subgroupId };
    const remove = async (userId: string) => {
      await program.decide({ ...scope, requestId: `remove ${userId}`, action: 'remove', userIds: [userId] });
      // Marked only once the decision is taken, because an addition sent before it is still
      // rightful.
      unwanted.add(userId);
    };
    await program.decide({ ...scope, requestId: 'everybody', action: 'add', userIds });
    const crew = { organizationId, subgroupId: crewId, userIds: userIds.slice(0, 30) };
    await program.decide({ ...crew, requestId: 'crew', action: 'add' });
    await program.work(random.between(0, 6));

    const isClosed = () => random.chance(0.5);
    await letColleague(
      program,
      isClosed(),
      ['removeUserFromSubgroup', { subgroupId, targetUserTelegramId: ousted }],
      ['memberships', `entityId = '${subgroupId}' AND telegramUserId = '${ousted}'`],
    );
    // The colleague took this person out of one subgroup only. Somebody among the first 30 may
    // still be added to the crew's group until the crew is deleted, and is marked after that.
    if (!crew.userIds.includes(ousted)) unwanted.add(ousted);
    const { id: chatId } = backend.world.workspace(organizationId)!.chatByTelegramId(leaving)!;
    const offboarding: [string, object] = ['offboardChat', { chatId }];
    await letColleague(program, isClosed(), offboarding, ['group_chats', `id = '${chatId}'`]);
    unwanted.add(leaving);
    await program.work(random.between(0, 6));

    const permission = { input: { organizationId, scope: 'SUBGROUP_DELETE' } };
    const { id: privSessionId } = (await backend.act(world.userId, 'startPrivilegedSession', permission)) as {
      id: string;
    };
    const deletion: [string, object] = ['deleteSubgroup', { subgroupId: crewId, privSessionId }];
    await letColleague(program, isClosed(), deletion, ['subgroups', `id = '${crewId}'`]);
    unwanted.add(disbanded).add(ousted);

    await remove(removed);
    // Both cards are decided in vain now and retried after newer decisions contradict them: one
    // would add somebody removed since, the other would remove somebody who has returned. Neither
    // may happen, but the latecomer, whom no newer decision concerns, must still be added.
    const oldCards = [
      { action: 'add', userIds: [dropped, latecomer] } as const,
      { action: 'remove', userIds: [returned] } as const,
    ];
    const oldIds: string[] = [];
    for (const card of oldCards) {
      const requestId = `in vain ${card.action}`;
      oldIds.push(await program.decideInVain({ ...scope, ...card, userIds: [...card.userIds], requestId }));
    }
    await remove(dropped);
    await remove(returned);
    await program.work(random.between(0, 6));
    // Lifted before the decision, since the addition may be sent while the decision is still being
    // taken.
    unwanted.delete(returned);
    await program.decide({ ...scope, requestId: 'back', action: 'add', userIds: [returned] });
    for (const id of oldIds) await program.retryOld(id);
    await program.work(random.between(0, 30));
    // The upgrade gives the basic group a chat with a new id, so the remaining work must reach a
    // chat that no decision named.
    const upgraded = String(telegram.as(world.userId).upgrades(basicGroup));
    await program.work(2_000);

    expect(wronged).toEqual([]);
    const { ask, newcomersOf } = program.session;
    const out = [unknown, removed, dropped, ousted];
    const inTelegram = [...willing, latecomer].filter((id) => !out.includes(id)).sort();
    for (const id of [supergroup, upgraded]) {
      // The colleague has taken somebody out of the subgroup only.
      expect((await newcomersOf(id)).filter((userId) => userId !== ousted)).toEqual(inTelegram);
    }
    const workspace = backend.world.workspace(organizationId)!;
    // Backend and Telegram differ here: people whom Telegram refuses, such as the unknown one,
    // stay in the subgroup. Only the decided removals and the colleague's take somebody out.
    expect(userIds.filter((id) => !workspace.subgroupMemberOf(subgroupId, id)).sort()).toEqual(
      [removed, dropped, ousted].sort(),
    );

    const jobs = await ask('td:bulkMembershipJobs:list');
    // The eight workflows are everybody, crew, three removals, back and the two old cards; there
    // is one job fewer.
    expect([jobs.length, (await ask('membershipWorkflow:list')).length]).toEqual([7, 8]);
    for (const job of jobs) {
      expect(job).toMatchObject({ status: 'completed', completedTasks: job.totalTasks });
      expect(job.succeededAssignments + job.failedAssignments + job.cancelledAssignments).toBe(
        job.totalAssignments,
      );
    }
    // The person who came back is part of two decisions. A basic group itself refuses to remove somebody twice.
    const timesOf = (request: string) => program.done.filter((other) => other === request).length;
    const changes = program.done.filter((request) => willing.some((id) => request.includes(id)));
    const repeated = changes.filter((it) => timesOf(it) > (it.includes(returned) ? 2 : 1));
    expect(repeated).toEqual([]);
    // Without a single cut, the checks above would prove nothing about recovery.
    expect(program.cuts).toBeGreaterThan(0);
  },
  120_000,
);

it.each(
  ['createNewSupergroupChat', 'OnboardChats', 'AddChatsToSubgroup'].flatMap((step) => [
    ['before', step],
    ['after', step],
  ]),
)('makes one group when the power was cut %s %s and the user creates it again', async (moment, step) => {
  const { backend, telegram } = stage;
  // A script in place of chance: the first answer grants the cut, the second puts it before or
  // after the request, and once the list is used up there are no more cuts.
  const decisions = [true, moment === 'before'];
  const program = new UnsteadyProgram(stage, {
    ...createRandom(1),
    chance: () => decisions.shift() ?? false,
  });
  await program.start();
  const subgroupId = await program.session.createSubgroup();
  const undo = [
    telegram.answer(step, ({ proceed }) => program.pass(step, 1, proceed)),
    backend.answer(step, ({ proceed }) => program.pass(step, 1, proceed)),
  ];
  onTestFinished(async () => {
    for (const stop of undo) stop();
    await program.session.quit();
  });

  const title = `Cut ${moment}\t${step}`; // Telegram makes a space of the tab
  // Each try has a new request id, so the program cannot recognise the repetition by it.
  const create = async () => {
    const command = { kind: 'create', organizationId, subgroupId, title } as const;
    const { error } = await program.session.ask('org:chatWorkflow', { requestId: randomUUID(), ...command });
    return error === null;
  };
  const made = async () => {
    const params = { query: title, limit: 10 };
    const found = await program.session.ask('tdlib-invoke', { method: 'searchChats', params });
    return (found as { chat_ids: number[] }).chat_ids.map(String).sort();
  };
  const placed = () =>
    backend.world
      .workspace(organizationId)!
      .active('group_chat')
      .filter((chat) => chat.subgroupId === subgroupId)
      .map(({ telegramChatId }) => telegramChatId)
      .sort();
  await program.until(create);
  expect(program.cuts).toBe(1);
  // The creation that was cut and its repetition must end in the same group.
  expect(await made()).toHaveLength(1);
  expect(placed()).toEqual(await made());

  // After a success, the same title and subgroup mean a second group; only an interrupted creation
  // is taken up again.
  await program.until(create);
  expect(await made()).toHaveLength(2);
  expect(placed()).toEqual(await made());
});
