import { rmSync, writeFileSync } from 'node:fs';
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import { createStage, type Stage } from '../../sandbox/in-process';
import { Refusal } from '../../sandbox/telegram/refusal';
import {
  addOwnGroups,
  organizationId,
  plainMembers,
  type Session,
  startSession,
} from '../../sandbox/workspace-session';
import { generateWorld } from '../../sandbox/world';
import { createRandom } from '../../sandbox/world/random';
import { getDb } from '../services/sqlite';
import { ManualClock, systemClock } from '../shared/concurrency';
import type { MembershipWorkflowInput } from '../shared/membership-workflows';

const seeds = [1, 2, 3, 4];
const world = generateWorld({ workspaceSizes: [70] });
const supergroups = addOwnGroups(world, 'supergroup', 3 * seeds.length);
const basicGroups = addOwnGroups(world, 'basicGroup', seeds.length);
/** More than one chunk at the backend. */
const userIds = plainMembers(world).slice(0, 52);
const isWilling = (id: string) => !world.telegram.reluctantIds.includes(id);
const willing = userIds.filter(isWilling);
const latecomer = plainMembers(world).slice(52).find(isWilling)!;

/**
 * The jobs and Telegram's rate limit use a clock that the test
 * controls; the rest of the program uses the real one.
 */
const clock = new ManualClock(world.nowMs);
/** The shortest pause between two requests: a step never starts two. */
const STEP_MS = 500;
vi.mock('./jobs', async (original) => {
  const { BulkMembershipJobRunner } = await original<typeof import('./jobs')>();
  return {
    BulkMembershipJobRunner: class extends BulkMembershipJobRunner {
      constructor(options: ConstructorParameters<typeof BulkMembershipJobRunner>[0]) {
        super({ ...options, clock, random: () => 0 });
      }
    },
  };
});

let stage: Stage;
beforeAll(async () => {
  stage = await createStage({ world, telegramClock: { now: () => clock.now(), after: systemClock.after } });
});
afterAll(() => stage.close());

/** The program on one profile, with power cuts while requests are in progress. */
class UnsteadyProgram {
  session!: Session;
  cuts = 0;
  /** Makes the backend refuse the next request. */
  isRefusing = false;
  /** The requests that have taken effect, whether or not the program got the answer. */
  readonly done: string[] = [];
  private readonly profile = stage.newProfile();
  /** The database as the last cut left it, until the program is started again. */
  private remains: { path: string; bytes: Buffer } | null = null;

  constructor(private readonly random: ReturnType<typeof createRandom>) {}

  async start(): Promise<void> {
    this.session = await startSession(stage, this.profile);
    await this.session.open(organizationId);
  }

  /** Passes a request on, or cuts the power before or after it has taken effect. */
  async pass<Answer>(request: string, risk: number, proceed: () => Promise<Answer>): Promise<Answer> {
    if (this.remains) throw new Error('The sender is dead');
    if (this.isRefusing) {
      this.isRefusing = false;
      throw new Error('Not now');
    }
    const isCut = this.random.chance(risk);
    if (isCut && this.random.chance(0.5)) return this.cutPower();
    const answer = proceed();
    await answer.then(
      () => this.done.push(request),
      () => {}, // the program gets the refusal
    );
    return isCut ? this.cutPower() : answer;
  }

  private cutPower(): never {
    const db = getDb();
    this.cuts += 1;
    this.remains ??= { path: db.name, bytes: db.serialize() };
    throw new Error('The power is cut');
  }

  /**
   * Waits for the condition, and restarts the program after every cut, without what it wrote after the cut.
   */
  async until(condition: () => Promise<boolean> | boolean): Promise<void> {
    for (;;) {
      await vi.waitUntil(async () => this.remains || (await condition()), { interval: 2, timeout: 60_000 });
      if (!this.remains) return;
      await this.session.quit();
      const { path, bytes } = this.remains;
      for (const suffix of ['-wal', '-shm']) rmSync(path + suffix, { force: true });
      writeFileSync(path, bytes);
      this.remains = null;
      await this.start();
      await clock.advance(50); // the first pump takes up what was running
    }
  }

  /** Sends the request as a page that can't know what was saved, and retries as a user would. */
  decide(input: MembershipWorkflowInput): Promise<void> {
    return this.until(async () => {
      const { id, stage: reached } = await this.session.ask('membershipWorkflow:start', input);
      if (reached === 'needs_attention' && !this.remains)
        await this.session.ask('membershipWorkflow:retry', id);
      return reached === 'job_queued';
    });
  }

  /** Makes a decision that the backend refuses, without a retry. Returns its id. */
  async decideInVain(input: MembershipWorkflowInput): Promise<string> {
    this.isRefusing = true;
    const { id } = await this.session.ask('membershipWorkflow:start', input);
    const readStage = async () => (await this.session.ask('membershipWorkflow:get', id))?.stage;
    await vi.waitUntil(async () => (await readStage()) === 'needs_attention');
    return id;
  }

