/*
 * Plays membership decisions and group creation against a staged backend and a staged Telegram,
 * with lost answers, refusals and restarts, and checks who ends up in which chat. The seeded tests
 * draw random events; `Decisions` keeps its own record of what was decided and derives from it
 * what the workspaces and chats must look like once the work is done. The other tests script
 * single situations. All share one stage, one world and one pool of groups: seeded runs of the
 * first test take groups from the front, later tests from the end, and whatever a test breaks must
 * be restored for the next.
 */
import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest';
import { createStage, type Stage } from '../../sandbox/in-process';
import { jobClock } from '../../sandbox/job-clock';
import { Refusal } from '../../sandbox/telegram/refusal';
import { UnsteadyProgram } from '../../sandbox/unsteady-program';
import { addOwnGroups, plainMembers } from '../../sandbox/workspace-session';
import { generateWorld } from '../../sandbox/world';
import { createRandom } from '../../sandbox/world/random';
import { getDb } from '../services/sqlite';
import { systemClock } from '../shared/concurrency';
import { readOrgSyncState } from '../sync';

// `vi.mock` is hoisted above the imports, so the factory loads its helper with a dynamic import
// instead of relying on the ones at the top.
vi.mock('./jobs', async (original) =>
  (await import('../../sandbox/job-clock')).runByJobClock(await original()),
);
vi.mock('./workflows/job-workspaces', async (original) =>
  (await import('../../sandbox/job-clock')).askByJobClock(await original()),
);

/** To play others: DECISION_SEEDS=20-39 npm test -- decisions */
const [firstSeed, lastSeed] = (process.env.DECISION_SEEDS ?? '4-6').split('-').map(Number) as [
  number,
  number,
];
/**
 * Both ends count: "4-6" gives 4, 5 and 6. A single seed is written as "7-7", since a lone "7"
 * leaves the end undefined and the list empty.
 */
const seeds = Array.from({ length: lastSeed - firstSeed + 1 }, (_, index) => firstSeed + index);
/** For what takes a moment, but longer on a busy machine. */
const PATIENCE = { timeout: 20_000 };
/**
 * Each seed plays 3 rounds of 6 events, and the state is compared after each round.
 */
const CALMS = 3;
const ACTS_BETWEEN = 6;

const world = generateWorld({ workspaceSizes: [24, 24] });
/**
 * Four groups for each seed of the first test, and 26 for the scripted tests, which take theirs
 * from the end. With three seeds that makes 38. A new scripted test must fit into the 26, or it
 * would reach into the groups of the last seed.
 */
const groups = addOwnGroups(world, 'supergroup', 4 * seeds.length + 26);
const [ownWorkspace, otherWorkspace] = world.workspaces as [
  (typeof world.workspaces)[0],
  (typeof world.workspaces)[0],
];
const candidates = plainMembers(world);
const isReluctant = (id: string) => world.telegram.reluctantIds.includes(id);
/**
 * The five people whom the random decisions are about. They are plain members of the user's own
 * workspace, and the steps below put them into the other one as well.
 */
const people = candidates.filter((id) => !isReluctant(id)).slice(0, 5);
/** Somebody who manages each workspace, besides the user. */
const colleagues = new Map([
  [ownWorkspace.id, candidates.find((id) => !people.includes(id) && !isReluctant(id))!],
  [otherWorkspace.id, otherWorkspace.creatorId],
]);
// This colleague was picked from the plain members and needs the role to change memberships. The
// other workspace's colleague is its creator.
ownWorkspace.members.find((it) => it.telegramUserId === colleagues.get(ownWorkspace.id))!.role = 'admin';
// Entries that the five may already have are taken out first, so that nobody is listed twice.
otherWorkspace.members = [
  ...otherWorkspace.members.filter(({ telegramUserId }) => !people.includes(telegramUserId)),
  ...ownWorkspace.members.filter(({ telegramUserId }) => people.includes(telegramUserId)),
];
// Colleagues act in the chats themselves in `followInTelegram`, so they have to be members and
// administrators of each group used here.
for (const { adminIds, memberIds } of world.chats.filter(({ id }) => groups.includes(id))) {
  adminIds.push(...colleagues.values());
  memberIds.push(...colleagues.values());
}
// The five start outside the generated subgroups of the other workspace, so that only the places
// created by a test give them a reason to be in a chat.
for (const subgroup of otherWorkspace.subgroups) {
  subgroup.members = subgroup.members.filter(({ telegramUserId }) => !people.includes(telegramUserId));
}

let stage: Stage;
beforeAll(async () => {
  // Telegram's idea of the present follows the job clock, which tests move forward by hand, while
  // its timers run in real time.
  stage = await createStage({
    world,
    telegramClock: { now: () => jobClock.now(), after: systemClock.after },
  });
});
afterAll(() => stage.close());

/** A subgroup with its chats. */
interface Place {
  organizationId: string;
  subgroupId: string;
  /**
   * Telegram's ids, not those of the workspace's chat records; `createPlace` translates where the
   * backend wants the latter.
   */
  chatIds: string[];
}

/**
 * Acts as the user, directly at the backend and not through the program. The list of chats may be
 * empty, as in the test that creates its groups later.
 */
async function createPlace(organizationId: string, chatIds: string[]): Promise<Place> {
  const act = (field: string, input: object) =>
    stage.backend.act(world.userId, field, { input: { organizationId, ...input } });
  const { events } = (await act('createSubgroup', { name: 'Crew' })) as {
    events: Array<{ entityType: string; entityId: string }>;
  };
  // The new id is found among the events that the mutation returns.
  const subgroupId = events.find(({ entityType }) => entityType === 'subgroup')!.entityId;
  await act('onboardChats', { telegramChatIds: chatIds, type: 'internal' });
  const workspace = stage.backend.world.workspace(organizationId)!;
  // The chats have to be onboarded before this, because only then does the workspace have records
  // whose ids can be put into the subgroup.
  const ids = chatIds.map((chatId) => workspace.chatByTelegramId(chatId)!.id);
  await act('addChatsToSubgroup', { subgroupId, chatIds: ids });
  return { organizationId, subgroupId, chatIds };
}

