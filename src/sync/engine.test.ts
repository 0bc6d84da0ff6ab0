/*
 * Runs the sync engine against a sandbox backend and checks what ends up in its local database,
 * which states it announces and which requests reach the backend. The outer setup gives each test
 * a new clock, backend and engine; a test then signs in, usually opens a workspace, arranges a
 * failure or a change by somebody else, and waits for the rows to follow. The helpers read the
 * shared variables when they are called, so a test may put another engine in `engine`, on the same
 * database or with its own contact sync, and the helpers and the teardown work with that one. The
 * tests move the clock themselves, while `vi.waitFor` polls in real time for work that nobody
 * awaits.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type Backend, createBackend } from '../../sandbox/backend';
import { generateWorld } from '../../sandbox/world';
import type { Db } from '../services/sqlite';
import { listLocalOrgEntities, orgRootHash } from './integrity/hash';
import type { ContactSync } from './supervisor/contact-sync';
import { createTestEngine, TestClock, type TestEngine } from './testing';

const orgId = 'workspace-1';
let clock: TestClock;
let backend: Backend;
let engine: TestEngine;
let userId: string;

/**
 * A function, because the user is known only after the setup, and because a test that expires the
 * tokens needs a new one from the next call.
 */
const token = () => backend.identity.token(userId);
/**
 * With the database of an earlier engine this acts as a restart of the program: the new engine
 * finds the rows and sync states that the earlier one left.
 */
const startEngine = (db?: Db) =>
  createTestEngine({
    endpoint: backend.url,
    clock,
    telegramUserId: userId,
    getToken: async () => token(),
    db,
  });
const signIn = () => engine.supervisor.setSession({ idToken: token() });

/** The statuses that the workspace was announced in, one after another. */
const statuses = () => engine.states.filter((state) => state.orgId === orgId).map(({ status }) => status);
/**
 * Gives undefined as long as the workspace has no sync state at all, hence the optional chaining
 * in the callers.
 */
const stateOf = (id = orgId) =>
  engine.db.prepare('SELECT status, last_error_code FROM org_sync_state WHERE org_id = ?').get(id) as
    | { status: string; last_error_code: string | null }
    | undefined;
/**
 * Filters by workspace but not by status, so a row counts here whatever its status is.
 */
const subgroupNames = () =>
  engine.db.prepare('SELECT name FROM subgroups WHERE organizationId = ?').pluck().all(orgId) as string[];
async function expectExactCopy(id: string): Promise<void> {
  // The backend's audit and the local rows are each reduced to one root hash. Equal hashes stand
  // for equal rows; a failure says that something differs, but not which row.
  const audit = (await backend.act(userId, 'integrityStart', { orgId: id })) as { rootHash: string };
  expect(await orgRootHash(await listLocalOrgEntities(engine.database, id))).toBe(audit.rootHash);
}
/**
 * Undefined until an audit has stored its result. The query names no workspace, so it suits tests
 * in which a single one is audited.
 */
const auditResult = () => engine.db.prepare('SELECT result FROM org_integrity_state').pluck().get();
const storedWorkspaces = () =>
  engine.db.prepare('SELECT id FROM organizations ORDER BY id').pluck().all() as string[];

/**
 * Goes straight to the backend, past the engine, although the user is the same. The engine has to
 * learn of the subgroup from the stream or by catching up.
 */
const createSubgroup = (name: string) =>
  backend.act(userId, 'createSubgroup', {
    input: {
      organizationId: orgId,
      name,
      avatarType: 'initials',
      avatarColor: '#66e0c7',
      avatarIcon: 'rocket',
    },
  });

/** Leaves a subgroup with a name that the backend has never given it. */
function damage(): void {
  // Needs a workspace that is already loaded: without a stored subgroup there is no id to damage.
  const id = engine.db.prepare('SELECT id FROM subgroups WHERE organizationId = ?').pluck().get(orgId);
  const payload = { id, organizationId: orgId, name: 'Damaged', rev: '~' };
  // The character '~' sorts after all ASCII letters and digits, so compared as text this revision
  // and cursor come after any that consist of those.
  const event = { op: 'UPSERT', entityType: 'subgroup', entityId: id, cursor: '~', tsMs: 0, payload };
  // Goes through the engine's own writer, as a real event would; the cast is there because the
  // payload lacks most fields of a subgroup.
  engine.writer.applyOrgEvents(orgId, [event as never]);
}