  /** Presses "Retry operation" on an old card until it has nothing more to do. */
  retryOld(id: string): Promise<void> {
    return this.until(async () => {
      const { stage: reached } = await this.session.ask('membershipWorkflow:retry', id);
      return reached === 'job_queued' || reached === 'completed';
    });
  }

  /** Changes the workspace as a colleague, in half of the cases while the program is closed. */
  async letColleague(field: string, input: object, [table, condition]: [string, string]): Promise<void> {
    const isClosed = this.random.chance(0.5);
    if (isClosed) await this.session.quit();
    await stage.backend.act(world.userId, field, { input: { organizationId, ...input } });
    if (isClosed) {
      await this.start();
      await clock.advance(50);
    }
    const remaining = `SELECT 1 FROM ${table} WHERE status = 'active' AND ${condition}`;
    await this.until(() => getDb().prepare(remaining).get() === undefined);
  }

  async work(steps: number): Promise<void> {
    const count = (condition: string) =>
      getDb().prepare(`SELECT count(*) FROM td_bulk_membership_tasks WHERE ${condition}`).pluck().get();
    for (let step = 0; step < steps && count("status = 'pending'") !== 0; step++) {
      await clock.advance(STEP_MS);
      await this.until(() => count("status = 'running'") === 0);
    }
  }
}

it.each(seeds)(
  'holds exactly what was decided after power cuts among flood waits, refusals and an upgrade (seed %i)',
  async (seed) => {
    const { backend, telegram } = stage;
    const random = createRandom(seed);
    const program = new UnsteadyProgram(random);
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
          if (!member_id) wronged.push(...named.filter((id) => unwanted.has(id)));
          const isFirst = !seen.has(people);
          seen.add(people);
          if (isFirst && random.chance(0.1)) throw new Refusal(429, 'Too Many Requests: retry after 3');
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
      await clock.advance(60_000); // resets Telegram's rate limit
    });

    const scope = { organizationId, subgroupId };
    const remove = async (userId: string) => {
      await program.decide({ ...scope, requestId: `remove ${userId}`, action: 'remove', userIds: [userId] });
      unwanted.add(userId);
    };
    await program.decide({ ...scope, requestId: 'everybody', action: 'add', userIds });
    const crew = { organizationId, subgroupId: crewId, userIds: userIds.slice(0, 30) };
    await program.decide({ ...crew, requestId: 'crew', action: 'add' });
    await program.work(random.between(0, 6));

    await program.letColleague('removeUserFromSubgroup', { subgroupId, targetUserTelegramId: ousted }, [
      'memberships',
      `entityId = '${subgroupId}' AND telegramUserId = '${ousted}'`,
    ]);
    if (!crew.userIds.includes(ousted)) unwanted.add(ousted);
    const { id: chatId } = backend.world.workspace(organizationId)!.chatByTelegramId(leaving)!;
    await program.letColleague('offboardChat', { chatId }, ['group_chats', `id = '${chatId}'`]);
    unwanted.add(leaving);
    await program.work(random.between(0, 6));

    const permission = { input: { organizationId, scope: 'SUBGROUP_DELETE' } };
    const { id: privSessionId } = (await backend.act(world.userId, 'startPrivilegedSession', permission)) as {
      id: string;
    };
    const deletion = { subgroupId: crewId, privSessionId };
    await program.letColleague('deleteSubgroup', deletion, ['subgroups', `id = '${crewId}'`]);
    unwanted.add(disbanded).add(ousted);

    await remove(removed);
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
    unwanted.delete(returned);
    await program.decide({ ...scope, requestId: 'back', action: 'add', userIds: [returned] });
    for (const id of oldIds) await program.retryOld(id);
    await program.work(random.between(0, 30));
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
    expect(userIds.filter((id) => !workspace.subgroupMemberOf(subgroupId, id)).sort()).toEqual(
      [removed, dropped, ousted].sort(),
    );

    const jobs = await ask('td:bulkMembershipJobs:list');
    expect([jobs.length, (await ask('membershipWorkflow:list')).length]).toEqual([7, 8]);
    for (const job of jobs) {
      expect(job).toMatchObject({ status: 'completed', completedTasks: job.totalTasks });
      expect(job.succeededAssignments + job.failedAssignments + job.cancelledAssignments).toBe(
        job.totalAssignments,
      );
    }
    // The person who came back is part of two decisions. A basic group itself refuses to remove somebody twice.
    const timesOf = (request: string) => program.done.filter((other) => other === request).length;
    const repeated = program.done.filter((it) => timesOf(it) > (it.includes(returned) ? 2 : 1));
    expect(repeated).toEqual([]);
    expect(program.cuts).toBeGreaterThan(0);
  },
  120_000,
);
