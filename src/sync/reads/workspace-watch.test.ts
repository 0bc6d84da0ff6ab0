/*
 * Checks what a viewer is shown of the workspaces, first by reading snapshots directly from the
 * service, then by watching over the page's channels. Both parts write rows by SQL for one viewer;
 * the service finds them at the next read, while a watching page hears of them only after a
 * broadcast. The supervisor is mocked and shared by the tests, so its calls are cleared before
 * each one. Two kinds of time are in use: settle waits a real turn of the event loop for pushes,
 * and core.clock is advanced by hand for the pauses between retries.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createTestCore, type TestCore } from '../../core/testing';
import type { WorkspacePresentationSnapshot } from '../../shared/workspace-records';
import { registerWorkspaceWatch, type WorkspaceWatch } from './workspace-watch';

const viewer = '1';
let core: TestCore;
let workspaces: WorkspaceWatch;
const supervisor = {
  bootstrapUser: vi.fn(async (_reason?: string) => {}),
  reconcileWorkspaceList: vi.fn(async (_reason?: string) => {}),
  getFirstListState: () => 'idle' as const,
  // Never calls its listener, so no lifecycle change comes from the supervisor in these tests.
  onLifecycleChanged: () => () => {},
};

beforeEach(async () => {
  core = await createTestCore();
  core.activate(viewer);
  workspaces = registerWorkspaceWatch({
    shell: core.shell,
    registry: core.registry,
    account: core.account,
    broadcasts: core.broadcasts,
    files: { allowEmbeddedLocalFiles() {} },
    getDb: () => core.db,
    supervisor,
    clock: core.clock,
  });
  // Comes after the registration, so calls made while registering do not count in a test either.
  vi.clearAllMocks();
});
afterEach(() => {
  // The watch was built on the core, so it is taken down while the core still exists.
  workspaces.dispose();
  core.dispose();
});

const run = (sql: string, ...values: unknown[]) => core.db.prepare(sql).run(...values);
const organization = (id: string, name = id) =>
  run("INSERT INTO organizations (id, name, status, rev) VALUES (?, ?, 'active', '1')", id, name);
const subgroup = (id: string) =>
  run(
    "INSERT INTO subgroups (id, organizationId, name, status, rev) VALUES (?, 'a', ?, 'active', '1')",
    id,
    id,
  );
/**
 * One helper for both kinds of membership: equal ids mean the workspace itself, different ones a
 * subgroup of it. The row's id is made of entity and viewer, and a second call for the same entity
 * is meant to replace the first.
 */
const place = (orgId: string, entityId: string, role: string, invitation = 'accepted', status = 'active') =>
  run(
    `INSERT OR REPLACE INTO memberships
       (id, organizationId, entityId, entityType, telegramUserId, role, invitationStatus, status, rev)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, '1')`,
    `${entityId}:${viewer}`,
    orgId,
    entityId,
    orgId === entityId ? 'organization' : 'subgroup',
    viewer,
    role,
    invitation,
    status,
  );
const syncState = (orgId: string, status: string, cursor: string | null) =>
  run(
    'INSERT OR REPLACE INTO org_sync_state (org_id, status, cursor) VALUES (?, ?, ?)',
    orgId,
    status,
    cursor,
  );
const contacts = (status: string) =>
  run(
    `INSERT OR REPLACE INTO contact_projection_state (viewer_id, organization_id, status, initialized)
     VALUES (?, 'a', ?, 1)`,
    viewer,
    status,
  );

