/*
 * Runs membership workflows from request to outcome, through a real session against a sandboxed
 * backend and Telegram. `start` sends a request, `rest` polls the saved record until its stage is
 * no longer a running one, and `retry` does the same for a workflow that got stuck. The tests make
 * the backend fail or change memberships behind the program's back, then compare the record, the
 * queued job and the requests that were sent. They share one stage, world and profile, and some
 * replace the session, so their order matters: several expectations rest on what earlier tests
 * sent, queued or left behind.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { createStage, type Stage } from '../../../sandbox/in-process';
import {
  addOwnGroups,
  organizationId,
  plainMembers,
  type Session,
  startSession,
} from '../../../sandbox/workspace-session';
import { generateWorld } from '../../../sandbox/world';
import { getDb } from '../../services/sqlite';
import type { MembershipWorkflow, MembershipWorkflowInput } from '../../shared/membership-workflows';

/**
 * `plainMembers` has to yield enough people from this world: one test takes the first 52 for a
 * single workflow, and a later one needs two more that are neither among those nor among the last
 * three.
 */
const world = generateWorld({ workspaceSizes: [70, 12, 12, 12] });
const groups = addOwnGroups(world, 'supergroup', 1);
const members = plainMembers(world);
/** Where the user is an administrator, and where a plain member. */
const [administered, joined] = [world.workspaces[1]!, world.workspaces[2]!];
let stage: Stage;
/**
 * Reassigned by the tests that quit and start again; the profile stays the same, so the new
 * session finds the records that the old one saved.
 */
let session: Session;
let profile: string;
/**
 * Gives each start its own request id, since a repeated id would be answered with the earlier
 * workflow or refused as a conflict.
 */
let requests = 0;

beforeAll(async () => {
  stage = await createStage({ world });
  profile = stage.newProfile();
  session = await startSession(stage, profile);
  await session.open(organizationId);
});
afterAll(async () => {
  await session.quit();
  await stage.close();
});

/**
 * The input is spread last, so a test can replace any default, the request id included.
 */
const start = (input: Partial<MembershipWorkflowInput>) =>
  session.ask('membershipWorkflow:start', {
    requestId: `request-${requests++}`,
    organizationId,
    action: 'add',
    userIds: [members[0]!],
    ...input,
  });

/** Waits until the workflow is no longer running; it may have to find out first what became of a lost answer. */
async function rest(started: Promise<MembershipWorkflow>): Promise<MembershipWorkflow> {
  // Takes the promise rather than the record, so that a refused start rejects here.
  const { id } = await started;
  return vi.waitUntil(
    async () => {
      const workflow = await session.ask('membershipWorkflow:get', id);
      // A missing record or a running stage gives a falsy value and the polling goes on; otherwise
      // the record itself is what `waitUntil` returns. Stages such as `needs_attention` count as
      // rest too, so callers have to check the outcome.
      return workflow && !['queued', 'membership', 'repair'].includes(workflow.stage) && workflow;
    },
    { timeout: 25_000 },
  );
}
const retry = ({ id }: MembershipWorkflow) => rest(session.ask('membershipWorkflow:retry', id));

// Each row spoils an otherwise acceptable addition of one person to a subgroup. An explicit
// `subgroupId: undefined` also replaces the default, because spreading copies the key: that is how
// a row asks for the whole workspace.
it.each([
  [{ userIds: ['1x'] }, 'Invalid membership operation'],
  [{ subgroupId: '' }, 'Invalid membership operation'],
  [{ chatIds: ['abc'] }, 'Invalid chat targets'],
  [{ preflightFailures: [null] }, 'Invalid preflight failures'],
  [{ telegramOnly: 1 }, 'Invalid operation mode'],
  [{ subgroupId: undefined }, 'Invalid membership targets'],
  [{ action: 'remove', userIds: ['1', '2'] }, 'Invalid membership targets'],
  [{ subgroupId: 'gone' }, 'Subgroup no longer exists'],
  [{ organizationId: 'workspace-4' }, 'Workspace membership is unavailable'],
  [
    { organizationId: administered.id, action: 'remove', subgroupId: undefined },
    'Workspace data is being prepared.',
  ],
  [
    { action: 'remove', subgroupId: undefined, userIds: [world.userId] },
    'Membership operation is not permitted',
  ],
  [{ telegramOnly: true }, 'Subgroup membership must be confirmed before adding Telegram access'],
])('refuses %j and saves nothing', async (input, message) => {
  const subgroupId = world.workspaces[0]!.subgroups.at(-1)!.id; // it has no members
  // The cast lets rows through whose values break the input type, such as `telegramOnly: 1`.
  await expect(start({ subgroupId, ...input } as never)).rejects.toThrow(message);
  // The list covers all workflows of the user, so this holds only as long as no earlier test in
  // the file has started one.
  expect(await session.ask('membershipWorkflow:list')).toEqual([]);
});