/** Somebody else brings people into the subgroup, and into the workspace if they are not there. */
async function admit({ organizationId, subgroupId }: Place, userIds: string[]): Promise<void> {
  const act = (field: string, input: object) =>
    stage.backend.act(colleagues.get(organizationId)!, field, { input: { organizationId, ...input } });
  const workspace = stage.backend.world.workspace(organizationId)!;
  // Newcomers are invited one at a time, because each has to accept in their own name before they
  // can be added to the subgroup.
  for (const userId of userIds.filter((id) => !workspace.memberOf(id))) {
    await act('addUsersToOrg', { targetUserTelegramIds: [userId] });
    await stage.backend.act(userId, 'acceptWorkspaceInvitation', { input: { organizationId } });
  }
  await act('addUsersToSubgroup', { subgroupId, targetUserTelegramIds: userIds });
}

const otherId = otherWorkspace.id;
const actInOther = (field: string, input: object) =>
  stage.backend.act(otherWorkspace.creatorId, field, { input: { organizationId: otherId, ...input } });
const ousted = { targetUserTelegramId: world.userId };
const acceptInvitation = () =>
  stage.backend.act(world.userId, 'acceptWorkspaceInvitation', { input: { organizationId: otherId } });
/**
 * With `accepts` false the user stays merely invited, which is a state of its own: the workspace
 * exists for them, but they are not a member yet.
 */
async function takeUserBack(accepts = true): Promise<void> {
  await actInOther('addUsersToOrg', { targetUserTelegramIds: [world.userId], role: 'admin' });
  if (accepts) await acceptInvitation();
}

/**
 * A stored cursor is taken as the sign that loading has finished. Being listed is less: the
 * workspace has a row, but its contents may be absent.
 */
const isOtherLoaded = () => Boolean(readOrgSyncState(getDb(), otherId)?.cursor);
const isOtherListed = () =>
  getDb().prepare('SELECT 1 FROM organizations WHERE id = ?').get(otherId) !== undefined;

/** Opens the other workspace, and goes back before its members have come. */
async function glanceAtOther({ session }: UnsteadyProgram): Promise<void> {
  const { backend } = stage;
  const release = backend.hold('SnapshotMemberships');
  // Counted before opening, so that the wait below is for the request of this opening and not
  // satisfied by an earlier one.
  const count = backend.requests('SnapshotMemberships').length;
  const opening = session.open(otherId);
  await backend.arrived('SnapshotMemberships', count + 1);
  // The return begins while the memberships are still held back; releasing them first could let
  // the load finish, and the check at the end would fail.
  const returning = session.open(ownWorkspace.id);
  release();
  await Promise.all([opening, returning]);
  expect(isOtherLoaded()).toBe(false);
}

/** A decision that did not reach the backend, as a card that can be retried. */
interface Card {
  id: string;
  place: Place;
  userId: string;
  isIn: boolean;
  /**
   * Position in the order of all decisions, taken from `count`. People covered by the same
   * decision share it, and a higher number is newer.
   */
  at: number;
}

/** Everybody's decisions in two workspaces that share people and a chat, and the world that should come of them. */
class Decisions {
  readonly program: UnsteadyProgram;
  private places: Place[] = [];
  /**
   * Each decision by anybody, one entry per person and place, in the order of recording. What
   * should be is computed from this alone, never from the program's answers.
   */
  private readonly made: Array<Omit<Card, 'id'>> = [];
  private cards: Card[] = [];
  /**
   * "chat person" pairs. Nothing removes an entry: a ban outlasts later additions, and `compare`
   * checks that it does.
   */
  private readonly banned = new Set<string>();
  /** Who was added in a group's own panel, as "chat person": the workspaces do not know. */
  private readonly guests = new Set<string>();
  /**
   * True while a request from the panel runs. The test reads it to choose a shorter waiting time
   * for refusals.
   */
  isInPanel = false;
  /** Who has come into which chat, as "chat person". */
  private readonly arrivals = new Set<string>();
  /**
   * Does nothing until a restriction is imposed, so it can be called without asking whether there
   * is one.
   */
  private endRestriction = () => {};
  private count = 0;
  /** What has happened, for the report of a failure. */
  readonly story: string[] = [];

  /**
   * The program draws from the same generator as the events, so one seed drives both.
   */
  constructor(private readonly random: ReturnType<typeof createRandom>) {
    this.program = new UnsteadyProgram(stage, random);
  }

  /**
   * Two places in the user's workspace and one in the other. The first and the third share
   * `common`, so a person removed from the first must stay in that chat as long as the third wants
   * them.
   */
  async begin([common, first, second, third]: string[]): Promise<void> {
    this.places = [
      await createPlace(ownWorkspace.id, [common!, first!]),
      await createPlace(ownWorkspace.id, [second!]),
      await createPlace(otherWorkspace.id, [common!, third!]),
    ];
    await this.program.start();
  }

  /** Whatever this device knew of the other workspace is gone, or half loaded. */
  async forgetOther(): Promise<void> {
    // The user's own workspace is opened first, so that the program is not in the one it loses.
    // Then the user is removed and taken back, each time while the program is closed, and it must
    // have noticed the removal before the return.
    const { program, random } = this;
    await program.open(ownWorkspace.id);
    const beAway = async (happen: () => Promise<unknown>) => {
      await program.quit();
      await happen();
      await program.start();
    };
    await beAway(() => actInOther('removeUserFromOrg', ousted));
    await program.until(() => !isOtherListed());
    await beAway(() => takeUserBack());
    await program.until(isOtherListed);
    // In half of the cases loading is begun and broken off; otherwise the workspace is listed but
    // has not been opened again.
    if (random.chance(0.5)) await glanceAtOther(program);
  }