/** Waits for what the engine does only after its pauses. */
const afterPauses = (check: () => void) =>
  vi.waitFor(() => {
    // Skips a pause on every attempt, not once: work that fails several times pauses anew after
    // each failure, and a single skip would leave it waiting at the second pause.
    clock.skipPause();
    check();
  });

// The order matters: the world is dated by the clock, and the engine needs the backend's address
// and user.
beforeEach(async () => {
  clock = new TestClock();
  backend = await createBackend({
    clock: () => clock.now(),
    world: generateWorld({ workspaceSizes: [40, 700], nowMs: clock.now() }),
  });
  userId = backend.world.description.userId;
  engine = startEngine();
});

afterEach(async () => {
  // Ends whichever engine the variable holds now. A test that replaces it has to kill the earlier
  // one itself.
  await engine.kill();
  await backend.close();
});

describe('a first session', () => {
  it('loads the workspaces, and the open one whole', async () => {
    await signIn();
    expect(storedWorkspaces()).toEqual(['workspace-1', 'workspace-2']);
    await engine.supervisor.setActiveOrg(orgId);
    // Compares the whole list, so a status that is announced twice, left out or out of order fails
    // the test too.
    expect(statuses()).toEqual(['BASELINE_LOADING', 'BASELINE_READY', 'CATCHING_UP', 'SYNCED']);
    await expectExactCopy(orgId);
    // The audit that follows a sync comes to the same.
    await vi.waitFor(() => expect(auditResult()).toBe('verified'));
  });

  it('stands without a list, says so, and asks for it until it comes', async () => {
    // A workspace that the backend does not know. It shows whether the missing list is mistaken
    // for an empty one, which would delete this row.
    engine.db.prepare("INSERT INTO organizations (id, name, updated_at_ms) VALUES ('old', 'Old', 0)").run();
    const listState = () => engine.supervisor.getFirstListState();
    // The request succeeds, but its list is null. This goes on until `end` is called.
    const end = backend.answer('Bootstrap', () => ({ bootstrap: { organizations: null, memberships: [] } }));
    expect(listState()).toBe('loading');
    const ended = vi.fn();
    // One mock takes both outcomes: it is called with 'signed in' on success and with the error on
    // failure, so the check of its calls below tells the two apart.
    signIn().then(() => ended('signed in'), ended);
    await afterPauses(() => expect(ended).toHaveBeenCalled());
    expect(ended.mock.calls).toEqual([['signed in']]);
    expect(listState()).toBe('error');
    expect(storedWorkspaces()).toEqual(['old']);
    end();
    await afterPauses(() => expect(listState()).toBe('idle'));
    // Now that a real list has come, the workspace that is not in it is gone.
    expect(storedWorkspaces()).toEqual(['workspace-1', 'workspace-2']);
  });

  it('stands on the list of an earlier start, and goes on asking for a new one', async () => {
    await signIn();
    await engine.kill();
    // The database outlives the engine that is killed, and is handed to the next one.
    const { db } = engine;
    const end = backend.fail('Bootstrap', { kind: 'graphql', message: 'Task timed out' }, Infinity);
    engine = startEngine(db);
    await signIn();
    await engine.supervisor.setActiveOrg(orgId);
    expect(stateOf()?.status).toBe('SYNCED');
    // Changes the workspace that is not open, so the new name is expected from the list and not
    // from the catch-up of the open one.
    await backend.act(userId, 'updateOrganization', {
      input: { organizationId: 'workspace-2', name: 'New' },
    });
    end();
    const name = db.prepare("SELECT name FROM organizations WHERE id = 'workspace-2'").pluck();
    await afterPauses(() => expect(name.get()).toBe('New'));
  });

  it('asks again for a list whose change was announced, when it could not be had', async () => {
    await signIn();
    // Without this wait the change could be announced before anybody listens, and the test would
    // not show what an announcement leads to.
    await backend.subscribed('OnMyOrgsChange');
    backend.fail('Bootstrap', { kind: 'graphql', message: 'Task timed out' }, 2);
    await backend.act(userId, 'updateOrganization', {
      input: { organizationId: 'workspace-2', name: 'New' },
    });
    const name = engine.db.prepare("SELECT name FROM organizations WHERE id = 'workspace-2'").pluck();
    await afterPauses(() => expect(name.get()).toBe('New'));
  });

  it('takes a list that lacks one field of one workspace, which stays as it was', async () => {
    await signIn();
    await backend.act(userId, 'updateOrganization', { input: { organizationId: orgId, name: 'New' } });
    // Leads to a single field of the first workspace in the answer; its first three parts lead to
    // the whole record, which is used further down.
    const path = ['bootstrap', 'organizations', 0, 'avatarIcon'];
    const organization = engine.db.prepare('SELECT name, avatarIcon FROM organizations WHERE id = ?');
    const { avatarIcon } = organization.get(orgId) as { avatarIcon: string };
    backend.fail('Bootstrap', { kind: 'field', path, message: 'Task timed out' });
    await engine.supervisor.bootstrapUser();
    // The name is new and the icon is the old one: a field that came with an error is not the same
    // as a field that was emptied.
    expect(organization.get(orgId)).toEqual({ name: 'New', avatarIcon });
    // Keeps the check above meaningful: if the stored icon had been empty from the start, losing
    // it would go unnoticed.
    expect(avatarIcon).toBeTruthy();

    // Now the whole record is missing. Taken at its word, the list would say that the user has
    // left a stored workspace, so it is refused and both rows stay.
    backend.fail('Bootstrap', { kind: 'field', path: path.slice(0, 3), message: 'Task timed out' });
    await expect(engine.supervisor.bootstrapUser()).rejects.toThrow('BOOTSTRAP_INVALID');
    expect(storedWorkspaces()).toHaveLength(2);
  });

  it('opens the other workspaces when one of them cannot be given', async () => {
    const path = ['bootstrap', 'organizations', 0];
    backend.fail('Bootstrap', { kind: 'field', path, message: 'Task timed out' });
    // The same gap as at the end of the test before, but here nothing is stored yet that the
    // shorter list could delete, so it is accepted.
    await signIn();
    expect(storedWorkspaces()).toHaveLength(1);
  });

  it('loads and follows a workspace of which single fields or records cannot be given', async () => {
    const fail = (operation: string, ...path: (string | number)[]) =>
      backend.fail(operation, { kind: 'field', path, message: 'Task timed out' });
    const { subgroups } = backend.world.description.workspaces[0]!;
    await signIn();
    fail('SnapshotSubgroups', 'snapshotSubgroups', 0, 'avatarIcon');
    fail('SnapshotMemberships', 'snapshotMemberships', 'items', 3);
    await engine.supervisor.setActiveOrg(orgId);
    expect(stateOf()?.status).toBe('SYNCED');
    const members = engine.db.prepare(
      "SELECT count(*) FROM memberships WHERE entityId = ? AND status = 'active'",
    );
    // The count must be full although one record of the page was refused: the workspace may not
    // pass for synced with a member missing.
    expect(members.pluck().get(orgId)).toBe(backend.world.description.workspaces[0]!.members.length);
    expect(subgroupNames()).toHaveLength(subgroups.length);

    const { events } = (await createSubgroup('Coxes')) as { events: Array<{ entityId: string }> };
    const subgroupId = events[0]!.entityId;
    const look = engine.db.prepare('SELECT name, avatarColor FROM subgroups WHERE id = ?');
    await vi.waitFor(() => expect(look.get(subgroupId)).toEqual({ name: 'Coxes', avatarColor: '#66e0c7' }));
    fail('SyncOrganization', 'syncOrganization', 'events', 0, 'payload', 'avatarColor');
    // Holds the stream back, so that the new name has to come by the catch-up, whose first event
    // lacks the colour.
    backend.live.hold();
    await backend.act(userId, 'updateSubgroup', {
      input: { organizationId: orgId, subgroupId, name: 'Oars' },
    });
    await engine.supervisor.refreshOrganization(orgId);
    // The event changes the name and leaves the stored colour alone, although its payload came
    // without one.
    expect(look.get(subgroupId)).toEqual({ name: 'Oars', avatarColor: '#66e0c7' });
  });

  it('stands once it has its list, although a newer one cannot be had', async () => {
    // The first request gets its true answer; the failures on the next line are for those that
    // follow.
    backend.answer('Bootstrap', ({ proceed }) => proceed(), 1);
    backend.fail('Bootstrap', { kind: 'http', status: 502 }, 20);
    const ended = vi.fn();
    signIn().then(() => ended('signed in'), ended);
    // Asks for a newer list while the sign-in is still under way. Its own failure is expected and
    // ignored, as the test is about the sign-in.
    engine.supervisor.bootstrapUser('user-org-event').catch(() => {});
    await afterPauses(() => expect(ended).toHaveBeenCalled());
    expect(ended.mock.calls).toEqual([['signed in']]);
    expect(storedWorkspaces()).toHaveLength(2);
  });

  it('has the workspace’s own record current after a baseline, before it is audited', async () => {
    await signIn();
    // The stream loses its next messages, so nothing tells the engine of the subgroup that is
    // created before the workspace is opened.
    backend.live.lose(100);
    await createSubgroup('Unheard of');
    await engine.supervisor.setActiveOrg(orgId);
    // Waits for any result and then looks at it once. Waiting for 'verified' itself would also
    // pass if a first audit had found a mismatch that was repaired later.
    await vi.waitFor(() => expect(auditResult()).toBeDefined());
    expect(auditResult()).toBe('verified');
    await expectExactCopy(orgId);
  });

  it.each([
    ['SnapshotMemberships', 'snapshotMemberships'],
    ['SnapshotChats', 'snapshotChats'],
    ['SnapshotSubgroups', 'snapshotSubgroups'],
    ['SyncOrganization', 'syncOrganization'],
  ])('does not take %s without its page for an empty one', async (operation, field) => {
    await signIn();
    backend.answer(operation, () => ({ [field]: null }), 1);
    await engine.supervisor.setActiveOrg(orgId);
    // One null page is enough to fail the load. Read as an empty page, it would have ended in
    // SYNCED with rows missing.
    expect(stateOf()?.status).toBe('DEGRADED');
    await afterPauses(() => expect(stateOf()?.status).toBe('SYNCED'));
    await expectExactCopy(orgId);
  });

  it('brings a workspace that was opened on a full disk to life once there is room', async () => {
    await signIn();
    // Makes SQLite refuse every write on this connection, which stands in for the full disk.
    engine.db.pragma('query_only = ON');
    await expect(engine.supervisor.setActiveOrg(orgId)).rejects.toThrow('readonly');
    await vi.waitFor(() => expect(backend.subscriptions()).toContain('OnOrgChange'));
    engine.db.pragma('query_only = OFF');
    // Nobody opens the workspace a second time: the passing of time alone has to bring it to
    // SYNCED.
    clock.advance(45_000);
    await vi.waitFor(() => expect(stateOf()?.status).toBe('SYNCED'));
  });

  it('refuses a workspace without a name', async () => {
    // Nobody has signed in here, yet the first error is about the name and the second about the
    // token: the name is checked first.
    await expect(engine.supervisor.setActiveOrg(' ')).rejects.toThrow('Invalid orgId:  ');
    await expect(engine.supervisor.setActiveOrg(orgId)).rejects.toThrow('NO_AUTH_TOKEN');
  });
});

