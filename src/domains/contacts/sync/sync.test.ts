/*
 * Runs contact and label synchronisation through the real coordinator, gateway and repositories,
 * with only the transport replaced by scripted answers. A test queues answers per operation in
 * `world.next`, starts a run, then compares the number of requests, the stored projection state
 * and the announced tables. Operations with nothing queued get the usual answers, which let a run
 * take a baseline and reach the tip without trouble. `world` is rebuilt before each test, and time
 * passes only when a test advances the manual clock. The first block applies the same cases to
 * both projections; the later tests cover what is particular to contacts, labels, live batches and
 * hashing.
 */
import { createHash } from 'node:crypto';
import { beforeEach, describe, expect, it } from 'vitest';
import { canonicalJson } from '../../../shared/canonical-json';
import { ManualClock } from '../../../shared/concurrency';
import { SyncCancelToken, SyncEventEmitter } from '../../../sync';
import { contactOperationDocuments } from '../backend/documents';
import { ContactsGraphqlGateway } from '../backend/gateway';
import { bundleOf, createTestRepositories, eventOf, optionOf, org, policy, viewer } from '../testing';
import { ContactSyncCoordinator } from './coordinator';
import { localContactRootHash } from './integrity';

type Key = keyof typeof contactOperationDocuments;

/**
 * The cursor equals both the tip and the baseline's cursor, so a catch-up right after a baseline
 * ends with its first request.
 */
const tip = { events: [], nextCursor: 'c1', tipCursor: 'c1', policyRevision: policy };
/**
 * The cursor matches no stored one, so `verifyIntegrity` returns before it compares any rows.
 * Tests that want the comparison set `auditCursor` to "c1"; the count of 0 then differs from the
 * one stored row.
 */
const audit = { auditCursor: 'elsewhere', policyRevision: policy, hashVersion: 8, count: 0, rootHash: '' };
const start = { snapshotId: 'snapshot', baselineCursor: 'c1', policyRevision: policy };
const usualAnswers: Partial<Record<Key, object>> = {
  snapshotStart: start,
  snapshotPage: { items: [bundleOf('c')], nextToken: null },
  sync: tip,
  integrityStart: audit,
  attributeSnapshotStart: start,
  attributeSnapshotPage: { items: [optionOf('a')], nextToken: null },
  attributeSync: tip,
  attributeIntegrityStart: audit,
};

function setUp() {
  const stored = createTestRepositories();
  const clock = new ManualClock();
  const token = new SyncCancelToken();
  const asked: Key[] = [];
  const announced: string[] = [];
  /** Answers that are used before the default ones: a value, or a function that returns or throws one. */
  const next: Partial<Record<Key, unknown[]>> = {};
  const api = new ContactsGraphqlGateway({
    async request<Data>(query: string) {
      // The transport sees only the query text, so the operation is found by its document. The
      // answer must then be wrapped in that operation's root field.
      const [key, { rootField }] = Object.entries(contactOperationDocuments).find(
        ([, { document }]) => document === query,
      )!;
      // Recorded before the answer is produced, so requests that fail are counted too.
      asked.push(key as Key);
      const queued = next[key as Key];
      // Checks the length and not the value, because a queued null is itself an answer: it stands
      // for a record that the backend left out.
      const answer = queued?.length ? queued.shift() : usualAnswers[key as Key];
      // A function runs only when its request is made, so it can throw or change the world while
      // the runner is waiting.
      return { [rootField]: typeof answer === 'function' ? answer() : answer } as Data;
    },
  });
  const emitter = new SyncEventEmitter({
    broadcastDbChanged: ({ tables }) => announced.push(tables.join()),
    broadcastSyncState() {},
  });
  const sync = new ContactSyncCoordinator({ ...stored.repositories, api, emitter, clock });
  const count = (key: Key) => asked.filter((other) => other === key).length;
  return { ...stored, clock, token, announced, next, sync, count };
}

/**
 * Created here as well so that the first `beforeEach` has a database to close. Helpers must read
 * `world` when called, since a copy taken earlier would belong to a closed database.
 */
let world = setUp();
beforeEach(() => {
  world.db.close();
  world = setUp();
});

const failure = (message: string) => () => {
  throw new Error(message);
};

/**
 * Changes something after the request was sent but before the runner sees the answer, which is
 * where its checks after each `await` matter.
 */