it('saves before and after every chunk, and does nothing twice for a repeated request', async () => {
  const subgroupId = await session.createSubgroup(groups);
  // Two more than one chunk of 50, so the workflow needs a second, smaller request.
  const input = { requestId: 'once', subgroupId, userIds: members.slice(0, 52) };
  const done = await rest(start(input));
  const saves = session.heard('membershipWorkflow:changed').filter(({ id }) => id === done.id);
  const inflight = ({ targets }: MembershipWorkflow) =>
    Object.values(targets).filter((it) => it === 'inflight').length;
  // Each save raises the revision by one. The 50 people are marked `inflight` in revision 2,
  // before their answer is known, and none are left in revision 3; revisions 4 and 5 do the same
  // for the remaining 2. A crash between the two saves thus leaves a record of whose outcome is
  // unknown.
  expect(saves.map((it) => `${it.revision} ${it.stage} ${inflight(it)}`)).toEqual([
    '1 queued 0',
    '2 membership 50',
    '3 repair 0',
    '4 membership 2',
    '5 repair 0',
    '6 repair 0',
    '7 job_queued 0',
  ]);
  // The order of the people does not make it another request: the finished record comes back with
  // its revision unchanged. Other people under the same id are a conflict.
  expect(await start({ ...input, userIds: [...input.userIds].reverse() })).toEqual(done);
  await expect(start({ ...input, userIds: ['1'] })).rejects.toThrow('REQUEST_ID_CONFLICT');
  // Exactly one job, although the request was made twice: 52 people in one chat give 52
  // assignments.
  expect(await session.ask('td:bulkMembershipJobs:list')).toMatchObject([
    { jobId: `workflow:${done.id}`, totalAssignments: 52 },
  ]);

  // With no chats to change there is nothing to queue, so the workflow ends as `completed` and
  // without a job.
  const backendOnly = await rest(start({ subgroupId, action: 'remove', chatIds: [] }));
  expect(backendOnly).toMatchObject({ stage: 'completed', jobId: null });
});

it('goes on with those chats and people that are still there', async () => {
  const subgroupId = await session.createSubgroup(groups);
  const [present, departed] = members as [string, string];
  const { jobId } = await rest(start({ subgroupId, userIds: [present], chatIds: [...groups, '-5'] }));
  const { items } = await session.ask('td:bulkMembershipJobs:report', { jobId: String(jobId) });
  const failures = items.map(({ chatId, failedUsers }) => [chatId, failedUsers[0]?.errorMessage]);
  // Compared as maps, so the order in which the report names the chats does not matter.
  expect(new Map(failures as Array<[string, string | undefined]>)).toEqual(
    new Map([
      [groups[0], undefined],
      ['-5', 'This chat is no longer there, so nothing was changed in it.'],
    ]),
  );
  // Only the first person was added to the subgroup above. With `telegramOnly` the other one is
  // withdrawn instead of added, and one confirmed person is enough for a job.
  expect(await rest(start({ subgroupId, userIds: [present, departed], telegramOnly: true }))).toMatchObject({
    stage: 'job_queued',
    targets: { [present]: 'confirmed', [departed]: 'withdrawn' },
  });
});

it('goes on by itself when only the answer of the backend was lost', async () => {
  const subgroupId = await session.createSubgroup(groups);
  // The backend's record of requests runs on through the whole file, so only the difference
  // counts.
  const before = stage.backend.requests('AddUsersToSubgroup').length;
  stage.backend.fail('AddUsersToSubgroup', { kind: 'answer-lost' });
  expect(await rest(start({ subgroupId }))).toMatchObject({ stage: 'job_queued', error: null });
  stage.backend.fail('RemoveUserFromSubgroup', { kind: 'answer-lost' });
  const removal = await rest(start({ subgroupId, action: 'remove' }));
  expect(removal).toMatchObject({ stage: 'job_queued', error: null });
  // The one request whose answer was lost is the only one: the workflow found out that the change
  // had been made and did not send it again.
  expect(stage.backend.requests('AddUsersToSubgroup')).toHaveLength(before + 1);
});