describe('a running session', () => {
  beforeEach(async () => {
    await signIn();
    await engine.supervisor.setActiveOrg(orgId);
    // Both streams must stand before a test changes anything, or the change could slip past them.
    // Sorted, because they may come up in either order.
    await vi.waitFor(() => expect(backend.subscriptions().sort()).toEqual(['OnMyOrgsChange', 'OnOrgChange']));
  });

  it('shows a change of somebody else at once, without asking the backend', async () => {
    const asked = backend.requests('SyncOrganization').length;
    await createSubgroup('Gardeners');
    await vi.waitFor(() => expect(subgroupNames()).toContain('Gardeners'));
    // The number of catch-up requests has not moved, so the subgroup can only have come by the
    // stream.
    expect(backend.requests('SyncOrganization')).toHaveLength(asked);
  });

  it('announces a colleague’s invitation once, though it comes live and again by the catch-up', async () => {
    // Lets the work that follows the opening finish first, so that its announcements are not
    // counted with the invitation's.
    await vi.waitFor(() => expect(auditResult()).toBe('verified'));
    const earlier = engine.changes.length;
    const announced = () =>
      engine.changes.slice(earlier).filter(({ tables }) => tables.includes('memberships')).length;
    await backend.act(userId, 'addUsersToOrg', {
      input: { organizationId: orgId, targetUserTelegramIds: ['99'] },
    });
    await vi.waitFor(() => expect(announced()).toBe(1));
    await engine.supervisor.reconcileOrganizationIfActive(orgId);
    await expectExactCopy(orgId);
    expect(announced()).toBe(1);
  });

  it('catches up on what it has missed, and goes on with the session’s present token', async () => {
    await vi.waitFor(() => expect(auditResult()).toBe('verified'));
    backend.live.lose(100);
    await createSubgroup('Missed');
    // Reconnecting with the token that the sockets were opened with would fail from here on; the
    // two subscriptions at the end show that a new one was used.
    backend.expireTokens();
    backend.dropSockets();
    // long before the next regular look at the workspace
    await afterPauses(() => expect(subgroupNames()).toContain('Missed'));
    backend.live.lose(0);
    await afterPauses(() => expect(backend.subscriptions()).toHaveLength(2));
  });

  it('renews its token without failing for want of a newer list', async () => {
    backend.fail('Bootstrap', { kind: 'http', status: 502 }, 20);
    const running = engine.supervisor.bootstrapUser('test');
    // The rejection may come before the last line of the test looks at it; this handler keeps it
    // from being reported as unhandled.
    running.catch(() => {});
    await expect(signIn()).resolves.toBeUndefined();
    await expect(running).rejects.toThrow();
  });

  it('opens a workspace although the list that it has waited for does not come', async () => {
    backend.fail('Bootstrap', { kind: 'http', status: 502 });
    // The expectation is attached before anything is awaited, and the workspace is opened while
    // this list is still being asked for.
    const failure = expect(engine.supervisor.bootstrapUser()).rejects.toThrow('status 502');
    await Promise.all([failure, engine.supervisor.setActiveOrg('workspace-2')]);
    expect(stateOf('workspace-2')?.status).toBe('SYNCED');
  });

  it.each([
    [
      'a cursor that is too old',
      { kind: 'graphql', message: 'SYNC_CURSOR_TOO_OLD' },
      'CURSOR_TOO_OLD',
      'REPAIRING',
    ],
    ['a backend that is gone', { kind: 'unreached' }, 'NETWORK', 'DEGRADED'],
    ['an answer that is none', { kind: 'http', status: 502 }, 'INVALID_SERVER_RESPONSE', 'DEGRADED'],
  ] as const)('recovers from %s', async (_, failure, code, status) => {
    backend.fail('SyncOrganization', failure);
    // Resolves although the sync fails: the failure shows in the stored state and in the announced
    // one, which must agree. `refreshOrganization`, by contrast, rejects.
    await engine.supervisor.reconcileOrganizationIfActive(orgId);
    expect(stateOf()).toEqual({ status, last_error_code: code });
    expect(engine.states.at(-1)).toMatchObject({ orgId, status, errorCode: code });
    await afterPauses(() => expect(stateOf()?.status).toBe('SYNCED'));
  });

  it.each([
    [1, 0],
    [3, 1],
  ])(
    'takes no list of changes with a gap for complete (%i in a row make it load the workspace %i times)',
    async (gaps, loads) => {
      const { members } = backend.world.description.workspaces[0]!;
      const { telegramUserId } = members.find(({ role }) => role === 'member')!;
      const standing = engine.db.prepare(
        'SELECT status FROM memberships WHERE entityId = ? AND telegramUserId = ?',
      );
      const isMember = () =>
        (standing.get(orgId, telegramUserId) as { status: string } | undefined)?.status === 'active';
      const loadsBefore = backend.requests('SnapshotStart').length;
      // The removal is lost on the stream, which leaves the catch-up as the way to learn of it.
      backend.live.lose(1);
      const input = { organizationId: orgId, targetUserTelegramId: telegramUserId };
      await backend.act(userId, 'removeUserFromOrg', { input });
      const path = ['syncOrganization', 'events', 0];
      backend.fail('SyncOrganization', { kind: 'field', path, message: 'Task timed out' }, gaps);

      await expect(engine.supervisor.refreshOrganization(orgId)).rejects.toThrow('INVALID_SERVER_RESPONSE');
      // The gap must not be skipped: the member is still there, and the removal is asked for
      // again.
      expect(isMember()).toBe(true);
      await afterPauses(() => expect(isMember()).toBe(false));
      // With one gap the next attempt gets the full list, and no snapshot is started. With three
      // in a row the engine stops asking for the changes and loads the workspace once more.
      expect(backend.requests('SnapshotStart')).toHaveLength(loadsBefore + loads);
    },
  );

  it('passes over a change that makes no sense', async () => {
    backend.live.lose(100);
    await createSubgroup('Nameless');
    await createSubgroup('Gardeners');
    const stop = backend.answer('SyncOrganization', async ({ proceed }) => {
      const data = await proceed();
      const { events } = data.syncOrganization as { events: { payload: { name?: string | null } }[] };
      // Spoils one event and leaves the rest of the answer as it was. The subgroup created after
      // it must still arrive.
      for (const { payload } of events) if (payload.name === 'Nameless') payload.name = null;
      return data;
    });
    await engine.supervisor.reconcileOrganizationIfActive(orgId);
    stop();
    expect(stateOf()?.status).toBe('SYNCED');
    expect(subgroupNames()).toContain('Gardeners');
  });

  it('misses no change between its first look at a workspace and the moment when the stream stands', async () => {
    // The workspace is opened while its subscription hangs, so the change below falls between the
    // first catch-up and the moment when the stream stands.
    const release = backend.hold('OnOrgChange');
    await engine.supervisor.setActiveOrg('workspace-2');
    await backend.act(userId, 'createSubgroup', {
      input: { organizationId: 'workspace-2', name: 'In between' },
    });
    release();
    const names = engine.db
      .prepare("SELECT name FROM subgroups WHERE organizationId = 'workspace-2'")
      .pluck();
    await afterPauses(() => expect(names.all()).toContain('In between'));
  });

  it('ends the session at once while the backend keeps everybody waiting', async () => {
    const release = backend.hold('SyncOrganization');
    const before = backend.requests('SyncOrganization').length;
    // Turns the rejection into its code, so the promise can be left alone until the session has
    // ended.
    const tick = engine.supervisor.reconcileOrganizationIfActive(orgId).catch(({ code }) => code);
    await backend.arrived('SyncOrganization', before + 1);
    engine.account.accountLifecycle.markIdentityPending('session-draining');
    await engine.supervisor.clearSession();
    expect(await tick).toBe('ACCOUNT_IDENTITY_PENDING');
    // Released only after everything has been checked: neither the tick nor the end of the session
    // may depend on the backend's answer.
    release();
  });

  it('loads the workspace anew when the same rows are wrong twice', async () => {
    // Makes the last audit look long past, so that the next tick audits again.
    const audits = engine.db.prepare('UPDATE org_integrity_state SET last_checked_ms = 0');
    // No row changes until the first audit has been stored, so this waits for the audit and resets
    // its time in one go.
    await vi.waitFor(() => expect(audits.run().changes).toBe(1));
    damage();
    await engine.supervisor.reconcileOrganizationIfActive(orgId);
    await vi.waitFor(() => expect(auditResult()).toBe('mismatch'));
    // One mismatch is only noted and the rows stay; the second one with the same rows leads to the
    // new load.
    expect(subgroupNames()).toContain('Damaged');
    await engine.supervisor.reconcileOrganizationIfActive(orgId);
    await afterPauses(() => expect(subgroupNames()).not.toContain('Damaged'));
    await vi.waitFor(() => expect(stateOf()?.status).toBe('SYNCED'));
  });

  it('keeps the repair that an audit asks for while a tick waits', async () => {
    await vi.waitFor(() => expect(auditResult()).toBe('verified'));
    damage();
    engine.db.exec('UPDATE org_integrity_state SET last_checked_ms = 0');
    await engine.supervisor.reconcileOrganizationIfActive(orgId);
    await vi.waitFor(() => expect(auditResult()).toBe('mismatch'));
    await engine.supervisor.reconcileOrganizationIfActive(orgId); // its audit finds the same again
    await engine.supervisor.reconcileOrganizationIfActive(orgId);
    // Checked without waiting: the repair has to be part of the tick that was just awaited.
    expect(subgroupNames()).not.toContain('Damaged');
  });

  it('keeps a repair that was asked for during a tick that fails', async () => {
    engine.db.exec("UPDATE subgroups SET name = 'Damaged'");
    backend.fail('SyncOrganization', { kind: 'http', status: 502 });
    // Not awaited, so that the repair on the next line is asked for while this tick is still
    // running towards its failure.
    const failing = engine.supervisor.reconcileOrganizationIfActive(orgId);
    await Promise.all([failing, engine.supervisor.repairOrganizationProjectionIfActive(orgId, 'stale')]);
    expect(stateOf()?.status).toBe('SYNCED');
    await expectExactCopy(orgId);
  });

  it('waits offline, and comes back by itself', async () => {
    engine.supervisor.setOnline(false);
    await createSubgroup('While away');
    await vi.waitFor(() => expect(backend.subscriptions()).toEqual([]));
    // Resolves without fetching anything while offline, which the next line confirms.
    await engine.supervisor.reconcileOrganizationIfActive(orgId);
    expect(subgroupNames()).not.toContain('While away');
    backend.fail('Bootstrap', { kind: 'http', status: 403, body: '{}' }); // must not end the attempts
    engine.supervisor.setOnline(true);
    await afterPauses(() => expect(subgroupNames()).toContain('While away'));
  });

  it('does not sit out the pause after a failure when it is opened again', async () => {
    backend.fail('SyncOrganization', { kind: 'http', status: 502 });
    await engine.supervisor.reconcileOrganizationIfActive(orgId);
    // Puts the next attempt an hour ahead. The single failure is used up by now, so what holds the
    // following tick back is this time and not the backend.
    engine.db.prepare('UPDATE org_sync_state SET retry_at_ms = ?').run(clock.now() + 3_600_000);
    await engine.supervisor.reconcileOrganizationIfActive(orgId);
    expect(stateOf()?.status).toBe('DEGRADED');
    await engine.supervisor.setActiveOrg(orgId);
    expect(stateOf()?.status).toBe('SYNCED');
  });

  it('forgets a workspace that the user has been removed from, and only that', async () => {
    await engine.supervisor.setActiveOrg('workspace-2');
    await vi.waitFor(() => expect(backend.subscriptions()).toHaveLength(2));
    const owner = backend.world
      .workspace('workspace-2')
      ?.active('membership')
      .find(({ role }) => role === 'owner')?.telegramUserId as string;
    await backend.act(owner, 'removeUserFromOrg', {
      input: { organizationId: 'workspace-2', targetUserTelegramId: userId },
    });
    await vi.waitFor(() => expect(storedWorkspaces()).toEqual(['workspace-1']));
    // The workspace's own row is not all that has to go: its memberships must not stay behind
    // either.
    const left = engine.db.prepare("SELECT count(*) FROM memberships WHERE organizationId = 'workspace-2'");
    expect(left.pluck().get()).toBe(0);
  });

  it('repairs once for everybody who asks, and drops late work when the session ends', async () => {
    const before = backend.requests('SnapshotStart').length;
    const repairs = ['a', 'b'].map((reason) =>
      engine.supervisor.repairOrganizationProjectionIfActive(orgId, reason),
    );
    await Promise.all(repairs);
    // Two requests, one snapshot: the second caller shares the repair that is already running.
    expect(backend.requests('SnapshotStart')).toHaveLength(before + 1);
    const release = backend.hold('Bootstrap');
    const late = engine.supervisor.bootstrapUser();
    // The sign-in made the first Bootstrap request, so the second is the one that is being held.
    await backend.arrived('Bootstrap', 2);
    const ended = engine.supervisor.clearSession();
    // Counted after the session has begun to end and before the held answer is let go, so anything
    // that the late answer announced would show as a difference.
    const announced = engine.changes.length;
    release();
    await Promise.all([late, ended]);
    expect(engine.changes).toHaveLength(announced);
  });

  it('fills the activity feed of the open workspace', async () => {
    await createSubgroup('News');
    await engine.supervisor.reconcileOrganizationIfActive(orgId);
    const count = () => engine.db.prepare('SELECT count(*) FROM workspace_activity_cache').pluck().get();
    await vi.waitFor(() => expect(count()).toBeGreaterThan(0));
  });
});

