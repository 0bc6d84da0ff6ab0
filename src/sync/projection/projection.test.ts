/*
 * Runs the workspace-change writer, the bootstrap and the sync state against a test database, and
 * checks the rows, return values and errors that result. Before each test they are built over one
 * shared account database and clock, so that a test can store with one and go on with another.
 * Changes enter as events through the writer, while a bootstrap calls its projection function
 * directly inside a transaction. Most outcomes are then read back with plain SQL, past the code
 * under test.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { createAccountContext } from '../../core/account';
import type { Db } from '../../services/sqlite';
import { openTestDatabase } from '../../services/sqlite/testing';
import { ManualClock } from '../../shared/concurrency';
import type { Membership, Organization, OrgEntityType, OrgPatchEvent } from '../../shared/workspace-records';
import { AccountDatabase } from '../account-database';
import type { AvatarCache } from '../caches/avatar-cache';
import { applyBootstrapProjection, BootstrapApplier } from './bootstrap';
import { SyncStateRepository } from './sync-state';
import { ProjectionWriter } from './writer';

let db: Db;
let writer: ProjectionWriter;
let states: SyncStateRepository;
let applier: BootstrapApplier;
/**
 * Nothing here moves the clock, so now() stays at 1000 in every test; other times are passed in by
 * hand, such as the 2000 of a default bootstrap.
 */
const clock = new ManualClock(1_000);

beforeEach(() => {
  db = openTestDatabase();
  const account = createAccountContext(clock);
  account.accountLifecycle.establish(db, 'subject', '1');
  const database = new AccountDatabase(() => db, account);
  writer = new ProjectionWriter(database, clock);
  states = new SyncStateRepository(database, clock);
  // An empty object will do for the avatar cache because only noteAskedState is called on the
  // applier; applyBootstrap would need the real methods.
  applier = new BootstrapApplier(database, {} as AvatarCache, clock);
});

/**
 * A payload without a rev of its own takes the event's cursor as its revision, so these records
 * have revision 5 unless the payload or the changes say otherwise.
 */
const event = (
  entityType: OrgEntityType,
  payload: unknown,
  changes: Partial<OrgPatchEvent> = {},
): OrgPatchEvent => ({
  op: 'UPSERT',
  entityType,
  entityId: 'x',
  cursor: '5',
  tsMs: 1,
  payload,
  ...changes,
});
const apply = (...events: OrgPatchEvent[]) => writer.applyOrgEvents('org', events);
const all = (table: string) => db.prepare(`SELECT * FROM ${table}`).all() as Array<Record<string, unknown>>;
/**
 * The first row, or undefined for an empty table; it does not check that there are no further
 * rows.
 */
const only = (table: string) => all(table)[0];