  /** One random event, of those that are possible now. */
  async happen(): Promise<void> {
    // Picks a person and a place, and turns their present membership at the backend around: who is
    // in is to leave, and who is out is to come in. Whoever is missing from the workspace is
    // invited first, whatever the roll.
    const { random, program } = this;
    // Often about somebody who is still on the way into a chat, or out of it.
    const recent = random.chance(0.6) ? this.made.at(-1) : undefined;
    const { place, userId } = recent ?? { place: random.pick(this.places), userId: random.pick(people) };
    const isPresent = this.isMember(place, userId);
    const isInWorkspace = Boolean(this.workspaceOf(place).memberOf(userId));
    const change = { place, userId, isIn: !isPresent };
    const roll = random.between(1, 100);
    this.story.push(`${roll}: ${userId} ${isPresent ? 'in' : 'not in'} ${place.subgroupId}`);
    if (!isInWorkspace) return this.invite(place, userId);
    // The bounds are cumulative, so a branch's share is the distance to the bound before it: 1 to
    // 23 is a decision here, 24 to 30 the panel, 31 to 40 a decision that fails. Inserting a
    // branch shifts the meaning of every seed.
    if (roll <= 23) return this.decide(change);
    if (roll <= 30) return this.addInPanel(random.pick(place.chatIds), userId);
    if (roll <= 40) return this.decideInVain(change);
    if (roll <= 60) return this.letColleague(change);
    // Of the rolls 61 to 67, those up to 64 are a colleague's removal and 65 to 67 the user's own:
    // 62 happens elsewhere, 66 goes through the program.
    if (roll <= 67) return this.removeFromWorkspace(place, userId, roll <= 64);
    if (roll <= 70) return this.retryJobs();
    // The `null` keeps the choice from being empty when there are no cards; `retry` then does
    // nothing.
    if (roll <= 75) return this.retry(random.pick([null, ...this.cards]));
    if (roll <= 80) return this.ban(random.pick(place.chatIds), userId);
    if (roll <= 85) return program.open(place.organizationId);
    if (roll <= 89) this.endRestriction = stage.telegram.restrictForSpam();
    else if (roll <= 93) {
      const workspace = this.workspaceOf(place);
      workspace.forgetChangesBefore(workspace.tipCursor);
    } else stage.backend.fail('SyncOrganization', { kind: 'unreached' }, random.between(1, 3));
  }

  /** Lets everything that was begun come to its end, and compares the workspaces with the chats. */
  async compare(): Promise<void> {
    const { program } = this;
    // Restrictions and unsent decisions are cleared up before the long wait, since jobs could not
    // finish otherwise.
    this.endRestriction();
    this.endRestriction = () => {};
    // Goes over a copy, because `retry` replaces `this.cards` while the loop runs.
    for (const card of [...this.cards]) await this.retry(card);
    await this.retryJobs();
    await program.work(2_000);
    // Work done in the first stretch may itself leave jobs paused or failed, so they are offered a
    // second retry and a second stretch.
    await this.retryJobs();
    await program.work(2_000);

    const { ask, newcomersOf } = program.session;
    const jobs = await ask('td:bulkMembershipJobs:list');
    this.story.push(
      ...jobs.map(
        ({ action, status, holdReason, subgroupName, ...job }) =>
          `job: ${action} ${job.people.names} ${subgroupName}: ${status} ${holdReason} ${job.succeededAssignments}+${job.failedAssignments}+${job.cancelledAssignments}/${job.totalAssignments}`,
      ),
    );
    // First the backend: each place must have exactly the people whose newest decision there put
    // them in.
    const places = this.places.map((place) => people.filter((userId) => this.isMember(place, userId)));
    expect(places).toEqual(
      this.places.map((place) => people.filter((userId) => this.isWanted(place, userId))),
    );
    // The shared chat belongs to two places and would otherwise be checked twice.
    const chatIds = [...new Set(this.places.flatMap((place) => place.chatIds))];
    const found = await Promise.all(chatIds.map(newcomersOf));
    const present = found.map((userIds) => userIds.filter((userId) => people.includes(userId)));
    // Then Telegram: somebody belongs in a chat if any place with that chat wants them, or if they
    // were added by hand, and in both cases only without a ban.
    const belongs = (chatId: string, userId: string) =>
      (this.belongs(chatId, userId) || this.guests.has(`${chatId} ${userId}`)) &&
      !this.banned.has(`${chatId} ${userId}`);
    expect(present).toEqual(chatIds.map((id) => people.filter((userId) => belongs(id, userId)).sort()));
    // Absence alone would not prove this, as a removal also ends in absence: the status itself
    // must still be a ban. The keys are split back into the numbers that Telegram's requests take.
    for (const key of this.banned) {
      const [chat_id, user_id] = key.split(' ').map(Number);
      const params = { chat_id, member_id: { _: 'messageSenderUser', user_id } };
      expect(await ask('tdlib-invoke', { method: 'getChatMember', params })).toMatchObject({
        status: { _: 'chatMemberStatusBanned' },
      });
    }
    const workflows = await ask('membershipWorkflow:list');
    for (const job of jobs) {
      const { succeededAssignments, failedAssignments, cancelledAssignments } = job;
      expect(job.status).toBe('completed');
      // An assignment ends in exactly one of the three counters, so none may be lost or counted
      // twice.
      expect(succeededAssignments + failedAssignments + cancelledAssignments).toBe(job.totalAssignments);
      if (job.action === 'remove') continue;
      const { chatIds, input } = workflows.find(({ jobId }) => jobId === job.jobId)!;
      // Two chats and three people make six pairs. An addition must not report more successes than
      // there are pairs that were really seen to arrive. It is only an upper bound, since arrivals
      // come from the whole run and may be somebody else's doing.
      const pairs = chatIds.flatMap((chatId) => input.userIds.map((userId) => `${chatId} ${userId}`));
      expect(succeededAssignments).toBeLessThanOrEqual(pairs.filter((it) => this.arrivals.has(it)).length);
    }
  }

  /** Presses "Resume" and "Retry failed" wherever they are offered. */
  private async retryJobs(): Promise<void> {
    // A pass in which both kinds of request go through is enough, hence the plain `true` at the
    // end.
    await this.program.until(async () => {
      const { ask } = this.program.session;
      for (const job of await ask('td:bulkMembershipJobs:list')) {
        if (job.status === 'paused') await ask('td:bulkMembershipJobs:resume', job);
        if (job.retryableFailedAssignments > 0) await ask('td:bulkMembershipJobs:retryFailures', job);
      }
      return true;
    });
  }