describe('what the viewer may see', () => {
  // The default stands in for undefined only, so read(null) really asks for no workspace.
  const read = (orgId: string | null = 'a') => workspaces.service.read(orgId);

  it('shows joined workspaces, and invitations apart', () => {
    for (const id of ['a', 'b', 'c', 'd']) organization(id, `Workspace ${id}`);
    place('a', 'a', 'member');
    place('a', 'team', 'team_lead');
    place('b', 'b', 'member', 'pending');
    place('c', 'c', 'member', 'ignored');
    syncState('a', 'SYNCED', '1');
    const snapshot = read();
    // The two roles differ on purpose: myRole is the one in the workspace itself, while
    // workspaceRoles holds the highest, here from leading 'team'. That lead is enough to onboard
    // chats but not to create subgroups.
    expect(snapshot).toMatchObject({
      workspaceRoles: { a: 'team_lead' },
      myRole: 'member',
      resolved: true,
      subgroupRoles: { team: 'team_lead' },
      capabilities: { canOnboardChats: true, canCreateSubgroup: false },
    });
    // 'b' is pending and shown as an invitation. The ignored 'c' and 'd', which has no membership,
    // appear in neither list.
    expect(snapshot.organizations.map(({ id }) => id)).toEqual(['a']);
    expect(snapshot.invitations.map(({ organization: { id } }) => id)).toEqual(['b']);
    expect(read(null)).toMatchObject({ organization: null, resolved: false, myRole: null, subgroups: [] });
  });

  it('keeps what it knew while a workspace is loaded anew, and not a moment longer', () => {
    organization('a');
    place('a', 'a', 'owner');
    subgroup('s1');
    syncState('a', 'SYNCED', '1');
    expect(read()).toMatchObject({ myRole: 'owner', subgroupMembershipKnown: { s1: true } });
    // From here the tables no longer hold the role or 's1', so the answers during loading can only
    // come from what was read before.
    run('DELETE FROM memberships');
    run('DELETE FROM subgroups');
    syncState('a', 'BASELINE_LOADING', null);
    subgroup('s2');
    expect(read()).toMatchObject({ myRole: 'owner', resolved: true, workspaceRoles: { a: 'owner' } });
    // What was known and what has already arrived are shown together while loading.
    expect(read().subgroups.map(({ id }) => id)).toEqual(['s1', 's2']);
    syncState('a', 'SYNCED', '2');
    // Once synced, the tables alone decide. The viewer has no membership in them, so 's2' is
    // hidden as well, although its row exists.
    expect(read()).toMatchObject({ organizations: [], myRole: null, subgroups: [] });
  });

  it('raises the revision with every change, and only then', () => {
    const first = read();
    // The same object and not merely an equal one, so a caller can tell by identity that nothing
    // changed.
    expect(read()).toBe(first);
    organization('a');
    place('a', 'a', 'owner');
    const second = read();
    expect(second.revision).toBeGreaterThan(first.revision);
    // Touches each row without changing anything a snapshot shows, so it must not count as a
    // change.
    core.db.exec('UPDATE organizations SET updated_at_ms = 7; UPDATE memberships SET updated_at_ms = 7');
    expect(read()).toBe(second); // the same list once more
  });

  it.each([
    ['owner', 'SYNCED', 'SYNCED', ''],
    ['owner', 'SYNCED', 'BASELINE_LOADING', 'Workspace data is being prepared. Please try again shortly.'],
    ['owner', 'DEGRADED', 'SYNCED', 'Workspace data is unavailable. Please try again later.'],
    ['owner', 'SYNCED', 'DEGRADED', 'Workspace data is unavailable. Please try again later.'],
    ['member', 'SYNCED', 'SYNCED', 'You do not have permission to delete this subgroup.'],
  ])(
    'says to a %s whether subgroups can be deleted (%s, contacts %s)',
    (role, sync, contactSync, message) => {
      organization('a');
      subgroup('s1');
      place('a', 'a', role);
      syncState('a', sync, '1');
      contacts(contactSync);
      expect(read().deletion).toEqual({ ready: message === '', message });
      // Gives back a function, because toThrow has to make the call itself. The error has to carry
      // the same message the snapshot shows.
      const remove = (id: string) => () => workspaces.service.assertCanDeleteSubgroup('a', id);
      if (message) expect(remove('s1')).toThrow(message);
      else expect(remove('s1')).not.toThrow();
      // Being ready is not enough: the subgroup must also exist.
      if (!message) expect(remove('other')).toThrow('Subgroup no longer exists.');
    },
  );
});

