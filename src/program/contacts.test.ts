/*
 * Checks that the local copy of a workspace's contacts ends up equal to what the backend lets the
 * user see. The tests cover an import that fails in part, the question of which changes cause a
 * full reload, and a long random run with kills, lost connections and changes by colleagues. The
 * helpers work on the current `program` and `organizationId`, so a test sets the organization and
 * starts a program before it uses them. The comparison is mostly retried, because changes reach
 * the copy with a delay.
 */
import { rmSync, writeFileSync } from 'node:fs';
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { stirContacts, stirWorkspace } from '../../sandbox/backend';
import { createStage, type Stage, type StagedProgram } from '../../sandbox/in-process';
import { createRandom } from '../../sandbox/world';
import { contactCacheTables } from '../core/account';
import type { AnswerOf, InvokeChannel, PayloadOf } from '../core/bridge/contract';
import { StateTable } from '../domains/contacts/persistence/projection-state';
import { getDb } from '../services/sqlite';
import type { ContactRecord } from '../shared/contact-records';

const MAX_TEST_MS = 120_000;
/**
 * For vi.waitFor: tries every 10 ms and gives up after 30 seconds.
 */
const patiently = { interval: 10, timeout: 30_000 };

let stage: Stage;
/**
 * Replaced by each start. The helpers read it when they are called, so after a restart they talk
 * to the new program.
 */
let program: StagedProgram;
/**
 * Each test must set this before it opens the workspace; the helpers below do not check it.
 */
let organizationId: string;

beforeAll(async () => {
  stage = await createStage({ world: { workspaceSizes: [12, 12] } });
}, MAX_TEST_MS);
afterEach(async () => {
  vi.restoreAllMocks();
  // Each test has to leave a program behind that can still be quit, so a test that quits by itself
  // starts another one.
  await quit();
});
afterAll(() => stage.close());

const ask = <C extends InvokeChannel>(channel: C, payload: PayloadOf<C>) =>
  program.page.invoke(channel, payload) as Promise<AnswerOf<C>>;
const openWorkspace = () => ask('sync:setActiveOrg', { orgId: organizationId });
const directory = () => stage.backend.contacts.of(organizationId);
/**
 * Reads one page of up to 200 contacts, so a workspace in these tests must not grow beyond that.
 */
const listAll = async () => (await ask('contacts:list', { organizationId, limit: 200 })).items;

async function start(profile: string): Promise<void> {
  program = await stage.start(profile);
  await program.establish();
}

async function quit(): Promise<void> {
  program.shell.app.quit();
  await program.ended;
}

/** A power cut: the database is restored to its present state, whatever the program writes while it quits. */
async function kill(): Promise<void> {
  // Path and content are taken while the database is still open; quitting comes after, so its
  // writes are not in the copy.
  const [path, content] = [getDb().name, getDb().serialize()];
  await quit();
  // A write-ahead log left from the quit could be replayed over the restored file and bring back
  // what the power cut should have lost.
  for (const suffix of ['-wal', '-shm']) rmSync(path + suffix, { force: true });
  writeFileSync(path, content);
}

/** Every stored row belongs to a contact that the user may see, and matches the backend. */
async function expectExactCopy(): Promise<void> {
  const { userId } = stage.world;
  const visible = directory().visibleTo(userId);
  // Sorted on both sides, as the order of labels does not matter.
  const labelNames = (ids: readonly string[]) => ids.map((id) => directory().labels.get(id)?.name).sort();
  const expected = visible.map((contact) => ({
    id: contact.id,
    name: contact.name,
    visibility: contact.visibility,
    owner: contact.ownerId,
    isIncluded: contact.holders.some((holder) => holder.userId === userId),
    subgroupId: contact.subgroup?.id ?? null,
    labels: labelNames([...contact.labelIds.company, ...contact.labelIds.position]),
    notes: [contact.sharedNotesRev, contact.privateNotesRevs[userId] ?? null],
    policy: [directory().policyRevision, 'fresh'],
  }));
  // Brings a stored record into the shape of `expected`, so that both sides can be compared whole.
  const shown = (record: ContactRecord) => ({
    id: record.id,
    name: record.name,
    visibility: record.visibilityMode,
    owner: record.recordOwnerId,
    isIncluded: record.viewerAccess !== null,
    subgroupId: record.subgroupId,
    labels: [...record.companies, ...record.positions].map(({ name }) => name).sort(),
    notes: [record.sharedNotesRev, record.privateNotesRev],
    policy: [record.policyRevision, record.capabilityFreshness],
  });
  // Keyed by id, so the order in which the contacts are listed plays no part.
  const byId = <Item extends { id: string }>(items: Item[]) => new Map(items.map((item) => [item.id, item]));
  expect(byId((await listAll()).map(shown))).toEqual(byId(expected));

  for (const table of [
    ...contactCacheTables,
    'workspace_contact_subgroups',
    'workspace_contact_attribute_assignments',
  ]) {
    const ids = getDb().prepare(`SELECT DISTINCT contact_id FROM ${table}`).pluck().all();
    // Passes if each stored id is among the visible ones. Visible contacts without a row are fine,
    // and so is an empty table; a row for a contact the user may no longer see is not.
    expect(
      visible.map(({ id }) => id),
      table,
    ).toEqual(expect.arrayContaining(ids));
  }
  // Notes marked 'only_me' may be stored just for their own author.
  const foreignNotes = getDb().prepare(
    "SELECT * FROM workspace_contact_notes WHERE visibility = 'only_me' AND author_telegram_user_id <> ?",
  );
  expect(foreignNotes.all(userId)).toEqual([]);
}