// With `answer-lost` the backend has made the change, so the retry sends nothing and the count
// stays at 1. With `unreached` the change never arrived and has to be sent again, which makes 2.
it.each([
  ['answer-lost', 1],
  ['unreached', 2],
] as const)(
  'after a change whose outcome stays unknown (%s) a retry sends only what the backend lacks',
  async (kind, sent) => {
    const subgroupId = await session.createSubgroup();
    const before = stage.backend.requests('AddUsersToSubgroup').length;
    stage.backend.fail('AddUsersToSubgroup', { kind });
    // While this lasts the workflow cannot look up what became of its change, and so comes to rest
    // with the person still `inflight`.
    const reconnect = stage.backend.fail('SyncOrganization', { kind: 'unreached' }, Infinity);
    const stuck = await rest(start({ subgroupId }));
    reconnect();
    expect(stuck).toMatchObject({ stage: 'needs_attention', targets: { [members[0]!]: 'inflight' } });

    await session.open(joined.id);
    // A retry from another workspace comes to rest with an error in the record, and the workflow
    // can still be retried afterwards.
    expect((await retry(stuck)).error).toBe('Open this workspace before recovering the operation');
    await session.open(organizationId);
    expect(await retry(stuck)).toMatchObject({ stage: 'completed', error: null });
    expect(stage.backend.requests('AddUsersToSubgroup')).toHaveLength(before + sent);
  },
);

it('resumes an interrupted workflow as soon as the backend answers properly again', async () => {
  const { id } = await rest(start({ subgroupId: await session.createSubgroup() }));
  // As a power cut leaves it when the backend has made the change.
  const interrupt =
    "UPDATE membership_workflows SET payload_json = json_set(payload_json, '$.stage', 'repair') WHERE id = ?";
  // Written past the store, so no revision is counted and nothing is emitted; only the stage
  // changes.
  getDb().prepare(interrupt).run(id);
  await session.quit();
  // Set before the new session starts, so that its first look at the workspace fails and the
  // workflow cannot finish early.
  const recover = stage.backend.fail('SyncOrganization', { kind: 'http', status: 502 }, Infinity);
  session = await startSession(stage, profile);
  await session.open(organizationId);
  recover();
  const readStage = async () => (await session.ask('membershipWorkflow:get', id))?.stage;
  expect(await readStage()).toBe('repair');
  await vi.waitUntil(async () => (await readStage()) === 'completed', { timeout: 20_000 });
});

it('makes changes of members also while the last look at the workspace has failed', async () => {
  const subgroupId = await session.createSubgroup(groups);
  const recover = stage.backend.fail('SyncOrganization', { kind: 'http', status: 502 }, Infinity);
  await session.open(organizationId);
  await vi.waitUntil(() => session.heard('sync:state').at(-1)?.status === 'DEGRADED');
  const started = start({ subgroupId });
  // The backend recovers only once the start has been answered, which proves that it was accepted
  // in the degraded state. `finally` also lifts the failure after a refusal, so it cannot reach
  // later tests.
  await started.finally(recover);
  expect(await rest(started)).toMatchObject({ stage: 'job_queued', error: null });
});

it('queues nothing for somebody who has been removed meanwhile', async () => {
  const subgroupId = await session.createSubgroup();
  const preflightFailures = [{ chatId: '-5', errorCode: 'chat_inaccessible', errorMessage: 'No' }];
  stage.backend.answer(
    'AddUsersToSubgroup',
    async ({ proceed }) => {
      // The addition is made first, and the person is removed while its answer is still held back.
      // The workflow therefore hears of a success that no longer holds.
      const answer = await proceed();
      await session.ask('org:removeUserFromSubgroup', {
        organizationId,
        subgroupId,
        targetUserTelegramId: members[0]!,
      });
      return answer;
    },
    1,
  );
  expect(await rest(start({ subgroupId, preflightFailures }))).toMatchObject({
    stage: 'completed',
    jobId: null,
    targets: { [members[0]!]: 'withdrawn' },
  });
});

