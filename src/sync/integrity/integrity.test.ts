/*
 * Pins down the workspace hash and the decisions of the audit that relies on it. The hash tests
 * build entities by hand and compare exact texts and digests, because the backend must arrive at
 * the same ones. The audit tests get a fresh setup each time: a database with one subgroup, a
 * clock moved by hand, and a mocked backend whose root matches the stored rows until `backendSays`
 * changes it. An audit leaves a row in the database and a remembered match in the runner, and both
 * steer the next `verify`, so the order of calls within a test matters.
 */
import { createHash } from 'node:crypto';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { createAccountContext } from '../../core/account';
import type { Db } from '../../services/sqlite';
import { openTestDatabase } from '../../services/sqlite/testing';
import { canonicalJson } from '../../shared/canonical-json';
import { ManualClock } from '../../shared/concurrency';
import { AccountDatabase } from '../account-database';
import type { SyncApi } from '../graphql/sync-api';
import { ProjectionWriter } from '../projection/writer';
import { IntegrityRunner, integrityCheckIntervalMs } from './audit';
import { checkDatabase } from './database-check';
import { listLocalOrgEntities, type OrgIntegrityEntity, orgEntityHash, orgRootHash } from './hash';

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');

describe('the hash', () => {
  it('writes values in one way only', () => {
    // Keys go by code unit, so `Z` comes before `b`, unlike the collation that orders entities. An
    // undefined value vanishes from an object but becomes null in an array, where dropping it
    // would shift the others.
    expect(canonicalJson({ b: [undefined, null], a: undefined, Z: 'é"\n\u0001', n: -0, big: 1e21 })).toBe(
      '{"Z":"é\\"\\n\\u0001","b":[null,null],"big":1e+21,"n":0}',
    );
    expect(() => canonicalJson([Number.NaN])).toThrow('Integrity payload numbers must be finite');
  });

  const entity = (entityId: string, payload: object = {}, entityType = 'membership') =>
    ({ entityId, entityType, rev: '1', payload }) as OrgIntegrityEntity;

  it('leaves out what may differ, and tells a number from its text', () => {
    const plain = entity('a', { count: 3 });
    const same = {
      count: 3,
      avatarImage: 'x',
      invitedAt: 'y',
      quickLinks: null,
      __typename: 'T',
      gone: undefined,
    };
    expect(orgEntityHash(entity('a', same))).toBe(orgEntityHash(plain));
    expect(orgEntityHash(plain)).toBe(
      sha256('{"entityId":"a","entityType":"membership","payload":{"count":3},"rev":"1"}'),
    );
    expect(orgEntityHash(entity('a', { count: '3' }))).not.toBe(orgEntityHash(plain));
    // Quick links are stored locally as JSON text, so the text `[]` and an empty array must give
    // one hash.
    expect(orgEntityHash(entity('a', { count: 3, quickLinks: '[]' }))).toBe(
      orgEntityHash(entity('a', { count: 3, quickLinks: [] })),
    );
  });

  it('puts entities in the order of the collation, whatever order they come in', async () => {
    // By code units `Alpha` and `Zeta` would precede `_`, and `s:123:1` would precede `s:12:1`,
    // since `3` sorts before the colon. The collation puts punctuation before digits and lower
    // case before upper. The type is compared before the id, which is why `z` leads as a group
    // chat.
    const ordered = [
      entity('z', {}, 'group_chat'),
      ...['_', 's:12:1', 's:123:1', 'alpha', 'Alpha', 'Zeta'].map((id) => entity(id)),
    ];
    const text = ordered.map((e) => `${e.entityType}\0${e.entityId}\0${orgEntityHash(e)}\n`);
    const root = [text[0], text[1], text[4], text[5], text[2], text[3], text[6]].join('');
    expect(await orgRootHash([...ordered].reverse())).toBe(sha256(root));
    expect(await orgRootHash([])).toBe(sha256(''));
    // 7,919 shares no factor with 3,000, so the ids are the numbers 0 to 2,999, shuffled and
    // without duplicates.
    const many = Array.from({ length: 3_000 }, (_, index) => entity(`m:${(index * 7_919) % 3_000}`));
    const collator = new Intl.Collator('en');
    const sorted = [...many].sort((a, b) => collator.compare(a.entityId, b.entityId));
    const expected = sorted.map((e) => `${e.entityType}\0${e.entityId}\0${orgEntityHash(e)}\n`).join('');
    expect(await orgRootHash(many)).toBe(sha256(expected));
  });
});