  // ------------------------------------------------------------------------------------------------ the events

  private async decide({ place, userId, isIn }: Omit<Card, 'id' | 'at'>): Promise<void> {
    const { organizationId, subgroupId } = place;
    await this.program.open(organizationId);
    const workspace = this.workspaceOf(place);
    // An addition may cover further workspace members who are not in the place yet, each with a
    // chance of one half. A removal names one person only, and `addInPanel` relies on that.
    const others = people.filter(
      (id) => id !== userId && workspace.memberOf(id) && !this.isMember(place, id) && this.random.chance(0.5),
    );
    const userIds = isIn ? [userId, ...others] : [userId];
    const at = this.count++;
    // Recorded before the program is asked: from here on the decision stands, however many of its
    // requests fail.
    for (const id of userIds) this.record({ place, userId: id, isIn, at });
    // `count` has been raised already, so the first decision has `at` 0 and the id "request 1". No
    // two decisions share an id.
    const input = { requestId: `request ${this.count}`, organizationId, subgroupId, userIds };
    await this.program.decide({ ...input, action: isIn ? 'add' : 'remove' });
    // Moves on at once, perhaps to the other workspace, so that the decision often has to be
    // carried out while its workspace is not open.
    await this.program.open(this.random.pick(this.places).organizationId);
  }

  private async decideInVain(change: Omit<Card, 'id' | 'at'>): Promise<void> {
    const { place, userId, isIn } = change;
    const { organizationId, subgroupId } = place;
    await this.program.open(organizationId);
    const at = this.count++;
    const action = isIn ? 'add' : 'remove';
    const input = { requestId: `request ${this.count}`, organizationId, subgroupId, userIds: [userId] };
    const id = await this.program.decideInVain({ ...input, action });
    // The card keeps the number under which the decision is recorded, so `retry` can tell whether
    // something newer has come since. The decision counts although it has not arrived, because
    // `compare` retries each remaining card.
    this.cards.push({ ...change, id, at });
    this.record({ ...change, at });
  }

  /** Presses "Retry operation", and decides anew where the program asks for it. */
  private async retry(card: Card | null): Promise<void> {
    if (!card) return;
    const { program } = this;
    await program.open(card.place.organizationId);
    // Taken off the list before retrying, so that a card is used once.
    this.cards = this.cards.filter((other) => other !== card);
    let isOutdated = false;
    await program.until(async () => {
      const { stage: reached, error } = await program.session.ask('membershipWorkflow:retry', card.id);
      // Told by the beginning of the error text. Such a card cannot be retried, so the loop ends
      // here just as it does on success.
      isOutdated = Boolean(error?.startsWith('The workspace has been loaded anew'));
      return isOutdated || reached === 'job_queued' || reached === 'completed';
    });
    const newest = this.newest(card.place, card.userId);
    // Only if nothing newer was decided about this person and place: a card with number 4 is
    // dropped when a colleague decided with number 7. Deciding anew gives it a new, highest
    // number.
    if (isOutdated && newest?.at === card.at) await this.decide(card);
  }

  /** A colleague changes the workspace, and their own program the chats. */
  private async letColleague(change: Omit<Card, 'id' | 'at'>): Promise<void> {
    const { place, userId, isIn } = change;
    const { organizationId, subgroupId } = place;
    await this.elsewhere(async () => {
      if (isIn) {
        const targetUserTelegramIds = [userId];
        await this.act(organizationId, 'addUsersToSubgroup', {
          subgroupId,
          targetUserTelegramIds,
          role: 'member',
        });
      } else {
        await this.act(organizationId, 'removeUserFromSubgroup', {
          subgroupId,
          targetUserTelegramId: userId,
        });
      }
      // Must come before `followInTelegram`, which works out from the records who belongs in a
      // chat.
      this.record({ ...change, at: this.count++ });
      this.followInTelegram(place, userId);
    });
  }

  private async removeFromWorkspace(place: Place, userId: string, byColleague: boolean): Promise<void> {
    const { organizationId } = place;
    // Leaving a workspace means leaving each of its places: two for the user's own workspace, one
    // for the other. All get the same number, as it is one decision.
    const concerned = this.places.filter((it) => it.organizationId === organizationId);
    const at = this.count++;
    const note = () => {
      for (const it of concerned) this.record({ place: it, userId, isIn: false, at });
    };
    if (!byColleague) {
      await this.program.open(organizationId);
      note();
      // Without a `subgroupId`, the removal is from the whole workspace.
      const input = { requestId: `request ${this.count}`, organizationId, userIds: [userId] };
      await this.program.decide({ ...input, action: 'remove' });
      return;
    }
    // An addition that never arrived leaves no trace by which the program could see that this is newer.
    if (this.cards.some((card) => card.userId === userId && concerned.includes(card.place))) return;
    // The backend comes first, then the records, then the chats, and the chats only after all
    // places are recorded. Otherwise a chat could still seem to be wanted by a place that is next
    // in line.
    await this.elsewhere(async () => {
      await this.act(organizationId, 'removeUserFromOrg', { targetUserTelegramId: userId });
      note();
      for (const it of concerned) this.followInTelegram(it, userId);
    });
  }

  /**
   * Leaves no record, because joining a workspace puts nobody into a chat.
   */
  private invite({ organizationId }: Place, userId: string): Promise<void> {
    return this.elsewhere(async () => {
      await this.act(organizationId, 'addUsersToOrg', { targetUserTelegramIds: [userId] });
      await stage.backend.act(userId, 'acceptWorkspaceInvitation', { input: { organizationId } });
    });
  }