it(
  'reports just the batch that failed of an import of 120 people',
  async () => {
    organizationId = 'workspace-1';
    await start(stage.newProfile());
    await openWorkspace();
    const before = (await listAll()).length;
    // The ids run from 7000 to 7119.
    const ids = Array.from({ length: 120 }, (_, place) => String(7000 + place));
    // This rule serves one request, so the first batch goes through and the failure prepared next
    // falls on the second.
    stage.backend.answer('ImportContacts', ({ proceed }) => proceed(), 1);
    stage.backend.fail('ImportContacts', { kind: 'graphql', message: 'Throttled' });

    const result = await ask('contacts:runWorkflow', {
      requestId: 'import',
      kind: 'import',
      organizationId,
      contacts: ids.map((telegramUserId) => ({ telegramUserId, name: 'Somebody', sharingMode: 'workspace' })),
    });

    // The batches hold 50, 50 and 20 people. The second one fails, so 7050 to 7099 are reported
    // with the error, while the other 70 succeed in their original order.
    expect(result.failures).toEqual(ids.slice(50, 100).map((key) => ({ key, error: 'Throttled' })));
    expect(result.succeeded).toEqual([...ids.slice(0, 50), ...ids.slice(100)]);
    expect(result.contacts.map(({ telegramUserId }) => telegramUserId)).toEqual(result.succeeded);
    expect(await ask('contacts:stats', { organizationId })).toMatchObject({ total: before + 70 });
    await vi.waitFor(expectExactCopy, patiently);
  },
  MAX_TEST_MS,
);

it(
  'loads the contacts anew only when somebody’s rights have changed',
  async () => {
    organizationId = 'workspace-1';
    const { backend, world } = stage;
    const change = (field: string, input: object) =>
      backend.act(world.userId, field, { input: { organizationId, ...input } });
    // Each full load begins with one such request, so their number is the number of loads.
    const loads = () => backend.requests('ContactSnapshotStart').length;
    await start(stage.newProfile());
    await openWorkspace();
    // Waits for the live connections first, so that the changes below can be noticed without the
    // workspace being opened again.
    await vi.waitFor(() => expect(backend.subscriptions()).toHaveLength(4), patiently);
    await vi.waitFor(expectExactCopy, patiently);
    // Taken once the copy is exact, so the load of the first start is not counted as one caused by
    // a change.
    const before = loads();
    const subgroupId = backend.world.workspace(organizationId)!.active('subgroup')[0]!.id;
    const synced = backend.requests('SyncContacts').length;
    // A new name changes nobody's rights, so a sync has to be enough to bring it in.
    await change('updateSubgroup', { subgroupId, name: 'Renamed' });
    await backend.arrived('SyncContacts', synced + 1);
    await vi.waitFor(expectExactCopy, patiently);
    backend.fail('UpdateContact', { kind: 'graphql', message: 'Not Authorized', errorType: 'Unauthorized' });
    const scope = { organizationId, contactId: (await listAll())[0]!.id };
    // The refusal is expected. What matters is that it leads to another sync, awaited next, and
    // not to a full load.
    await ask('contacts:update', { ...scope, firstName: 'Ada', lastName: '' }).catch(() => {});
    await backend.arrived('SyncContacts', synced + 2);
    await vi.waitFor(expectExactCopy, patiently);
    expect(loads()).toBe(before);
    // The contrast to the steps before: after a new subgroup exactly one more load is expected.
    await change('createSubgroup', { name: 'New' });
    await vi.waitFor(expectExactCopy, patiently);
    expect(loads()).toBe(before + 1);
  },
  MAX_TEST_MS,
);