describe('changes of a workspace', () => {
  it('tells whether a change was new', () => {
    const joined = event('membership', { entityId: 's1', telegramUserId: '42', role: 'member' });
    // The calls run in order on the same row: revision 5 is stored, 5 again is not newer, and
    // cursor 6 makes the same payload new.
    expect([apply(joined), apply(joined), apply({ ...joined, cursor: '6' })]).toEqual([true, false, true]);
  });

  it('takes a record in camel or snake case, as a record or as JSON text', () => {
    apply(
      event(
        'membership',
        { entityId: 's1', telegramUserId: '42', role: 'member', invitationStatus: 'pending' },
        { cursor: '7' },
      ),
      event(
        'group_chat',
        JSON.stringify({
          group_chat_id: 'c',
          telegram_chat_id: '-1',
          onboarded_by_org_id: 'org',
          onboarded_by_user_id: '1',
          chat_type: 'shared',
        }),
      ),
      event('membership', { __typename: 'Subgroup', id: 's1', name: 'S', avatarImageUrl: 'ignored' }),
      event('membership', {
        type: 'subgroup',
        subgroup_id: 's2',
        telegram_user_id: '42',
        role: 'member',
        invitationStatus: 'pending',
      }),
    );
    // Neither membership has an id, so it is built from entity and user, as in s1:42. The first
    // names no type and no subgroup and so counts as one of an organization, which keeps its
    // pending status; the second is of a subgroup, where pending turns into accepted.
    expect(all('memberships')).toMatchObject([
      {
        id: 's1:42',
        organizationId: 'org',
        entityType: 'organization',
        invitationStatus: 'pending',
        rev: '7',
        status: 'active',
      },
      { id: 's2:42', entityType: 'subgroup', invitationStatus: 'accepted', rev: '5' },
    ]);
    expect(only('group_chats')).toMatchObject({ id: 'c', type: 'shared', subgroupId: null });
    // The payload's type name sent this record here although its event said membership. The name
    // avatarImageUrl is read for organizations only, so the image stays null.
    expect(only('subgroups')).toMatchObject({ id: 's1', avatarImage: null });
  });

  it('passes over what is not newer, and everything that is no upsert', () => {
    const subgroup = (name: string, rev: string, status = 'active') =>
      event('subgroup', { id: 's', name, rev, status });
    apply(subgroup('First', '5'));
    // None of these may touch the row: an equal revision, a lower one, a removal despite its
    // revision 9, and a null payload, which lacks the required id.
    apply(
      subgroup('Same', '5'),
      subgroup('Older', '4'),
      { ...subgroup('Gone', '9'), op: 'REMOVE' },
      event('subgroup', null),
    );
    expect(only('subgroups')).toMatchObject({ name: 'First', rev: '5' });
    // A status of removed arrives as an ordinary upsert, so the row stays in the table and only
    // its status changes.
    apply(subgroup('Last', '6', 'removed'));
    expect(only('subgroups')).toMatchObject({ name: 'Last', status: 'removed' });
  });

  it('applies a batch whole or not at all', () => {
    // Creates the row whose cursor the batch is to advance. REPAIRING is valid with or without a
    // cursor, so the null cursor is accepted here.
    states.requestRepair('org', 'TEST');
    // The empty object is neither null nor undefined, so it passes the check for required fields
    // and is not skipped as an incomplete record would be.
    const broken = event('organization', { id: 'org', name: {} }); // nothing that a column could hold
    expect(() =>
      writer.applyOrgEvents('org', [event('subgroup', { id: 's', name: 'S' }), broken], {
        advanceCursorTo: '9',
      }),
    ).toThrow();
    expect(all('subgroups')).toEqual([]);
    expect(states.get('org')?.cursor).toBeNull();
    // Even an empty batch advances the cursor, and doing so leaves the status alone.
    writer.applyOrgEvents('org', [], { advanceCursorTo: '9' });
    expect(states.get('org')).toMatchObject({ cursor: '9', status: 'REPAIRING' });
  });

  it('passes over a record that lacks what it must have', () => {
    // The chat lacks its type and both onboarding fields. Unlike a failing write, this costs only
    // the one record: the subgroup in the same batch is stored.
    apply(event('group_chat', { id: 'c', telegramChatId: '-1' }), event('subgroup', { id: 's', name: 'S' }));
    expect(all('group_chats')).toEqual([]);
    expect(only('subgroups')).toMatchObject({ id: 's' });
  });

  it('keeps quick links apart from the record that brings them', () => {
    const org = (rev: string, more: object = {}) =>
      event('organization', { id: 'org', name: 'Org', rev, ...more });
    const links = () => only('organization_quick_links');
    apply(org('5'));
    expect(links()).toBeUndefined();
    // Revision 4 is too old for the organization row at 5, but no links are stored yet, so the
    // links are taken with their own revision. The null entry in the list is dropped.
    apply(org('4', { quickLinks: [{ id: '1', display_text: 'Home', url: 'u' }, null] }));
    expect(only('organizations')).toMatchObject({ rev: '5', quickLinks: null });
    expect(links()).toMatchObject({
      links_json:
        '[{"id":"1","displayText":"Home","url":"u","description":null,"iconType":null,"iconValue":null}]',
      links_is_set: 1,
      revision: '4',
    });
    // A payload without the quickLinks key says nothing about links, so those of revision 4 stay;
    // an explicit null, as in the next step, clears them.
    apply(org('6'));
    expect(links()).toMatchObject({ revision: '4' });
    apply(org('7', { quickLinks: null }));
    expect(links()).toMatchObject({ links_json: '[]', links_is_set: 0, revision: '7' });
  });
});

