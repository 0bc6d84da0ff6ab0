/*
 * Tests how a client obtains a workspace and keeps its copy current, by GraphQL queries to one
 * backend that all tests share. A snapshot gives the state at one moment in pages, together with a
 * cursor; reading events from that cursor then supplies what changed later. The last group covers
 * who is refused and what an invited person sees. Changes to the workspaces and to the clock last
 * from one test to the next, so the order of the tests matters.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { generateWorld } from '../world';
import { ask } from './client';
import { type Backend, createBackend } from './index';

/**
 * The second workspace has 700 members so that its list does not fit on a page of 500.
 */
const world = generateWorld({ workspaceSizes: [40, 700] });
const [small, large] = world.workspaces as [(typeof world.workspaces)[0], (typeof world.workspaces)[0]];
const owner = { telegramUserId: world.userId };
/**
 * Looks through members of whatever invitation status, so this person has not even been invited.
 */
const stranger = {
  telegramUserId: world.people.find(
    (person) => !small.members.some((member) => member.telegramUserId === person.id),
  )!.id,
};
const invited = {
  telegramUserId: small.members.find((member) => member.invitation === 'pending')!.telegramUserId,
};

let backend: Backend;
/**
 * The backend reads this variable through a closure, so raising it moves the backend's time
 * without waiting.
 */
let nowMs = world.nowMs;
beforeAll(async () => {
  backend = await createBackend({ world, clock: () => nowMs });
});
afterAll(() => backend.close());

const membersPage = `query SnapshotMemberships($orgId: ID!, $snapshotId: ID!, $nextToken: AWSJSON, $limit: Int) {
  snapshotMemberships(orgId: $orgId, snapshotId: $snapshotId, nextToken: $nextToken, limit: $limit) {
    items { id rev }
    pageInfo { nextToken }
  }
}`;

interface MembersAnswer {
  snapshotMemberships: { items: { id: string }[]; pageInfo: { nextToken: string | null } };
}

/**
 * The caller needs both values: the id to read the lists, the cursor to catch up afterwards.
 */
async function startSnapshot(orgId: string) {
  const query = `query SnapshotStart($orgId: ID!) { snapshotStart(orgId: $orgId) { snapshotId baselineCursor } }`;
  const { data } = await ask(backend, owner, query, { orgId });
  return (data as { snapshotStart: { snapshotId: string; baselineCursor: string } }).snapshotStart;
}

/**
 * Returns the whole answer, errors included, because some tests expect a refusal. Only payloads of
 * subgroups carry fields; those of other records come back empty.
 */
async function readEvents(orgId: string, cursor: string | null, limit?: number) {
  const query = `query SyncOrganization($orgId: ID!, $cursor: String, $limit: Int) {
    syncOrganization(orgId: $orgId, cursor: $cursor, limit: $limit) {
      tipCursor nextCursor events { cursor entityId payload { ... on Subgroup { rev name } } }
    }
  }`;
  return ask(backend, owner, query, { orgId, cursor, limit });
}

describe('snapshots', () => {
  it('pages through every member, and shows the moment at which it began', async () => {
    const { snapshotId } = await startSnapshot(large.id);
    // Added after the snapshot began, so this person must not appear on its pages.
    await backend.act(world.userId, 'addUsersToOrg', {
      input: { organizationId: large.id, targetUserTelegramIds: ['424242'] },
    });
    const seen: string[] = [];
    const sizes: number[] = [];
    let nextToken: string | null = null;
    do {
      const variables = { orgId: large.id, snapshotId, nextToken, limit: 500 };
      const { data } = await ask(backend, owner, membersPage, variables);
      const page = (data as unknown as MembersAnswer).snapshotMemberships;
      seen.push(...page.items.map((item) => item.id));
      sizes.push(page.items.length);
      nextToken = page.pageInfo.nextToken;
      // The loop ends at null alone. A missing token would be undefined and keep it running, so
      // this stops the test with a clear failure.
      expect(nextToken === null || typeof nextToken === 'string').toBe(true);
    } while (nextToken !== null);
    // The list holds a membership for each seat in a subgroup as well as one for each member of
    // the workspace.
    const subgroupSeats = large.subgroups.reduce((sum, subgroup) => sum + subgroup.members.length, 0);
    // The last page may be shorter, so it is left out. A short page before it would mean that the
    // limit was not used up.
    expect(sizes.slice(0, -1).every((size) => size === 500)).toBe(true);
    // Counts distinct ids, so an entry sent twice can't make up for one that is missing.
    expect(new Set(seen).size).toBe(700 + subgroupSeats);
    expect(seen).not.toContain(`${large.id}:424242`);
  });

  it('refuses unknown and ended snapshots and tokens of another list', async () => {
    const { snapshotId } = await startSnapshot(small.id);
    // Gives the first error, or undefined if the read succeeded. The variables passed in replace
    // the valid defaults, so each call below spoils just one of them.
    const read = async (variables: Record<string, unknown>) =>
      (await ask(backend, owner, membersPage, { orgId: small.id, snapshotId, ...variables })).errors[0];
    expect((await read({ snapshotId: 'snapshot-0' }))?.message).toMatch('SNAPSHOT_NOT_FOUND');
    // The snapshot exists but belongs to the small workspace, and the answer is the same as for an
    // unknown one.
    expect((await read({ orgId: large.id }))?.message).toMatch('SNAPSHOT_NOT_FOUND');
    expect((await read({ nextToken: '{"list":"x","offset":1}' }))?.message).toBe('Invalid page token');
    // With nothing replaced, the read succeeds, so the refusals above came from the changed
    // variables and not from an ended snapshot.
    expect(await read({})).toBeUndefined();
    // The clock stays ahead for the tests that follow; they start snapshots of their own.
    nowMs += 16 * 60 * 1000;
    expect((await read({}))?.message).toMatch('SNAPSHOT_EXPIRED');
  });
});