describe('the audit', () => {
  const orgId = 'abc';
  let db: Db;
  let clock: ManualClock;
  let runner: IntegrityRunner;
  let writer: ProjectionWriter;
  let database: AccountDatabase;
  let findings: string[];
  const integrityStart = vi.fn();
  const organizationQuickLinks = vi.fn();

  beforeEach(async () => {
    db = openTestDatabase();
    // The clock must not start at zero: the audit takes a check time or a repair time of 0 as none
    // at all.
    clock = new ManualClock(10_000_000);
    const account = createAccountContext(clock);
    account.accountLifecycle.establish(db, 'subject', '1');
    database = new AccountDatabase(() => db, account);
    findings = ['ok'];
    writer = new ProjectionWriter(database, clock);
    runner = new IntegrityRunner({
      api: { integrityStart, organizationQuickLinks } as unknown as SyncApi,
      database,
      writer,
      clock,
      // `findings` is looked up when the check runs, so a test can replace it after the runner has
      // been built.
      checkDatabase: () => checkDatabase(db, () => findings),
    });
    db.prepare(
      "INSERT INTO subgroups (id, organizationId, name, rev, status) VALUES ('s', ?, 'S', '3', 'active')",
    ).run(orgId);
    // The links are known to be unset, and their revision `3` is not above cursor `5`, so an audit
    // need not fetch them.
    db.prepare("INSERT INTO organization_quick_links VALUES (?, '[]', 0, '3', 0)").run(orgId);
    // The expected root comes from the code under test, so these tests prove the audit's
    // decisions; the digests themselves are pinned above.
    const rootHash = await orgRootHash(await listLocalOrgEntities(database, orgId));
    backendSays({ rootHash });
    organizationQuickLinks.mockReset();
  });

  const good = { hashVersion: 2, latestTipCursor: '5', auditCursor: '5', rootStatus: 'READY' };
  function backendSays(changes: object) {
    // The reset also clears the call count. Without a `rootHash` in `changes` the answer is
    // `other`, which no digest can equal, so `backendSays({})` means a mismatch.
    integrityStart
      .mockReset()
      .mockResolvedValue({ integrityStart: { ...good, rootHash: 'other', ...changes } });
  }
  const verify = (cursor = '5') => runner.verify(orgId, cursor);
  const stored = () =>
    db.prepare('SELECT * FROM org_integrity_state').get() as Record<string, unknown> | undefined;

  it('leaves a sound workspace alone for a while', async () => {
    // The characters give 97 · 961 + 98 · 31 + 99 = 96,354; modulo 15,000 that leaves 6,354, added
    // to 60,000.
    expect(integrityCheckIntervalMs(orgId)).toBe(66_354);
    expect(await verify()).toMatchObject({
      verified: true,
      quickLinksState: 'unset',
      quickLinksMetadataRefreshed: false,
    });
    expect(stored()).toMatchObject({ result: 'verified', consecutive_failures: 0, audit_cursor: '5' });
    await clock.advance(66_353);
    await verify();
    expect(integrityStart).toHaveBeenCalledTimes(1);
    await clock.advance(1);
    await verify();
    expect(integrityStart).toHaveBeenCalledTimes(2);
  });

  it('hashes a workspace that nothing has changed only once an hour', async () => {
    const rename = db.prepare('UPDATE subgroups SET name = ?'); // past the writer, as damage comes
    await verify();
    rename.run('Damaged');
    await clock.advance(120_000);
    // The audit is due again, but neither the writer's revision nor the backend's root has moved,
    // so the match of 120 seconds ago is reused without reading the subgroup.
    expect(await verify()).toMatchObject({ verified: true });
    // Reusing a match does not renew its time. It is now 3,720,000 ms old, past the hour, so the
    // rows are hashed and the damage shows.
    await clock.advance(3_600_000);
    expect(await verify()).toMatchObject({ verified: false });
    rename.run('S');
    expect(await verify()).toMatchObject({ verified: true });
    await clock.advance(120_000);
    // Going through the writer raises its revision, which ends the remembered match at once,
    // though it is only two minutes old.
    writer.applyOrgEvents(orgId, [
      {
        op: 'UPSERT',
        entityType: 'subgroup',
        entityId: 's',
        cursor: '4',
        tsMs: 0,
        payload: { id: 's', name: 'T' },
      },
    ] as never);
    expect(await verify()).toMatchObject({ verified: false });
  });

  it.each([
    ['syncs first when the backend is ahead', { latestTipCursor: '6' }, { syncRequired: true }],
    ['syncs first when another state was audited', { auditCursor: '4' }, { syncRequired: true }],
    ['waits for the backend’s own hash', { rootStatus: 'PENDING' }, { deferred: true }],
  ])('%s', async (_, answer, verdict) => {
    backendSays(answer);
    expect(await verify()).toMatchObject({ verified: false, ...verdict });
    // No row is written for an undecided audit, so the next `verify` asks the backend again
    // instead of waiting out an interval.
    expect(stored()).toBeUndefined();
  });

  it('refuses a hash of another version, and notes failures', async () => {
    backendSays({ hashVersion: 3 });
    const failure = await verify().catch((error) => error);
    expect(failure.message).toBe('Unsupported integrity hash version 3; expected 2');
    // `verify` only throws; the caller has to record the failure. The first call inserts a count
    // of 1, the second raises it to 2 and cuts its text to 1,000 characters.
    runner.recordFailure(orgId, failure);
    runner.recordFailure(orgId, 'x'.repeat(2_000));
    expect(stored()).toMatchObject({
      result: 'error',
      consecutive_failures: 2,
      last_error: 'x'.repeat(1_000),
    });
  });

  it('asks for a rebuild when it sees the same mismatch twice, but not within an hour of a repair', async () => {
    backendSays({});
    expect(await verify()).toMatchObject({ rebuildRequired: false, verified: false });
    expect(stored()).toMatchObject({ result: 'mismatch', mismatch_count: 1, consecutive_failures: 1 });
    // A mismatch never counts as fresh, so no time needs to pass. Cursor and both roots equal the
    // stored row, which makes this the second sighting; a changed backend root below starts over.
    expect(await verify()).toMatchObject({ rebuildRequired: true });
    backendSays({ rootHash: 'changed' });
    expect(await verify()).toMatchObject({ rebuildRequired: false });
    // The repair was 30 minutes ago. The next mismatch is a repeated one, so the cooldown alone
    // holds the rebuild back.
    db.prepare('UPDATE org_integrity_state SET last_repair_attempt_ms = ?').run(clock.now() - 1_800_000);
    expect(await verify()).toMatchObject({ rebuildRequired: false });
    expect(stored()).toMatchObject({ result: 'repair_failed', last_error: 'Repair cooldown active' });
    backendSays({ rootHash: await orgRootHash(await listLocalOrgEntities(database, orgId)) });
    await verify();
    expect(stored()).toMatchObject({ result: 'repaired', consecutive_failures: 0 });
  });

  it('finds damage of the database behind a mismatch', async () => {
    backendSays({});
    findings = ['row 1 missing', 'row 2 missing'];
    expect(await verify()).toMatchObject({ databaseCorrupt: true, rebuildRequired: false });
    expect(stored()).toMatchObject({
      result: 'database_corrupt',
      last_error: 'row 1 missing; row 2 missing',
    });
  });

  it('fetches quick links that it does not know, unless they are newer than the audited state', async () => {
    db.prepare('UPDATE organization_quick_links SET links_is_set = NULL').run();
    const answer = { organizationId: orgId, links: [], linksIsSet: false, revision: '9' };
    organizationQuickLinks.mockResolvedValue({ organizationQuickLinks: answer });
    expect(await verify()).toMatchObject({ syncRequired: true });
    // The links were not stored at cursor `5`, so they are fetched again. Revision `9` is now
    // acceptable and gets stored, and the audit stops later, at the backend's tip.
    expect(await verify('9')).toMatchObject({ syncRequired: true }); // the backend's audit is of 5
    organizationQuickLinks.mockResolvedValue({
      organizationQuickLinks: { ...answer, organizationId: 'other' },
    });
    // The previous call stored the links as known; without this reset the answer for another
    // workspace would never be requested.
    db.prepare('UPDATE organization_quick_links SET links_is_set = NULL').run();
    expect(await verify()).toMatchObject({ deferred: true });
  });

  it('writes nothing once nobody wants the answer', async () => {
    let wanted = true;
    integrityStart.mockImplementation(async () => {
      wanted = false;
      // `good` has no `rootHash`, which does no harm: `isCurrent` is asked again right after the
      // answer, before the root is used.
      return { integrityStart: good };
    });
    expect(await runner.verify(orgId, '5', () => wanted)).toMatchObject({ deferred: true });
    expect(stored()).toBeUndefined();
  });
});

it('takes a failing check for damage only when SQLite says so', () => {
  const check = (error: Error) =>
    checkDatabase(null as unknown as Db, () => {
      throw error;
    }).corrupt;
  expect(check(new Error('DB not initialized'))).toBe(false);
  // The message says nothing here, so the verdict rests on the error's code.
  expect(check(Object.assign(new Error('x'), { code: 'SQLITE_CORRUPT' }))).toBe(true);
});