describe('a bootstrap', () => {
  const organization = (id: string, rev = '5', name = id) =>
    ({ id, name, rev, status: 'active' }) as Organization;
  const membership = (organizationId: string, telegramUserId: string, rev = '5', changes: object = {}) =>
    ({
      id: `${organizationId}:${telegramUserId}`,
      organizationId,
      entityId: organizationId,
      entityType: 'organization',
      telegramUserId,
      role: 'member',
      rev,
      ...changes,
    }) as Membership;
  // Without asked in the extra fields, the time of asking counts as infinite, so no stored record
  // is late enough to withstand the response, whatever its revision.
  const bootstrap = (organizations: Organization[], memberships: Membership[] = [], more: object = {}) =>
    db.transaction(() =>
      applyBootstrapProjection(db, { organizations, memberships, telegramUserId: '1', now: 2_000, ...more }),
    )();

  it('overwrites workspaces, replaces the user’s own places and forgets what is not listed', () => {
    bootstrap(
      [organization('a', '9', 'Old'), organization('b')],
      [membership('a', '1'), membership('b', '1')],
    );
    apply(
      event('membership', membership('a', '2')),
      event('subgroup', { id: 's', organizationId: 'b', name: 'S' }),
    );
    db.prepare(
      "INSERT INTO contact_projection_state (viewer_id, organization_id, status) VALUES ('1', 'b', 'SYNCED')",
    ).run();
    states.ensureExists('b');
    // Workspace a goes back from revision 9 to 1. Of the two memberships given, a:3 belongs to
    // another user and gone:1 to an unlisted workspace, so neither is stored; a:1 is the user's
    // own and no longer listed, so it goes, while a:2 is not theirs and stays.
    bootstrap([organization('a', '1', 'New')], [membership('a', '3'), membership('gone', '1')]);
    expect(all('organizations')).toMatchObject([{ id: 'a', name: 'New', rev: '1' }]);
    expect(all('memberships').map(({ id }) => id)).toEqual(['a:2']);
    for (const table of ['subgroups', 'org_sync_state', 'contact_projection_state'])
      expect(all(table)).toEqual([]);
  });

  it('says nothing about what has changed since the backend was asked', () => {
    bootstrap([organization('a', '3')], [membership('a', '1', '3', { role: 'member' })]);
    const asked = applier.noteAskedState('1');
    writer.applyOrgEvents('new', [event('organization', organization('new'))]);
    apply(
      event('organization', organization('a', '6', 'Renamed')),
      event('membership', membership('a', '1', '6', { role: 'owner' })),
    );
    // Puts the write time at exactly the time of asking, 1000. The comparison includes equality,
    // so revision 6 still withstands the response's 3.
    db.prepare('UPDATE organizations SET updated_at_ms = ?').run(clock.now());
    // The workspace new was not among those noted, so its absence from the response does not
    // remove it. The membership was noted at revision 3 and is now at 6, so the delete by id and
    // revision misses it.
    bootstrap([organization('a', '3')], [membership('a', '1', '3')], { asked });
    expect(all('organizations')).toMatchObject([{ id: 'a', name: 'Renamed' }, { id: 'new' }]);
    expect(all('memberships')).toMatchObject([{ role: 'owner', rev: '6' }]);
  });

  // The rows are written at 1000 or 61000 and the backend is asked at 1000, so by time alone they
  // would seem to be later than the question.
  it.each([
    ['in the very millisecond in which the backend is asked again', 0],
    ['before the clock was set back', 60_000],
  ])('takes a place away that was written %s', (_, aheadMs) => {
    const team = (id: string) => membership('a', '1', '5', { id, entityId: id, entityType: 'subgroup' });
    bootstrap([organization('a')], [membership('a', '1'), team('left')], { now: clock.now() + aheadMs });
    const asked = applier.noteAskedState('1');
    apply(event('membership', team('joined')));
    // The place left still has the noted revision 5 and is deleted; joined was not noted and
    // stays. The listed a:1 is deleted too, then written again from the response.
    bootstrap([organization('a')], [membership('a', '1')], { asked });
    expect(
      all('memberships')
        .map(({ id }) => id)
        .sort(),
    ).toEqual(['a:1', 'joined']);
  });
});