describe('watching', () => {
  const watch = (subscriptionId = 'w', organizationId: string | null = 'a') =>
    core.page.invoke('workspace:watch', {
      subscriptionId,
      organizationId,
    }) as Promise<WorkspacePresentationSnapshot>;
  const pushed = () =>
    core.page.received('workspace:changed') as Array<{
      subscriptionId: string;
      snapshot: WorkspacePresentationSnapshot;
    }>;
  const settle = () => new Promise((resolve) => setTimeout(resolve, 0));

  it('pushes one snapshot for a burst of changes, and none for a change of something else', async () => {
    await watch();
    organization('a');
    place('a', 'a', 'owner');
    // The rows above have changed since the watch began, so a push would have news to tell; it
    // stays away because td_chats is not a table the watch follows.
    core.broadcasts.broadcastDbChanged({ tables: ['td_chats'] });
    await settle();
    expect(pushed()).toHaveLength(0);
    for (const table of ['organizations', 'memberships'])
      core.broadcasts.broadcastDbChanged({ tables: [table] });
    await settle();
    expect(pushed()).toMatchObject([{ subscriptionId: 'w', snapshot: { myRole: 'owner' } }]);
    await core.page.invoke('workspace:unwatch', { subscriptionId: 'other' });
    run("UPDATE organizations SET name = 'New'");
    // An empty list of tables counts as a change of anything. Ending the subscription 'other' just
    // before has left 'w' in place.
    core.broadcasts.broadcastDbChanged({ tables: [] });
    await settle();
    expect(pushed()).toHaveLength(2);
    await core.page.invoke('workspace:unwatch', { subscriptionId: 'w' });
    // The name changes once more, so the missing third push is due to the end of the watch and not
    // to an unchanged snapshot.
    run("UPDATE organizations SET name = 'Newer'");
    core.broadcasts.broadcastDbChanged({ tables: [] });
    await settle();
    expect(pushed()).toHaveLength(2);
  });

  it('begins anew with another account', async () => {
    const before = await watch();
    core.account.accountLifecycle.markIdentityPending();
    await expect(watch()).rejects.toThrow('ACCOUNT_IDENTITY_PENDING');
    // The same viewer comes back, and still it is a new generation. The subscription from before
    // gets its push without a new watch, and the revision goes on rising instead of starting over.
    core.activate(viewer);
    await settle();
    const { snapshot } = pushed().at(-1) as { snapshot: WorkspacePresentationSnapshot };
    expect(snapshot.accountGeneration).toBeGreaterThan(before.accountGeneration);
    expect(snapshot.revision).toBeGreaterThan(before.revision);
  });

  it('asks for the list of workspaces until it comes, with growing pauses', async () => {
    // Two failures only; the third call falls back to the mock's own answer and succeeds.
    supervisor.bootstrapUser
      .mockRejectedValueOnce(new Error('away'))
      .mockRejectedValueOnce(new Error('away'));
    await watch();
    await core.page.invoke('workspace:retryRecovery');
    await settle();
    expect(pushed().at(-1)?.snapshot.recoveryState).toBe('error');
    await core.clock.advance(1_000);
    expect(supervisor.bootstrapUser).toHaveBeenCalledTimes(2);
    // The second pause is 2,000 ms after a first of 1,000: one millisecond short there are still
    // two calls, and the next one brings the third.
    await core.clock.advance(1_999);
    expect(supervisor.bootstrapUser).toHaveBeenCalledTimes(2);
    await core.clock.advance(1);
    await settle();
    expect(pushed().at(-1)?.snapshot.recoveryState).toBe('idle');
    // A long wait after the success shows that no further retry was left planned.
    await core.clock.advance(60_000);
    expect(supervisor.bootstrapUser).toHaveBeenCalledTimes(3);
    expect(supervisor.bootstrapUser).toHaveBeenCalledWith('workspace-recovery');
  });

  it('reconciles the list when the window is focused', async () => {
    core.window.blur();
    core.window.focus();
    expect(supervisor.reconcileWorkspaceList).toHaveBeenCalledWith('workspace-focus');
  });

  it('refuses a watch of nothing in particular', async () => {
    // The organizationId is left out here. Null would be a valid way to ask for no workspace, but
    // a missing field is refused.
    await expect(core.page.invoke('workspace:watch', { subscriptionId: 'w' })).rejects.toThrow(
      'Invalid workspace subscription',
    );
  });
});