describe('somebody who leaves a workspace is taken out of its chats, although their role is gone', () => {
  async function leave(workspace: typeof joined): Promise<MembershipWorkflow> {
    await session.open(workspace.id);
    return rest(start({ organizationId: workspace.id, action: 'remove', userIds: [world.userId] }));
  }
  // Expects one report item for each chat of the workspace, in any order.
  async function expectJob({ jobId }: MembershipWorkflow, { chats }: typeof joined): Promise<void> {
    const { items } = await session.ask('td:bulkMembershipJobs:report', { jobId: String(jobId) });
    expect(items.map(({ chatId }) => chatId).sort()).toEqual(chats.map((it) => it.telegramChatId).sort());
  }

  it('at once', async () => expectJob(await leave(administered), administered));

  it('on a retry after the answer was lost', async () => {
    stage.backend.fail('RemoveUserFromOrg', { kind: 'answer-lost' });
    await expectJob(await retry(await leave(joined)), joined);
    // Counts over the whole file, so it also needs the request of the test before; the retry adds
    // none.
    expect(stage.backend.requests('RemoveUserFromOrg')).toHaveLength(2); // one for each workspace
  });
});

describe('the latest decision wins', () => {
  const addition = async (userIds = members.slice(0, 3)) => {
    const subgroupId = await session.createSubgroup(groups);
    return { subgroupId, userIds };
  };
  const usersOfJob = async ({ jobId }: MembershipWorkflow) => {
    const { items } = await session.ask('td:bulkMembershipJobs:report', { jobId: String(jobId) });
    return items.map(({ logicalCount, failedUsers }) => [logicalCount, failedUsers.map((it) => it.userId)]);
  };
  // Acts on the backend directly, without a workflow in this program, and opens the workspace
  // again so that the change is known before the retry.
  const colleagueAdds = async (subgroupId: string, targetUserTelegramIds: string[]) => {
    const input = { organizationId, subgroupId, targetUserTelegramIds };
    await stage.backend.act(world.userId, 'addUsersToSubgroup', { input });
    await session.open(organizationId);
  };
  const colleagueRemoves = async (subgroupId: string, targetUserTelegramId: string) => {
    const input = { organizationId, subgroupId, targetUserTelegramId };
    await stage.backend.act(world.userId, 'removeUserFromSubgroup', { input });
    await session.open(organizationId);
  };

  it.each(['by a workflow', 'by a colleague'])(
    'when an old addition is retried after somebody was removed %s',
    async (way) => {
      const { subgroupId, userIds } = await addition();
      const [removed] = userIds as [string];
      stage.backend.fail('AddUsersToSubgroup', { kind: 'unreached' });
      const stuck = await rest(start({ subgroupId, userIds }));
      // The stuck addition never arrived, so somebody else has to add the people before one can be
      // removed.
      await colleagueAdds(subgroupId, userIds);
      if (way === 'by a workflow') await rest(start({ subgroupId, action: 'remove', userIds: [removed] }));
      else await colleagueRemoves(subgroupId, removed);
      const done = await retry(stuck);
      expect(done).toMatchObject({ stage: 'job_queued', targets: { [removed]: 'withdrawn' } });
      // A person overruled by a newer workflow is left out of the job without a word. One removed
      // by a colleague is reported as a failure in an item of its own, beside the 2 who are added.
      expect(await usersOfJob(done)).toEqual(
        way === 'by a workflow'
          ? [[2, []]]
          : [
              [2, []],
              [1, [Number(removed)]],
            ],
      );
      expect(
        stage.backend.world.workspace(organizationId)!.subgroupMemberOf(subgroupId, removed),
      ).toBeFalsy();
    },
  );

  it('when an old removal is retried after the person was added back', async () => {
    const { subgroupId, userIds } = await addition([members[0]!]);
    await rest(start({ subgroupId, userIds }));
    stage.backend.fail('RemoveUserFromSubgroup', { kind: 'unreached' });
    const stuck = await rest(start({ subgroupId, action: 'remove', userIds }));
    await colleagueRemoves(subgroupId, userIds[0]!);
    await colleagueAdds(subgroupId, userIds);
    // The person is a member just as before the removal was tried, so the present membership alone
    // could not show that a newer decision exists.
    expect(await retry(stuck)).toMatchObject({ stage: 'completed', targets: { [userIds[0]!]: 'withdrawn' } });
    expect(
      stage.backend.world.workspace(organizationId)!.subgroupMemberOf(subgroupId, userIds[0]!),
    ).toBeTruthy();
  });

  it('and has to be made again when one may have been missed while the program was closed', async () => {
    const { subgroupId, userIds } = await addition([members[0]!]);
    stage.backend.fail('AddUsersToSubgroup', { kind: 'graphql', message: 'Not now' });
    const stuck = await rest(start({ subgroupId, userIds }));
    await session.quit();
    const scope = { organizationId, subgroupId };
    const act = (field: string, input: object) =>
      stage.backend.act(world.userId, field, { input: { ...scope, ...input } });
    await act('addUsersToSubgroup', { targetUserTelegramIds: userIds });
    await act('removeUserFromSubgroup', { targetUserTelegramId: userIds[0] });
    const workspace = stage.backend.world.workspace(organizationId)!;
    // The backend can no longer list the changes made while the program was closed, so the removal
    // cannot be told from an addition that never happened.
    workspace.forgetChangesBefore(workspace.tipCursor);
    session = await startSession(stage, profile);
    await session.open(organizationId);
    expect((await retry(stuck)).error).toMatch(/^The workspace has been loaded anew since/);
    expect(workspace.subgroupMemberOf(subgroupId, userIds[0]!)).toBeFalsy();
  });

  it('and one person who has left does not keep the others out', async () => {
    // One of these leaves the workspace for good, which is why a later test keeps away from the
    // last three.
    const { subgroupId, userIds } = await addition(members.slice(-3));
    const input = { organizationId, targetUserTelegramId: userIds[0]! };
    stage.backend.answer(
      'AddUsersToSubgroup',
      async ({ proceed }) => {
        // The person leaves before the addition is carried out, so the request names somebody who
        // no longer belongs to the workspace.
        await stage.backend.act(world.userId, 'removeUserFromOrg', { input });
        return proceed();
      },
      1,
    );
    const done = await rest(start({ subgroupId, userIds }));
    expect(done).toMatchObject({ stage: 'job_queued', people: { total: 3 } });
    expect(await usersOfJob(done)).toEqual([
      [2, []],
      [1, [Number(userIds[0])]],
    ]);
  });
});