describe('catch-up', () => {
  it('continues from any cursor up to the tip, in pages', async () => {
    const { baselineCursor } = await startSnapshot(small.id);
    for (const name of ['One', 'Two', 'Three']) {
      await backend.act(world.userId, 'createSubgroup', { input: { organizationId: small.id, name } });
    }
    const cursors: string[] = [];
    let cursor = baselineCursor;
    // Differs from the cursor at the start, so at least one read takes place. The loop ends when
    // the next cursor has reached the tip.
    let tip = '';
    while (cursor !== tip) {
      const { data } = await readEvents(small.id, cursor, 2);
      const page = (data as { syncOrganization: { [key: string]: never } }).syncOrganization as unknown as {
        tipCursor: string;
        nextCursor: string;
        events: { cursor: string; payload: { rev?: string } }[];
      };
      for (const event of page.events) {
        cursors.push(event.cursor);
        // A subgroup's revision is the cursor of the change that made it. Other records have no
        // `rev` in this query and are passed over.
        if (event.payload.rev) expect(event.payload.rev).toBe(event.cursor);
      }
      // The parentheses are needed because a statement that begins with a brace would be read as a
      // block.
      ({ nextCursor: cursor, tipCursor: tip } = page);
    }
    // A subgroup each, and the workspace's own record with its new count.
    expect(cursors).toHaveLength(6);
    // Cursors are compared as text, so the default sort must leave them in the order in which they
    // arrived.
    expect([...cursors].sort()).toEqual(cursors);
    // The cursor given marks what the client already has, so its own event is not repeated.
    expect(cursors[0]! > baselineCursor).toBe(true);
  });

  it('refuses a cursor that it has forgotten or never issued', async () => {
    const { workspace } = { workspace: backend.world.workspace(small.id)! };
    const old = workspace.log[3]!.cursor;
    // Accepted while the log still holds it, so the later refusal is due to the forgetting and not
    // to the cursor itself.
    expect((await readEvents(small.id, old)).errors).toEqual([]);
    // Works on the backend's own workspace and can't be undone, so later tests can't read from
    // older cursors.
    workspace.forgetChangesBefore(workspace.tipCursor);
    expect((await readEvents(small.id, old)).errors[0]?.message).toMatch('SYNC_CURSOR_TOO_OLD');
    // A client that is up to date loses nothing when older changes are forgotten.
    expect((await readEvents(small.id, workspace.tipCursor)).errors).toEqual([]);
    // A cursor that was never issued gets the same refusal as a forgotten one.
    expect((await readEvents(small.id, 'ZZZ')).errors[0]?.message).toMatch('SYNC_CURSOR_TOO_OLD');
  });
});

describe('who may read', () => {
  const start = `query SnapshotStart($orgId: ID!) { snapshotStart(orgId: $orgId) { snapshotId } }`;

  it.each([
    ['a stranger', stranger, small.id, 'ForbiddenError'],
    ['somebody who has not accepted yet', invited, small.id, 'ForbiddenError'],
    ['an account without Telegram', { telegramUserId: null }, small.id, 'ForbiddenError'],
    ['anybody, of a workspace that is not there', owner, 'workspace-0', 'NotFoundError'],
  ])('refuses %s', async (_who, sender, orgId, errorType) => {
    const { status, errors } = await ask(backend, sender, start, { orgId });
    // A refusal is reported among the errors of the body, while the HTTP status stays 200.
    expect({ status, errorType: errors[0]?.errorType }).toEqual({ status: 200, errorType });
  });

  it('lists an invited person the workspace, with their own membership only', async () => {
    const query = `query Bootstrap { bootstrap { organizations { id } memberships { telegramUserId invitationStatus } } }`;
    const { data } = await ask(backend, invited, query);
    expect(data).toMatchObject({
      bootstrap: { memberships: expect.arrayContaining([{ ...invited, invitationStatus: 'pending' }]) },
    });
    expect(JSON.stringify(data)).toContain(small.id);
    // An id without a workspace gets empty lists here, whereas `snapshotStart` refuses a person
    // who is not a member.
    const nothing = await ask(backend, { telegramUserId: '1' }, query);
    expect(nothing.data).toEqual({ bootstrap: { organizations: [], memberships: [] } });
  });
});