  private async addInPanel(chatId: string, userId: string): Promise<void> {
    const key = `${chatId} ${userId}`;
    // Comparing the whole JSON text is enough, since each removal made in this class names a
    // single person.
    const leaving = getDb().prepare(
      `SELECT 1 FROM td_bulk_membership_jobs
       WHERE action = 'remove' AND completed_at_ms IS NULL AND user_ids_json = ?`,
    );
    // Who is still on the way out is in the group, and cannot be chosen in its panel.
    const isLeaving = leaving.get(`[${userId}]`) || this.cards.some((card) => card.userId === userId);
    if (this.banned.has(key) || isLeaving) return;
    // The request below is repeated until nobody has failed, so a restriction still in force is
    // ended first.
    this.endRestriction();
    this.isInPanel = true;
    await this.program.until(async () => {
      const request = { userIds: [userId], chatIds: [chatId], delayMs: 0 };
      const answer = await this.program.session.ask('td:bulkAddUsersToChats', request);
      return 'failed' in answer && answer.failed === 0;
    });
    this.isInPanel = false;
    // Noted only after success. From now on the person belongs in the chat without any place
    // wanting them, until a removal from a place with this chat deletes the entry in `record`.
    this.guests.add(key);
  }

  private async ban(chatId: string, userId: string): Promise<void> {
    // With 0 as the end date, the ban has no end.
    const status = { _: 'chatMemberStatusBanned', banned_until_date: 0 };
    const member_id = { _: 'messageSenderUser', user_id: Number(userId) };
    const params = { chat_id: Number(chatId), member_id, status };
    await this.program.session.ask('tdlib-invoke', { method: 'setChatMemberStatus', params });
    this.banned.add(`${chatId} ${userId}`);
  }

  /** Something happens unseen: while the program is closed, or with the news of it lost. */
  private async elsewhere(happen: () => Promise<void>): Promise<void> {
    // In 30 of 100 cases the program is closed meanwhile, in 35 it runs but loses a live message,
    // and in the other 35 it runs undisturbed.
    const { program, random } = this;
    const isClosed = random.chance(0.3);
    if (isClosed) await program.quit();
    else if (random.chance(0.5)) stage.backend.live.lose(1);
    await happen();
    if (isClosed) await program.start();
    // Telegram's log knows only seconds: in the same one, an addition cannot be told from an earlier one.
    await jobClock.advance(1_000);
  }

  private act(organizationId: string, field: string, input: object): Promise<unknown> {
    return stage.backend.act(colleagues.get(organizationId)!, field, { input: { organizationId, ...input } });
  }

  /**
   * The ids come as numbers from requests and as strings from the tests; the template turns both
   * into the same key. Public, because the staged Telegram answers of the test report through it.
   */
  noteArrivals(chatId: unknown, userIds: readonly unknown[]): void {
    for (const userId of userIds) this.arrivals.add(`${chatId} ${userId}`);
  }

  private followInTelegram(place: Place, userId: string): void {
    const colleague = stage.telegram.as(colleagues.get(place.organizationId)!);
    for (const chatId of place.chatIds) {
      // A banned person is left alone in both directions, so the colleague neither lifts the ban
      // nor replaces it by a plain removal.
      if (this.banned.has(`${chatId} ${userId}`)) continue;
      // Asks about all places, not just the one that changed: after a removal from the first
      // place, the shared chat keeps a person whom the third still wants.
      if (this.belongs(chatId, userId)) {
        colleague.adds(chatId, userId);
        this.noteArrivals(chatId, [userId]);
      } else colleague.removes(chatId, userId);
    }
  }

  // ------------------------------------------------------------------------------------------- what should be

  private record(decision: Omit<Card, 'id'>): void {
    this.made.push(decision);
    const { isIn, place, userId } = decision;
    // A removal from a place also ends a stay by hand in its chats. An addition leaves the entry,
    // so the person still belongs there for both reasons.
    if (!isIn) for (const chatId of place.chatIds) this.guests.delete(`${chatId} ${userId}`);
  }

  private newest(place: Place, userId: string): Omit<Card, 'id'> | undefined {
    // Places are compared by identity, so the objects made in `begin` have to be passed around and
    // not copied. `filter` returns a new array, which keeps the sorting away from `made`, whose
    // last entry `happen` reads.
    const all = this.made.filter((it) => it.place === place && it.userId === userId);
    return all.sort((one, other) => one.at - other.at).at(-1);
  }

  private isWanted(place: Place, userId: string): boolean {
    // Without any decision nobody is wanted, as the places start out empty of the five.
    return this.newest(place, userId)?.isIn ?? false;
  }

  private belongs(chatId: string, userId: string): boolean {
    return this.places.some((place) => place.chatIds.includes(chatId) && this.isWanted(place, userId));
  }

  private workspaceOf({ organizationId }: Place) {
    return stage.backend.world.workspace(organizationId)!;
  }

  private isMember(place: Place, userId: string): boolean {
    return Boolean(this.workspaceOf(place).subgroupMemberOf(place.subgroupId, userId));
  }
}

it.each(seeds)(
  'keeps in every chat exactly those who belong there by anybody’s newest decision (seed %i)',
  async (seed) => {
    // Events, program and faults all draw from this one generator, so an additional draw anywhere
    // changes what a seed plays from then on.
    const random = createRandom(seed);
    const decisions = new Decisions(random);
    const { program } = decisions;
    const refused = new Set<string>();
    const undos = [
      ...['AddUsersToSubgroup', 'RemoveUserFromSubgroup', 'RemoveUserFromOrg'].flatMap((name) => [
        stage.backend.fail(name, { kind: random.chance(0.5) ? 'answer-lost' : 'unreached' }, 2),
        stage.backend.answer(name, ({ proceed }) => program.pass(name, 0.15, proceed)),
      ]),
      ...['addChatMember', 'addChatMembers', 'setChatMemberStatus'].map((method) =>
        stage.telegram.answer(method, ({ request, proceed }) => {
          const { chat_id, user_id, member_id, status } = request;
          // Single additions carry `user_id`, group additions `user_ids`, and a change of status
          // neither: 7 becomes [7], and a status change leaves an empty list and is described by
          // its `member_id`.
          const added = (request.user_ids ?? (user_id ? [user_id] : [])) as number[];
          const people = JSON.stringify(member_id ?? added);
          decisions.story.push(`${method} ${chat_id} ${people}`);
          // `ban` asks once and then takes the ban for granted, so a ban must not be refused here.
          if ((status as { _: string } | undefined)?._ === 'chatMemberStatusBanned') return proceed();
          // The key is the text of whom the request concerns, without the chat: one person's
          // addition is refused once over all chats, and their removal once more, as its text
          // differs.
          if (random.chance(0.2) && !refused.has(people)) {
            refused.add(people); // only once: on a task's last attempt this would rightly be final
            // The panel waits in real time.
            throw new Refusal(429, `Too Many Requests: retry after ${decisions.isInPanel ? 1 : 5}`);
          }
          return program.pass(method, 0.05, async () => {
            const answer = await proceed();
            // Noted after Telegram has carried the request out and before `pass` gets the answer,
            // so a refused request leaves no arrival.
            decisions.noteArrivals(chat_id, added);
            return answer;
          });
        }),
      ),
    ];
    onTestFinished(async ({ task }) => {
      if (task.result?.state === 'fail') console.error(decisions.story.join('\n'));
      // The faults are taken away before quitting, so that they cannot disturb the end of this run
      // or the next test.
      for (const undo of undos) undo();
      await program.session.quit();
      await jobClock.advance(60_000); // resets Telegram's rate limit
    });
    // Four groups for each seed: with seeds 4 to 6, seed 5 gets those at 4 to 7.
    const start = 4 * seeds.indexOf(seed);
    await decisions.begin(groups.slice(start, start + 4));
    for (let calm = 0; calm < CALMS; calm++) {
      for (let act = 0; act < ACTS_BETWEEN; act++) {
        await decisions.happen();
        // Often too little for jobs to finish, so that the next event meets work still under way.
        await program.work(random.between(0, 2));
      }
      await decisions.compare();
      // The next round therefore starts with the other workspace unknown or half loaded, just
      // where removals from the shared chat depend on it.
      await decisions.forgetOther();
    }
  },
  120_000,
);