/**
 * Does nothing by itself. `satisfies` checks it against the interface but keeps the types of the
 * mocks, so the tests can set and inspect them.
 */
const contacts = {
  subscriptions: { workspace: '', viewer: '' },
  activateViewer() {},
  applyLiveBatch() {},
  runAttributes: async () => {},
  runContacts: vi.fn(),
  refresh: vi.fn(),
  markAttributeFailure() {},
  markContactFailure: vi.fn(),
} satisfies ContactSync;

describe('the contacts of a workspace', () => {
  it('are checked again after a refusal, but not again and again while the backend goes on refusing', async () => {
    await engine.kill();
    backend.fail('Contacts', { kind: 'graphql', message: 'Forbidden' }, Number.POSITIVE_INFINITY);
    engine = createTestEngine({
      endpoint: backend.url,
      clock,
      telegramUserId: userId,
      getToken: async () => token(),
      createContactSync: (gql) => {
        // The query is named Contacts because the failure above is registered under that operation
        // name. It is set here since the client is first available in this callback.
        contacts.runContacts.mockImplementation((organizationId: string) =>
          gql.request('query Contacts { bootstrap { organizations { id } } }', { organizationId }),
        );
        return contacts;
      },
    });
    // Connects refusals to the supervisor; the second check of the contacts that the test waits
    // for follows from a refusal.
    engine.gql.setAuthorizationFailureHandler((id) => engine.supervisor.onAuthorizationFailure(id));
    await signIn();
    await engine.supervisor.setActiveOrg(orgId);
    clock.advance(75);
    await vi.waitFor(() => expect(contacts.markContactFailure).toHaveBeenCalledTimes(2));
    clock.advance(3_000);
    await engine.supervisor.reconcileOrganizationIfActive(orgId); // comes after any tick that the time has brought
    // Two runs were waited for above, and the three seconds with their tick add one. If each
    // refusal started another check, there would be more.
    expect(contacts.runContacts).toHaveBeenCalledTimes(3);
  });

  it('are refreshed whatever else fails, again if the workspace was opened anew, and not once it is left', async () => {
    await engine.kill();
    const release: (() => void)[] = [];
    // Each refresh hangs until the test lets it go: `release[0]` ends the first, `release[1]` the
    // second.
    contacts.refresh.mockImplementation(() => new Promise<void>((resolve) => release.push(resolve)));
    engine = createTestEngine({
      endpoint: backend.url,
      clock,
      telegramUserId: userId,
      getToken: async () => token(),
      createContactSync: () => contacts,
    });
    const { supervisor } = engine;
    /** Ends the refresh with that number only after another opening. */
    const openDuring = async (count: number, id: string) => {
      await vi.waitFor(() => expect(release).toHaveLength(count));
      supervisor.setActiveOrg(id).catch(() => {});
      // The fourth argument of a refresh tells whether it was cancelled. Waiting for that makes
      // sure that the new opening has taken effect before the old refresh returns.
      await vi.waitFor(() => expect(contacts.refresh.mock.lastCall?.[3].cancelled).toBe(true));
      release[count - 1]!();
    };
    await signIn();
    await supervisor.setActiveOrg(orgId);
    backend.fail('SyncOrganization', { kind: 'http', status: 502 }, Number.POSITIVE_INFINITY);
    const ended = vi.fn();
    const refresh = supervisor.refreshContacts(orgId).then(ended);
    await openDuring(1, orgId);
    await vi.waitFor(() => expect(release).toHaveLength(2));
    // The first refresh has returned, but it belonged to the earlier opening: the caller goes on
    // waiting for the second.
    expect(ended).not.toHaveBeenCalled();
    release[1]!();
    await refresh;

    // The third refresh. Another workspace is opened while it runs, so it is not repeated, and the
    // caller gets an error instead.
    const late = expect(supervisor.refreshContacts(orgId)).rejects.toThrow('OFFLINE');
    await openDuring(3, 'workspace-2');
    await late;
  });
});