describe('while colleagues change the contacts and the program is killed, cut off and loaded anew', () => {
  it.each([1, 2])(
    'the copy ends as exactly what the user may see (seed %i)',
    async (seed) => {
      const { backend, world } = stage;
      organizationId = `workspace-${seed}`;
      // The seed fixes the random choices, so a failing run can be repeated with the same ones;
      // the timing may still differ.
      const random = createRandom(seed);
      const profile = stage.newProfile();
      // Placed on the prototype, so it records the calls of every instance, also after restarts.
      // The real method still runs.
      const repairs = vi.spyOn(StateTable.prototype, 'requestRepair');
      const stir = () => stirContacts(backend, organizationId, { random, count: random.between(3, 15) });
      const changeMembers = () =>
        stirWorkspace(backend, organizationId, { random, count: 3, spare: [world.userId] });
      const settle = () =>
        vi.waitFor(async () => {
          // Opens the workspace at each attempt, so a failure left over from the last trouble is
          // simply tried again.
          await openWorkspace();
          await expectExactCopy();
        }, patiently);
      /** Runs `act` before the answer to the next request of a new baseline arrives. */
      const during = async (operation: string, act: () => Promise<void>) => {
        const release = backend.hold(operation);
        // Waits for one request more than were sent so far: after four, for the fifth. The count
        // is taken before the change that causes the request.
        const arrived = backend.arrived(operation, backend.requests(operation).length + 1);
        await backend.act(world.userId, 'createSubgroup', { input: { organizationId, name: 'New' } });
        openWorkspace().catch(() => {}); // it fails when the program is killed meanwhile
        await arrived;
        // Started but not awaited yet, so colleagues make their changes while `act` runs and the
        // answer is still held back. Awaiting it before the release could block an `act` that
        // depends on that answer.
        const acting = act();
        await stir();
        release();
        await acting;
      };
      // Starts on the same profile, and so on the database as it was at the moment of the kill.
      const restart = async () => {
        await kill();
        await start(profile);
      };
      const troubles = [
        stir,
        changeMembers,
        () => during('SnapshotContacts', restart),
        () => during('SyncContacts', restart),
        () => during('SnapshotContacts', async () => {}),
        async () => {
          backend.setReachable(false);
          await stir();
          if (random.chance(0.5)) directory().forgetChanges();
          // Awaited while the backend cannot be reached, so opening must succeed without it; a
          // rejection would end the test.
          await openWorkspace();
          backend.setReachable(true);
        },
        async () => {
          backend.live.repeat(random.between(1, 3));
          await stir();
          backend.dropSockets();
          backend.fail(random.pick(['SyncContacts', 'SyncContactAttributes']), { kind: 'answer-lost' });
        },
      ];

      await start(profile);
      await settle();
      // The list holds the seven troubles twice and 14 are drawn, so one can strike again a copy
      // that already went through it.
      for (const trouble of random.sample([...troubles, ...troubles], 2 * troubles.length)) {
        // Fills the caches, so that rows left behind would be found.
        for (const { id: contactId, accessRev, viewerCapabilities } of random.sample(await listAll(), 10)) {
          const scope = { organizationId, contactId };
          // Some of these requests may be refused, which does no harm here, as they only serve to
          // fill the caches. Without the capability the last entry is just `false`.
          await Promise.allSettled([
            ask('contacts:refreshNotes', scope),
            ask('contacts:timeline', scope),
            viewerCapabilities.canManageIncludedPeople &&
              ask('contacts:includedPeople', { ...scope, accessRevision: accessRev }),
          ]);
        }
        await trouble();
        // Further changes after the trouble show that the copy still follows the backend and did
        // not merely survive.
        await stir();
        await settle();
      }

      // A start audits the copy against the backend's own hashes. No audit may have found anything to repair.
      await quit();
      await start(profile);
      await openWorkspace();
      const auditedCursor = getDb().prepare('SELECT integrity_cursor FROM contact_projection_state').pluck();
      // Waits until the audit has reached the newest change of the backend; checked earlier, the
      // list of repairs could be empty just because the audit had not finished.
      await vi.waitFor(() => expect(auditedCursor.get()).toBe(directory().tipCursor), patiently);
      // The fourth argument of a repair request is its code. Repairs for other reasons are allowed
      // during the troubles; those whose code contains INTEGRITY are not, over all starts of this
      // test.
      expect(repairs.mock.calls.map(([, , , code]) => code).filter((code) => /INTEGRITY/.test(code))).toEqual(
        [],
      );
    },
    MAX_TEST_MS,
  );
});