const answerAfter = (act: () => unknown, answer: unknown) => () => {
  act();
  return answer;
};

describe.each([
  {
    code: 'CONTACT',
    run: 'runContacts',
    mark: 'markContactFailure',
    store: 'contacts',
    opening: 'snapshotStart',
    page: 'snapshotPage',
    changes: 'sync',
    check: 'integrityStart',
  },
  {
    code: 'CONTACT_ATTRIBUTE',
    run: 'runAttributes',
    mark: 'markAttributeFailure',
    store: 'labels',
    opening: 'attributeSnapshotStart',
    page: 'attributeSnapshotPage',
    changes: 'attributeSync',
    check: 'attributeIntegrityStart',
  },
] as const)('$run', ({ code, run: method, mark, store, opening, page, changes, check }) => {
  const run = () => world.sync[method](org, viewer, world.token, () => true);
  const state = () => world[store].getState(viewer, org);

  // The first run makes the baseline, a catch-up and an audit; the second only catches up, as the
  // clock has not moved. An audit is skipped while less than the interval has passed, so exactly
  // 15 minutes is enough for the next.
  it('takes one baseline, and audits once in 15 minutes', async () => {
    await run();
    await run();
    expect(state()).toMatchObject({ status: 'SYNCED', initialized: 1, cursor: 'c1' });
    expect([opening, changes, check].map(world.count)).toEqual([1, 2, 1]);
    await world.clock.advance(15 * 60_000);
    await run();
    expect(world.count(check)).toBe(2);
  });

  // The stuck token needs two pages: the first moves from null to "t", the second returns "t"
  // again. The expired cursor needs three failures, because the first two are each repaired with a
  // new baseline and the third is thrown.
  it.each([
    ['a stuck token', page, Array(2).fill({ items: [], nextToken: 't' }), `${code}_SNAPSHOT_TOKEN_STUCK`],
    ['an absent snapshot page', page, [null], 'INVALID_SERVER_RESPONSE'],
    ['an absent catch-up page', changes, [null], 'INVALID_SERVER_RESPONSE'],
    ['events that move no cursor', changes, [{ ...tip, events: [{}] }], `${code}_SYNC_CURSOR_NOT_ADVANCING`],
    [
      'a cursor that expires again and again',
      changes,
      Array(3).fill(failure('Cursor has expired')),
      'expired',
    ],
  ])('fails on %s', async (_case, key, answers, message) => {
    world.next[key] = answers;
    await expect(run()).rejects.toThrow(message);
  });

  it('repairs an expired cursor within the run', async () => {
    world.next[changes] = [failure('The CURSOR has expired')];
    await run();
    expect([world.count(opening), state()?.status]).toEqual([2, 'SYNCED']);
  });

  // Each null event is a gap. Two gaps are asked for again and the third request succeeds, so one
  // baseline is enough. A third gap ends the waiting with an expired cursor, which is repaired by
  // a second baseline before the last queued page moves the cursor to "c2".
  it.each([
    [2, 1],
    [3, 2],
  ])(
    'passes over no change that could not be given (%i failures in a row, %i baselines)',
    async (gaps, baselines) => {
      const page = { ...tip, nextCursor: 'c2', tipCursor: 'c2' };
      world.next[changes] = [...Array(gaps).fill({ ...page, events: [null] }), page];
      await run();
      expect([world.count(opening), state()?.cursor]).toEqual([baselines, 'c2']);
    },
  );

  it('asks for an empty page short of the tip again with growing pauses, and gives up', async () => {
    world.next[changes] = Array(7).fill({ ...tip, tipCursor: 'c2' });
    // The expectation is attached before the clock moves, so the rejection already has a handler
    // when it comes.
    const outcome = expect(run()).rejects.toThrow(`${code}_SYNC_TOO_MANY_ITERATIONS`);
    const counts: number[] = [];
    // The second request comes at 250 ms and the third 500 ms later; the steps of 1 ms show that
    // neither comes early. The remaining pauses fit into 15 seconds, and the seventh empty page
    // ends the run.
    for (const ms of [249, 1, 499, 1, 15_000]) {
      await world.clock.advance(ms);
      counts.push(world.count(changes));
    }
    expect(counts).toEqual([1, 2, 2, 3, 7]);
    await outcome;
  });

  it('keeps a repair that was requested while a page was in flight', async () => {
    // The page arrives after the repair request. Applying it must not set the status back to
    // SYNCED, or the next run would take no baseline.
    world.next[changes] = [answerAfter(() => world[store].requestRepair(viewer, org, 'STALE'), tip)];
    await run();
    expect(state()).toMatchObject({ status: 'REPAIRING', last_error_code: 'STALE' });
    await run();
    expect([world.count(opening), state()?.status]).toEqual([2, 'SYNCED']);
  });

  it('finishes no baseline of a workspace that was left', async () => {
    // Cancelled while the first page is in flight, so the page is never staged. The state keeps
    // BASELINE_LOADING, which makes a later run start the baseline again.
    world.next[page] = [answerAfter(() => world.token.cancel(), usualAnswers[page])];
    await run();
    expect(state()).toMatchObject({ status: 'BASELINE_LOADING', initialized: 0 });
  });

  it('is loaded anew after an audit that differs', async () => {
    world.next[check] = [{ ...audit, auditCursor: 'c1' }];
    await run();
    await run();
    expect([world.count(opening), state()?.status]).toEqual([2, 'SYNCED']);
  });

  it('is not, when a live change has overtaken the audit', async () => {
    // An empty batch is enough to change the live write count. The rows still differ from the
    // audit, but the difference is then ignored and no repair is requested.
    world.next[check] = [
      answerAfter(() => world[store].applyLiveBatch(viewer, org, []), { ...audit, auditCursor: 'c1' }),
    ];
    await run();
    await run();
    expect(world.count(opening)).toBe(1);
  });

  // Any mention of a cursor asks for a repair, but a snapshot only together with "expired"; hence
  // a busy snapshot merely degrades. The first message is 300 characters long and shows the cut at
  // 120.
  it.each([
    ['NetworkError: '.padEnd(300, 'x'), 'DEGRADED'],
    ['Snapshot is busy', 'DEGRADED'],
    ['SNAPSHOT_EXPIRED', 'REPAIRING'],
    ['Bad Cursor', 'REPAIRING'],
  ])('records the failure %# as it calls for', async (message, status) => {
    await run();
    world.sync[mark](viewer, org, message);
    expect(state()).toMatchObject({ status, last_error_code: message.slice(0, 120) });
  });
});

