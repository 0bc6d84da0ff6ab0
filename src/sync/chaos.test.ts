import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type Backend, createBackend, type Failure } from '../../sandbox/backend';
import { createRandom, generateWorld } from '../../sandbox/world';
import { openTestDatabase } from '../services/sqlite/testing';
import { delay } from '../shared/concurrency';
import { workspaceMutations } from '../shared/graphql';
import type { OrgPatchBatch } from '../shared/workspace-records';
import { GraphqlClient } from './graphql/client';
import { listLocalOrgEntities, orgRootHash } from './integrity/hash';
import { recordTables } from './projection/tables';
import { createTestEngine, TestClock, type TestEngine } from './testing';

// The worst case: people change the workspaces while the network, the tokens, the backend and the
// program itself fail, singly and together. When all have returned, the local rows must be the backend's.

/** Time is counted in turns of the event loop, which a slow machine has as many of as a fast one. */
const TURN_MS = 25;
const STEPS = Number(process.env.CHAOS_STEPS ?? 400);
const MAX_STEP_MS = 3_500;
const MAX_FAILURE_MS = 37_500;
/** Long enough for the slowest of the engine's paces, which asks for the list of workspaces. */
const RECOVERY_MS = 375_000;
const RECOVERY_STEP_MS = 2_500;

const SEED = Number(process.env.CHAOS_SEED ?? 20_260_301);
const random = createRandom(SEED);
const clock = new TestClock();

async function pass(ms: number): Promise<void> {
  for (let passedMs = 0; passedMs < ms; passedMs += TURN_MS) {
    await nextTurn();
    clock.advance(TURN_MS);
  }
}

let backend: Backend;
let program: Program;

beforeEach(async () => {
  vi.spyOn(Math, 'random').mockImplementation(createRandom(SEED + 1).fraction);
  // Long computations pause by this clock, and must pause at the same places in every run.
  let looks = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => looks++ / 10);
  backend = await createBackend({
    clock: () => clock.now(),
    world: generateWorld({ seed: 7, workspaceSizes: [60, 700], nowMs: clock.now() }),
  });
  await (await fetch(backend.url)).text(); // the first request waits for a parser to be compiled on another thread
  vi.spyOn(GraphqlClient.prototype, 'request');
  program = new Program(backend.world.description.userId);
});

afterEach(async () => {
  await program.stop();
  await backend.close();
});

it("ends with exactly the backend's rows, whatever has failed on the way", { timeout: 120_000 }, async () => {
  void program.start();
  const endings = new Set<() => void>();
  for (let step = 0; step < STEPS; step++) {
    if (random.chance(0.6)) await changeSomething();
    if (random.chance(0.4)) {
      const end = random.pick(failures)();
      endings.add(end);
      clock.after(random.between(0, MAX_FAILURE_MS), () => endings.delete(end) && end());
    }
    if (random.chance(0.3)) program.sync(); // during whatever fails just now
    await pass(random.between(0, MAX_STEP_MS));
  }
  for (const end of endings) end();
  endings.clear();

  // The open workspace recovers by itself; the other one when it is opened.
  const { selected } = program;
  const other = backend.world.activeWorkspaces().find(({ id }) => id !== selected)?.id as string;
  await expectRecovery(selected);
  program.select(other);
  await expectRecovery(other);
  expect(program.statuses).toContain('DEGRADED'); // else nothing was put to the test
});

// ------------------------------------------------------------------------------------------------ the program

/** The program as its user leaves it running: the page signs in and selects a workspace, and nobody presses a key. */
class Program {
  engine: TestEngine | null = null;
  providerIsThere = true;
  private readonly db = openTestDatabase();
  selected = 'workspace-1';
  /** Every status that a workspace has been in. */
  readonly statuses = new Set<string | undefined>();

  constructor(private readonly userId: string) {}

  async start(): Promise<void> {
    const engine = createTestEngine({
      endpoint: backend.url,
      clock,
      db: this.db,
      telegramUserId: this.userId,
      getToken: async () => {
        if (this.providerIsThere) return backend.identity.token(this.userId);
        throw Object.assign(new Error('TOKEN_PROVIDER_UNAVAILABLE'), { code: 'TOKEN_PROVIDER_UNAVAILABLE' });
      },
    });
    this.engine = engine;
    engine.broadcasts.onSyncState(({ status }) => this.statuses.add(status));
    while (this.engine === engine) {
      try {
        await engine.supervisor.setSession({ idToken: backend.identity.token(this.userId) });
        this.select(this.selected);
        return;
      } catch {
        await delay(clock, 2_500); // the page tries to sign in again
      }
    }
  }

  async stop(): Promise<void> {
    const { engine } = this;
    this.engine = null;
    await engine?.kill();
  }

  select(orgId: string): void {
    this.selected = orgId;
    this.engine?.supervisor.setActiveOrg(orgId).catch(() => {}); // the workspace's state reports a failure
  }

  /** Asks for the latest, as many a command does. */
  sync(): void {
    this.engine?.supervisor.reconcileOrganizationIfActive(this.selected).catch(() => {}); // the account is signed out
  }

  setProvider(isThere: boolean): void {
    this.providerIsThere = isThere;
    this.engine?.supervisor.setTokenProviderReady(isThere);
  }
}

async function expectRecovery(orgId: string): Promise<void> {
  const endMs = clock.now() + RECOVERY_MS;
  for (;;) {
    // No response is held back any more; the time that one still takes does not count as the engine's.
    await Promise.allSettled(
      vi.mocked(GraphqlClient.prototype.request).mock.results.map(({ value }) => value),
    );
    await pass(RECOVERY_STEP_MS);
    try {
      return await expectExactCopy(orgId);
    } catch (error) {
      if (clock.now() >= endMs) throw error;
    }
  }
}