it('shows a colleague’s change while the contacts are still being loaded', async () => {
  await engine.kill();
  let release = () => {};
  const loading = vi.fn(() => new Promise<void>((resolve) => (release = resolve)));
  engine = createTestEngine({
    endpoint: backend.url,
    clock,
    telegramUserId: userId,
    getToken: async () => token(),
    createContactSync: () => ({ ...contacts, runContacts: loading }),
  });
  await signIn();
  // Not awaited: the opening is still under way while the contacts hang, and the colleague's
  // change has to show before they are released.
  const opening = engine.supervisor.setActiveOrg(orgId);
  await vi.waitFor(() => expect(loading).toHaveBeenCalled());
  await createSubgroup('New colleagues');
  await vi.waitFor(() => expect(subgroupNames()).toContain('New colleagues'));
  release();
  await opening;
});

it('takes up a load that the end of the program has cut off', async () => {
  await signIn();
  const release = backend.hold('SnapshotMemberships');
  // The first engine is killed during this opening, so its outcome is of no interest.
  engine.supervisor.setActiveOrg(orgId).catch(() => {});
  await backend.arrived('SnapshotMemberships');
  const { db } = engine;
  const first = engine;
  // The second engine starts on the same database while the first still has a page outstanding.
  engine = createTestEngine({
    endpoint: backend.url,
    clock,
    db,
    telegramUserId: userId,
    getToken: async () => token(),
  });
  release();
  await first.kill();
  // The interrupted load is still marked as loading, not as failed, and the next opening completes
  // it.
  expect(stateOf()?.status).toBe('BASELINE_LOADING');
  await signIn();
  await engine.supervisor.setActiveOrg(orgId);
  expect(stateOf()?.status).toBe('SYNCED');
});