it('waits for the record of a change that has come live, and loads all anew for one that has not', async () => {
  const run = async (...events: object[]) => {
    const page = { ...tip, nextCursor: 'c2', tipCursor: 'c2' };
    world.next.sync = events.map((event) => ({ ...page, events: [event] }));
    await world.sync.runContacts(org, viewer, world.token, () => true);
    const { status, cursor } = world.contacts.getState(viewer, org)!;
    return [world.count('snapshotStart'), status, cursor];
  };
  const unreadable = (at: number) => Array(3).fill(eventOf('c', at, { bundle: undefined }));
  // The baseline already holds "c" at revision 1, so the unreadable change is passed over after
  // three requests. The cursor stays at "c1", so the next run asks again and reaches "c2" once the
  // bundle is given. Revision 2 is not in the copy, which forces a second baseline and brings the
  // cursor back to "c1".
  expect(await run(...unreadable(1))).toEqual([1, 'SYNCED', 'c1']);
  expect(await run(eventOf('c', 1, { bundle: bundleOf('c') }))).toEqual([1, 'SYNCED', 'c2']);
  expect(await run(...unreadable(2))).toEqual([2, 'SYNCED', 'c1']);
});

// The audit cases work although the audit's cursor matches nothing, because objections are raised
// before the cursors are compared. The state table is announced alone for the repair request, then
// together with the rows once they are reloaded.
it.each([
  ['sync', { ...tip, policyRevision: 'P2' }],
  ['integrityStart', { ...audit, policyRevision: 'P2' }],
  ['integrityStart', { ...audit, hashVersion: 9 }],
] as const)('loads the contacts anew when %s answers %j', async (key, answer) => {
  world.next[key] = [answer];
  await world.sync.runContacts(org, viewer, world.token, () => true);
  expect(world.count('snapshotStart')).toBe(2);
  expect(world.announced.slice(-2)).toEqual([
    'contact_projection_state',
    'workspace_contacts,contact_projection_state',
  ]);
});