it.each(seeds)(
  'gives every place a group of its own, although all have the same name and requests fail (seed %i)',
  async (seed) => {
    const { backend, telegram } = stage;
    const random = createRandom(seed);
    const program = new UnsteadyProgram(stage, random);
    // One title for all groups of a run, so neither the program nor a search can tell them apart
    // by name. The seed keeps the runs themselves apart.
    const title = `Announcements${seed}`;
    const places = [
      await createPlace(ownWorkspace.id, []),
      await createPlace(ownWorkspace.id, []),
      await createPlace(otherWorkspace.id, []),
    ];
    // Switches the faults below off, for steps that must succeed at the first attempt.
    let isCalm = false;
    const undos = [
      telegram.answer('createNewSupergroupChat', async ({ proceed }) => {
        // Up to 45 the request fails without effect. From 46 to 60 the group is created and the
        // answer still says it was not, so that a careless retry would create a second one. Above
        // 60 it succeeds, as it does with the fixed 100.
        const roll = isCalm ? 100 : random.between(1, 100);
        if (roll <= 30) throw new Refusal(429, 'Too Many Requests: retry after 5');
        if (roll <= 45) throw new Refusal(500, 'Request aborted');
        const answer = await proceed();
        if (roll <= 60) throw new Refusal(500, 'Request aborted');
        return answer;
      }),
      ...['OnboardChats', 'AddChatsToSubgroup'].map((name) =>
        backend.answer(name, ({ proceed }) => {
          if (!isCalm && random.chance(0.3)) throw new Error('Not now');
          return proceed();
        }),
      ),
    ];
    onTestFinished(async () => {
      for (const undo of undos) undo();
      await program.session.quit();
      await jobClock.advance(60_000); // resets Telegram's rate limit
    });
    await program.start();
    const { ask, newcomersOf } = program.session;

    /** Whom the user has put where, by chat. */
    const wanted = new Map<string, { place: Place | null; userId: string }>();
    // Places whose last attempt reported an error, while their group may or may not exist already.
    const unfinished = new Set<Place>();
    // Who was put into a group before it was finished, by chat id.
    const early = new Map<string, string>();
    const addSomebody = async (chatId: number) => {
      const userId = random.pick(people);
      await ask('td:bulkAddUsersToChats', { userIds: [userId], chatIds: [chatId], delayMs: 0 });
      return userId;
    };
    const settle = async (chatId: number, place: Place | null) => {
      // A chat may be settled once only. If the program took a group made for another place, or
      // one made by hand, for its own, this would fail.
      expect([...wanted.keys()]).not.toContain(String(chatId));
      wanted.set(String(chatId), { place, userId: await addSomebody(chatId) });
    };
    async function create(place: Place): Promise<void> {
      const { organizationId, subgroupId } = place;
      await program.open(organizationId);
      const command = { kind: 'create', organizationId, subgroupId, title } as const;
      // Each attempt has a new request id, so a repeated attempt cannot be recognised as the
      // earlier one by its id.
      const { chatId, error } = await ask('org:chatWorkflow', { requestId: randomUUID(), ...command });
      if (error !== null) {
        // The error may come with or without a `chatId`, depending on how far the creation got.
        unfinished.add(place);
        // Whoever puts somebody into the unfinished group by hand still means it for its place.
        if (chatId && !early.has(String(chatId))) early.set(String(chatId), await addSomebody(chatId));
        return;
      }
      unfinished.delete(place);
      await settle(chatId!, place);
    }
    async function createByHand(): Promise<void> {
      // Creating by hand is a single request without a retry, so it must not meet a fault. The
      // group has the common title but no place, and no workspace may adopt it.
      isCalm = true;
      const params = { title, is_forum: false, is_channel: false, description: '' };
      const chat = await ask('tdlib-invoke', { method: 'createNewSupergroupChat', params });
      isCalm = false;
      await settle((chat as { id: number }).id, null);
    }

    for (let act = 0; act < 15; act++) {
      await (random.chance(0.2) ? createByHand() : create(random.pick(places)));
      await jobClock.advance(random.between(1, 5) * 1_000);
    }
    // Now each unfinished place has to succeed. `create` deletes the place from the set during the
    // loop, which iterating over a `Set` allows.
    isCalm = true;
    for (const place of unfinished) await create(place);

    const found = await ask('tdlib-invoke', { method: 'searchChats', params: { query: title, limit: 50 } });
    // Exactly the settled groups exist: a leftover from a failed attempt would show up as an extra
    // one. At most 15 acts and 3 completions make 18, well within the limit of 50.
    expect((found as { chat_ids: number[] }).chat_ids.map(String).sort()).toEqual([...wanted.keys()].sort());
    for (const [chatId, { place, userId }] of wanted) {
      // The person from the unfinished stage must still be there. The set covers both the case
      // that there was none and the case that the same person was drawn twice.
      const members = new Set([userId, early.get(chatId) ?? userId]);
      expect((await newcomersOf(chatId)).filter((id) => people.includes(id))).toEqual([...members].sort());
      const records = [ownWorkspace, otherWorkspace].map(({ id }) =>
        backend.world.workspace(id)!.chatByTelegramId(chatId),
      );
      // The chat is in its own place's subgroup and unknown to the other workspace: [id,
      // undefined] for a place in the user's workspace, and [undefined, undefined] for a group
      // made by hand.
      expect(records.map((it) => it?.subgroupId)).toEqual(
        [ownWorkspace, otherWorkspace].map(({ id }) =>
          place?.organizationId === id ? place.subgroupId : undefined,
        ),
      );
    }
  },
  60_000,
);