describe('the sync state', () => {
  // Writes past the repository, which would refuse to store most of the unsound rows needed below.
  const write = (status: string, cursor: string | null) =>
    db
      .prepare("INSERT OR REPLACE INTO org_sync_state (org_id, status, cursor) VALUES ('org', ?, ?)")
      .run(status, cursor);

  // An empty cursor fails both ways: it counts as missing where one is required, and as present
  // where none is allowed.
  it.each([
    ['SYNCED', null, 'SYNCED requires a cursor'],
    ['SYNCED', '', 'SYNCED requires a cursor'],
    ['UNINITIALIZED', '1', 'UNINITIALIZED must not have a cursor'],
    ['BASELINE_LOADING', '', 'BASELINE_LOADING must not have a cursor'],
    ['DEGRADED', '1', 'DEGRADED requires an error code'],
    ['PAUSED', null, 'unknown status PAUSED'],
    ['REPAIRING', null, null],
  ])('finds a stored %s with the cursor %j: %s', (status, cursor, error) => {
    write(status, cursor);
    expect(states.invariantError('org')).toBe(error);
    if (error) expect(() => states.assertValid('org')).toThrow(`SYNC_STATE_INVARIANT: ${error}`);
  });

  it('goes from nothing to synced, and refuses other ways', () => {
    expect(() => states.beginCatchUp('org')).toThrow('SYNC_STATE_INVARIANT: catch-up requires a cursor');
    expect(() => states.completeBaseline('org', '')).toThrow('baseline cursor is required');
    expect(() => states.completeBaseline('org', '1')).toThrow('cannot complete baseline from UNINITIALIZED');
    expect(() => states.markDegraded('org', '', null)).toThrow('degraded state requires an error code');
    states.heartbeat('org');
    // A heartbeat only updates an existing row, and the refused transitions before it have left
    // none behind.
    expect(states.get('org')).toBeNull();
    states.beginBaseline('org');
    states.completeBaseline('org', '1');
    states.beginCatchUp('org');
    expect(states.markSynced('org')).toMatchObject({
      status: 'SYNCED',
      cursor: '1',
      last_ok_ms: clock.now(),
    });
  });

  it('empties the workspace for a repair, and notes the attempt', () => {
    apply(event('organization', { id: 'org', name: 'Org' }), event('subgroup', { id: 's', name: 'S' }));
    // The reset only updates the integrity row, so one must exist for the attempt to be noted.
    db.prepare(
      "INSERT INTO org_integrity_state (org_id, result, last_error) VALUES ('org', 'mismatch', 'x')",
    ).run();
    write('SYNCED', '1');
    states.requestRepair('org', 'INTEGRITY_REBUILD');
    expect(states.resetForRepair('org')).toMatchObject({
      status: 'UNINITIALIZED',
      cursor: null,
      last_error_code: null,
    });
    // The reset clears what belongs to the workspace but keeps the organization's own row.
    expect([all('subgroups'), all('organizations').length]).toEqual([[], 1]);
    expect(only('org_integrity_state')).toMatchObject({
      result: 'repairing',
      last_repair_attempt_ms: clock.now(),
      last_error: null,
    });
  });
});