it('loads the labels anew when two have one name, and refuses more than 10,000', async () => {
  const run = () => world.sync.runAttributes(org, viewer, world.token, () => true);
  // The stored label is named "a", so the two names clash although they differ in case.
  const events = [{ op: 'UPSERT', option: optionOf('b', { name: 'A' }) }];
  world.next.attributeSync = [{ events, nextCursor: 'c2', tipCursor: 'c2' }];
  await run();
  expect(world.count('attributeSnapshotStart')).toBe(2);

  world.labels.requestRepair(viewer, org, 'AGAIN');
  // All items share one id, so the limit applies to the items received and not to distinct labels.
  // The error comes from the baseline, outside the part of the run that repairs, and so reaches
  // the caller.
  world.next.attributeSnapshotPage = [{ items: Array(10_001).fill(optionOf('a')), nextToken: null }];
  await expect(run()).rejects.toThrow('CONTACT_ATTRIBUTE_WORKSPACE_LIMIT_EXCEEDED');
});

it('applies the labels of a live batch, removed ones as deleted, and names what has changed', () => {
  const events = [
    eventOf('', 2, { changeKind: 'attributes', op: 'REMOVE', option: optionOf('a') }),
    eventOf('c', 2, { changeKind: 'notes', bundle: bundleOf('c') }),
  ].map((event) => ({ ...event, eventKind: 'SHARED_CORE_UPSERT' }));
  world.sync.applyLiveBatch(viewer, org, { organizationId: org, events });
  expect(world.labels.get(viewer, org, 'company', 'a')?.deleted).toBe(true);
  expect(world.announced).toEqual([
    'workspace_contacts,contact_attribute_options,workspace_contact_notes,workspace_contact_timeline',
  ]);
  world.sync.activateViewer(viewer);
  world.sync.activateViewer('2000');
  expect([world.labels.integrityRows(viewer, org), world.contacts.get(viewer, org, 'c')]).toEqual([[], null]);
});

it('shows no hidden contact for a live event that a baseline overtook, and new ones by the catch-up', async () => {
  const run = () => world.sync.runContacts(org, viewer, world.token, () => true);
  const names = () =>
    world.contacts.listPage({ viewerId: viewer, organizationId: org }).items.map(({ name }) => name);
  const upsert = (id: string, fields: object) => ({
    ...eventOf(id, 2, fields),
    eventKind: 'SHARED_CORE_UPSERT',
  });
  const created = upsert('new', { bundle: bundleOf('new') });
  await run();
  // Only "c" is in the baseline. Its access is withdrawn at revision 2, but the bundle that
  // follows carries revision 3 and wins. The other ids are unknown locally, and a live event alone
  // must not make them visible.
  const events = [
    upsert('hidden', { bundle: bundleOf('hidden') }),
    upsert('deleted', { sharedCore: bundleOf('deleted').sharedCore }),
    { ...eventOf('c', 2, { granted: false }), eventKind: 'WORKSPACE_ACCESS_SET' },
    upsert('c', { bundle: bundleOf('c', { name: 'changed' }, 3) }),
    created,
  ];
  world.sync.applyLiveBatch(viewer, org, { organizationId: org, events });
  expect(names()).toEqual(['changed']);

  // The same event that had no visible effect when live adds the contact when the catch-up brings
  // it.
  world.next.sync = [{ ...tip, events: [created], nextCursor: 'c2', tipCursor: 'c2' }];
  await run();
  expect(names()).toEqual(['changed', 'new']);
});

it('hashes the contacts as the backend sent them, in the English order of their ids', async () => {
  const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');
  // Plain code unit order would put "B" before "a", and order by name would put "a" last because
  // it is named "z". Only the order by id that ignores case gives a, B, c.
  const bundles = ['a', 'B', 'c'].map((id) =>
    bundleOf(id, { firstName: '', lastName: '', name: id === 'a' ? 'z' : id }),
  );
  world.load(...bundles);
  const lines = bundles.map((bundle) => [
    bundle.sharedCore.id,
    bundle.sharedCore.sharedRev,
    sha256(canonicalJson(bundle)),
  ]);
  expect(await localContactRootHash(world.contacts, viewer, org)).toEqual({
    count: 3,
    rootHash: sha256(lines.map((line) => `${line.join('\0')}\n`).join('')),
  });
});