describe('when another workspace has the chat, too', () => {
  const [member, newcomer] = people as [string, string];

  /** Somebody who is in a chat of the user's own workspace, and in one that the other workspace is to have, too. */
  async function begin() {
    // Taken out of the pool, so each test works with two groups that no earlier one has touched.
    const [common, own] = groups.splice(-2) as [string, string];
    const program = new UnsteadyProgram(stage, createRandom(1));
    onTestFinished(() => program.session.quit());
    const place = await createPlace(ownWorkspace.id, [common, own]);
    await admit(place, [member]);
    for (const chatId of [common, own]) stage.telegram.as(world.userId).adds(chatId, member);
    await program.start();
    return {
      program,
      place,
      // Called by each test at its own moment, because what matters is what the program knew about
      // the other workspace when the chat became shared.
      share: async () => admit(await createPlace(otherId, [common]), [member]),
      decide(action: 'add' | 'remove', userId: string) {
        const { subgroupId } = place;
        const input = {
          requestId: `${action} ${common}`,
          organizationId: ownWorkspace.id,
          userIds: [userId],
        };
        // An addition names the subgroup, a removal leaves it out and so concerns the whole
        // workspace.
        return program.decide({ ...input, action, ...(action === 'add' && { subgroupId }) });
      },
      async findMembers() {
        const found = await Promise.all([common, own].map(program.session.newcomersOf));
        // Always in the order shared chat, own chat; the expectations below read accordingly.
        return found.map((userIds) => userIds.filter((userId) => people.includes(userId)));
      },
    };
  }

  type Share = () => Promise<void>;
  it.each<[string, (program: UnsteadyProgram, share: Share) => Promise<void>]>([
    ['was never opened here', (_program, share) => share()],
    [
      'was left while it was loading',
      async (program, share) => {
        await share();
        await glanceAtOther(program);
      },
    ],
    [
      'has got the chat since it was open',
      async (program, share) => {
        // The program has seen the workspace without the chat, so what it holds is complete but
        // out of date.
        await program.open(otherId);
        await program.open(ownWorkspace.id);
        await share();
      },
    ],
    [
      'has just taken the user back',
      async (program, share) => {
        await program.open(otherId);
        await program.open(ownWorkspace.id);
        await share();
        await actInOther('removeUserFromOrg', ousted);
        // The loss has to arrive before the user is taken back, or the program might never notice
        // that it was gone.
        await vi.waitUntil(() => !isOtherListed(), PATIENCE);
        await takeUserBack();
        await vi.waitUntil(isOtherListed, PATIENCE);
      },
    ],
  ])('a removal from the one keeps somebody who is in the other, which %s', async (_case, prepare) => {
    const { program, share, decide, findMembers } = await begin();
    await prepare(program, share);
    await decide('remove', member);
    await program.work(2_000);
    // The shared chat keeps the member, the other chat does not.
    expect(await findMembers()).toEqual([[member], []]);
  });

  it('a removal does not wait for one that has never had the chat and cannot be read', async () => {
    const { program, place, findMembers } = await begin();
    // Opened once, so that the program knows this workspace and knows it without the chat, before
    // reading it becomes impossible.
    await program.open(otherId);
    await program.open(ownWorkspace.id);
    // Fails for the other workspace only; the user's own must go on synchronising for the removal
    // to proceed.
    const recover = stage.backend.answer('SyncOrganization', ({ variables, proceed }) => {
      if (variables.orgId === otherId) throw new Error('Task timed out');
      return proceed();
    });
    const { organizationId, subgroupId } = place;
    const scope = { organizationId, subgroupId, userIds: [member] };
    await program.decide({ ...scope, requestId: 'without the other', action: 'remove' });
    await program.work(2_000);
    recover();
    expect(await findMembers()).toEqual([[], []]);
  });

  it('a removal waits for no workspace that the user is only invited to', async () => {
    const { program, share, decide, findMembers } = await begin();
    await share();
    await program.open(otherId);
    await program.open(ownWorkspace.id);
    await program.quit();
    // Done while the program is closed, so that on starting it finds an invitation where it had a
    // membership.
    await actInOther('removeUserFromOrg', ousted);
    await takeUserBack(false);
    await program.start();
    await decide('remove', member);
    await program.work(2_000);
    // The member leaves the shared chat too, although the other workspace wants them there: an
    // invitation gives the user no say for it.
    expect(await findMembers()).toEqual([[], []]);
    // Later tests act in the other workspace as its member, so the membership is restored.
    await acceptInvitation();
  });

  it('an addition does not depend on it, and a removal says that it waits', async () => {
    const { program, share, decide, findMembers } = await begin();
    await share();
    await glanceAtOther(program);
    // Fails without limit until `recover`, so the other workspace stays half loaded for as long as
    // the test needs.
    const recover = stage.backend.fail('SnapshotMemberships', { kind: 'http', status: 502 }, Infinity);
    await decide('remove', member);
    await decide('add', newcomer);
    const readJobs = () => program.session.ask('td:bulkMembershipJobs:list');
    await vi.waitUntil(async () => {
      await program.work(1);
      // The first job in the list is the addition, although it was requested second.
      return (await readJobs())[0]?.status === 'completed';
    }, PATIENCE);
    expect(await readJobs()).toMatchObject([{ action: 'add' }, { holdReason: 'workspace_unknown' }]);
    // The removal is held back as a whole: the member is still in the chat of the user's workspace
    // alone, too.
    expect(await findMembers()).toEqual([[member, newcomer].sort(), [member, newcomer].sort()]);
    recover();
    await program.work(2_000);
    // Once the other workspace can be read, the removal goes through for that chat and spares the
    // shared one.
    expect(await findMembers()).toEqual([[member, newcomer].sort(), [newcomer]]);
  });
});