async function expectExactCopy(orgId: string): Promise<void> {
  const engine = program.engine as TestEngine;
  const workspace = backend.world.workspace(orgId);
  const viewerId = backend.world.description.userId;
  const audit = (await backend.act(viewerId, 'integrityStart', { orgId })) as { rootHash: string };
  expect(await orgRootHash(await listLocalOrgEntities(engine.database, orgId))).toBe(audit.rootHash);
  for (const kind of ['subgroup', 'group_chat', 'membership'] as const) {
    const { name, columns } = recordTables[kind];
    const stored = engine.db
      .prepare(
        `SELECT ${columns.join(', ')} FROM ${name} WHERE organizationId = ? AND status = 'active' ORDER BY id`,
      )
      .all(orgId);
    const expected = (workspace?.active(kind) ?? [])
      .map((record) =>
        Object.fromEntries(columns.map((column) => [column, Reflect.get(record, column) ?? null])),
      )
      .sort((a, b) => (String(a.id) < String(b.id) ? -1 : 1));
    expect(stored).toEqual(expected);
  }
}

// -------------------------------------------------------------------------------------------------- the world

/** Somebody changes a workspace; what the backend refuses changes nothing. */
async function changeSomething(): Promise<void> {
  const workspace = random.pick(backend.world.activeWorkspaces());
  const organizationId = workspace.id;
  const viewerId = backend.world.description.userId;
  const members = workspace.active('membership');
  const owner = members.find(({ role, entityType }) => role === 'owner' && entityType === 'organization');
  const others = members.filter(
    ({ telegramUserId }) => telegramUserId !== viewerId && telegramUserId !== owner?.telegramUserId,
  );
  const any = <T>(items: readonly T[]): T | undefined => random.sample(items, 1)[0];
  const targetUserTelegramId = any(others)?.telegramUserId;
  const teammate = any(others.filter(({ entityType }) => entityType === 'subgroup'));
  const subgroupId = any(workspace.active('subgroup'))?.id;
  const chatId = any(workspace.active('group_chat'))?.id;
  const name = `Täam ${random.between(1, 1_000)}`;
  const [field, input] = random.pick<[keyof typeof workspaceMutations, Record<string, unknown>]>([
    ['createSubgroup', { name, avatarType: 'initials', avatarColor: '#66e0c7', avatarIcon: 'rocket' }],
    ['updateSubgroup', { subgroupId, name }],
    ['updateOrganization', { name }],
    ['updateOrganization', { quickLinks: [{ id: 'a', displayText: name, url: 'https://example.org' }] }],
    ['updateOrgMemberRole', { targetUserTelegramId, newRole: random.pick(['admin', 'member']) }],
    ['removeUserFromOrg', { targetUserTelegramId }],
    [
      'removeUserFromSubgroup',
      { targetUserTelegramId: teammate?.telegramUserId, subgroupId: teammate?.entityId },
    ],
    ['updateChatType', { chatId, type: random.pick(['internal', 'external']) }],
    ['addChatToSubgroup', { chatId, subgroupId }],
  ]);
  const variables = { input: { organizationId, ...input } };
  if (random.chance(0.3)) {
    void changeFromProgram(field, variables);
    return;
  }
  await backend.act(owner?.telegramUserId ?? viewerId, field, variables).catch(() => {});
}

/** The program's own user does it: the answer is applied at once, beside whatever the sync is doing. */
async function changeFromProgram(
  field: keyof typeof workspaceMutations,
  variables: Record<string, unknown>,
): Promise<void> {
  const { engine } = program;
  try {
    const answer = await engine?.gql.request<Record<string, OrgPatchBatch>>(
      workspaceMutations[field],
      variables,
    );
    const batch = answer?.[field];
    if (batch) engine?.writer.applyOrgEvents(batch.orgId, batch.events);
  } catch {
    // refused, or the answer was lost: the sync brings what was done
  }
}

const operations = [
  '*',
  'Bootstrap',
  'SnapshotStart',
  'SnapshotSubgroups',
  'SnapshotMemberships',
  'SnapshotChats',
  'OrganizationQuickLinks',
  'SyncOrganization',
  'IntegrityStart',
];

const refusals: Failure[] = [
  { kind: 'http', status: 502 },
  { kind: 'throttled' },
  { kind: 'http', status: 500, body: '{}' },
  { kind: 'graphql', message: 'SYNC_CURSOR_TOO_OLD' },
  { kind: 'graphql', message: 'SNAPSHOT_EXPIRED' },
  { kind: 'graphql', message: 'Something went wrong' },
  { kind: 'unreached' },
  { kind: 'answer-lost' },
];

const once = (happen: () => void) => () => {
  happen();
  return () => {};
};

/** Each starts a failure and returns the function that ends it. */
const failures: ReadonlyArray<() => () => void> = [
  () => {
    backend.setReachable(false);
    return () => backend.setReachable(true);
  },
  () => {
    program.engine?.supervisor.setOnline(false);
    return () => program.engine?.supervisor.setOnline(true);
  },
  () => {
    program.setProvider(false);
    return () => program.setProvider(true);
  },
  () => backend.hold(random.pick(operations)),
  () => backend.live.hold(),
  () => backend.fail(random.pick(operations), random.pick(refusals), random.between(1, 4)),
  once(() => backend.live.lose(random.between(1, 3))),
  once(() => backend.live.repeat(random.between(1, 3))),
  once(() => backend.dropSockets()),
  once(() => backend.expireTokens()),
  once(() => program.select(random.pick(['workspace-1', 'workspace-2']))),
  () => {
    void program.stop();
    return () => {
      if (!program.engine) void program.start();
    };
  },
];