it('lets a job go on in a workspace that is not open, for those who still belong there', async () => {
  // Jobs left by earlier tests work on the same group and could use up the failure that is set
  // below.
  for (const job of await session.ask('td:bulkMembershipJobs:list')) {
    await session.ask('td:bulkMembershipJobs:cancel', job);
  }
  const subgroupId = await session.createSubgroup(groups);
  const isWilling = (id: string) => !world.telegram.reluctantIds.includes(id);
  const userIds = members.slice(52, -3).filter(isWilling).slice(0, 2) as [string, string]; // not in an earlier job
  // Makes the job wait, so that it is still unfinished when the program quits.
  stage.telegram.fail('addChatMembers', { code: 429, message: 'Too Many Requests: retry after 2' });
  await rest(start({ subgroupId, userIds }));
  await session.quit();
  const input = { organizationId, subgroupId, targetUserTelegramId: userIds[0] };
  await stage.backend.act(world.userId, 'removeUserFromSubgroup', { input });
  session = await startSession(stage, profile);
  await session.open(administered.id);
  const newcomers = () => session.newcomersOf(groups[0]!);
  // Waits for the person who still belongs there first; only then does the absence of the other
  // one say anything, since before that the job may just not have got so far.
  await vi.waitFor(async () => expect(await newcomers()).toContain(userIds[1]), { timeout: 20_000 });
  expect(await newcomers()).not.toContain(userIds[0]);
});

it('lists a workflow until it is dismissed', async () => {
  const subgroupId = await session.createSubgroup();
  const { id } = await rest(start({ subgroupId }));
  // Looks for the id, because the list also holds workflows of earlier tests.
  const isListed = async () =>
    (await session.ask('membershipWorkflow:list')).some((workflow) => workflow.id === id);
  expect(await isListed()).toBe(true);
  await session.ask('membershipWorkflow:dismiss', id);
  expect(await isListed()).toBe(false);
});