it('an addition from a group’s own panel that waits for Telegram gives way to a later removal', async () => {
  const { telegram } = stage;
  const chatIds = groups.splice(-1);
  const program = new UnsteadyProgram(stage, createRandom(1));
  onTestFinished(() => program.session.quit());
  const place = await createPlace(ownWorkspace.id, chatIds);
  const userIds = people.slice(-2);
  const [removed, wanted] = userIds as [string, string];
  await admit(place, userIds);
  await program.start();

  // The first addition is held and then refused with a wait of one second, which leaves time to
  // decide on the removal in between.
  const release = telegram.hold('addChatMember');
  telegram.fail('addChatMember', { code: 429, message: 'Too Many Requests: retry after 1' });
  const count = telegram.requests('addChatMember').length;
  const addition = program.session.ask('td:bulkAddUsersToChats', { userIds, chatIds, delayMs: 0 });
  await telegram.arrived('addChatMember', count + 1);
  const { organizationId, subgroupId } = place;
  const scope = { organizationId, subgroupId, userIds: [removed] };
  await program.decide({ ...scope, requestId: 'while it waits', action: 'remove' });
  await program.work(50);
  release();
  // The panel's answer names the removed person as failed instead of adding them after the
  // removal, and the other addition still succeeds.
  expect(await addition).toMatchObject({ succeeded: 1, failures: [{ userId: Number(removed) }] });
  expect((await program.session.newcomersOf(chatIds[0]!)).filter((id) => people.includes(id))).toEqual([
    wanted,
  ]);
});

describe('while Telegram lets a removal wait', () => {
  const { id: organizationId, creatorId } = otherWorkspace;
  // Accepted plain members of this workspace, apart from the five of the random tests, whose
  // memberships those tests have changed many times over.
  const crew = otherWorkspace.members
    .filter(({ role, invitation }) => role === 'member' && invitation === 'accepted')
    .map(({ telegramUserId }) => telegramUserId)
    .filter((userId) => !people.includes(userId) && !isReluctant(userId));
  const [member, latecomer] = crew as [string, string];
  const act = (field: string, input: object) =>
    stage.backend.act(creatorId, field, { input: { organizationId, ...input } });

  /** The program, about to take somebody out of both chats of a subgroup. */
  async function beginRemoval(chatIds: string[]) {
    const program = new UnsteadyProgram(stage, createRandom(1));
    onTestFinished(() => program.session.quit());
    const { subgroupId } = await createPlace(organizationId, chatIds);
    await act('addUsersToSubgroup', { subgroupId, targetUserTelegramIds: [member] });
    for (const chatId of chatIds) stage.telegram.as(world.userId).adds(chatId, member);
    await program.start();
    await program.open(organizationId);
    // Set up just before the decision, so that the removal's own request is the one refused. After
    // the short `work` the removal is still waiting, which both tests build on.
    stage.telegram.fail('setChatMemberStatus', { code: 429, message: 'Too Many Requests: retry after 8' });
    const removal = { requestId: subgroupId, organizationId, subgroupId, userIds: [member] };
    await program.decide({ ...removal, action: 'remove' });
    await program.work(2);
    return { program, subgroupId };
  }
  const findMembers = async ({ session }: UnsteadyProgram, chatIds: string[]) => {
    const newcomers = await Promise.all(chatIds.map(session.newcomersOf));
    return newcomers.map((userIds) => crew.filter((userId) => userIds.includes(userId)));
  };

  it('a chat that leaves the workspace keeps the person', async () => {
    // The two tests take neighbouring pairs without removing them from the pool, so the ranges
    // must not overlap.
    const chatIds = groups.slice(-4, -2);
    const { program } = await beginRemoval(chatIds);
    const chat = stage.backend.world.workspace(organizationId)!.chatByTelegramId(chatIds[1]!)!;
    await act('offboardChat', { chatId: chat.id });
    await program.work(2_000);
    // Only the first chat is still the workspace's business when the removal goes on, so the
    // member disappears there and stays in the second.
    expect(await findMembers(program, chatIds)).toEqual([[], [member]]);
  });

  it('a workspace that the user loses decides nothing any more', async () => {
    const { backend } = stage;
    const chatIds = groups.slice(-2);
    const { program, subgroupId } = await beginRemoval(chatIds);
    const release = backend.hold('AddUsersToSubgroup');
    const { id } = await program.session.ask('membershipWorkflow:start', {
      requestId: 'addition',
      organizationId,
      subgroupId,
      action: 'add',
      userIds: [latecomer],
    });
    await backend.arrived('AddUsersToSubgroup', backend.requests('AddUsersToSubgroup').length);
    // The program quits before the held request is released, so it restarts with an addition whose
    // outcome it never learned.
    await program.session.quit();
    release();
    await act('addUsersToSubgroup', { subgroupId, targetUserTelegramIds: [member] });
    // Not undone afterwards: a test placed behind this one would have to take the user back first.
    await act('removeUserFromOrg', { targetUserTelegramId: world.userId });

    await program.start();
    await program.work(2_000);
    // The backend wants the member again, and the program, having lost the workspace, must not
    // finish the old removal from what it remembers.
    expect(await findMembers(program, chatIds)).toEqual([[member], [member]]);
    await vi.waitFor(async () =>
      expect(await program.session.ask('membershipWorkflow:get', id)).toMatchObject({
        stage: 'needs_attention',
        error: 'Workspace membership is unavailable',
      }),
    );
  });
});
