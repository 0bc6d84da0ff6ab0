/*
 * Checks whom the sandbox backend lets in, what each role may do, and what deletion demands. Where
 * the token or the shape of the answer matters, a test sends a query through ask and looks at
 * status, data and errors. Elsewhere it calls one field as a given user through backend.act, which
 * rejects when the call is refused. Each test gets a new backend over the same generated world,
 * and a clock that the test itself can move.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { generateWorld } from '../world';
import { ask } from './client';
import { type Backend, createBackend } from './index';
import type { OrgPatchBatch } from './records';

const world = generateWorld({ workspaceSizes: [40] });
const organizationId = world.workspaces[0]!.id;
const bootstrap = 'query Bootstrap { bootstrap { organizations { id } } }';
const minutes = 60 * 1000;

let backend: Backend;
/**
 * The backend reads this variable through its clock function, so assigning to it moves the
 * backend's time at once. It is set back before each test.
 */
let nowMs: number;
beforeEach(async () => {
  nowMs = world.nowMs;
  backend = await createBackend({ world, clock: () => nowMs });
});
afterEach(() => backend.close());

describe('tokens', () => {
  it('refuses missing, foreign, changed and expired ones with status 401', async () => {
    // This backend has the same world and clock, so its token names an existing user and has not
    // expired. Only the identity that issued it differs.
    const other = await createBackend({ world, clock: () => nowMs });
    const good = backend.identity.token(world.userId);
    const [header, payload, signature] = good.split('.') as [string, string, string];
    const claims = JSON.parse(Buffer.from(payload, 'base64url').toString()) as object;
    // The claims stay as they were except for the user id, and the old signature is put behind
    // them below. The token is well formed, but its signature no longer belongs to its payload.
    const forged = Buffer.from(JSON.stringify({ ...claims, 'custom:telegram_id': '1' })).toString(
      'base64url',
    );
    const notAuthorized = 'You are not authorized to make this call.';
    // A missing token and an expired one have messages of their own, while rubbish, a foreign
    // token and a changed one share the general message.
    const refused: [token: string, message: string][] = [
      ['', 'Valid authorization header not provided.'],
      ['rubbish', notAuthorized],
      [other.identity.token(world.userId), notAuthorized],
      [`${header}.${forged}.${signature}`, notAuthorized],
      [backend.identity.token(world.userId, { lifetimeMs: -1000 }), 'Token has expired.'],
    ];
    await other.close();
    for (const [token, message] of refused) {
      const { status, errors } = await ask(backend, { token }, bootstrap);
      expect({ status, errors }).toEqual({
        status: 401,
        errors: [{ errorType: 'UnauthorizedException', message }],
      });
    }
    // The untouched token passes, which shows that the refusals above come from the tokens and not
    // from the query.
    expect((await ask(backend, { token: good }, bootstrap)).status).toBe(200);
    // The same token that just passed is now refused, though the clock has not moved. A caller
    // given by user id still gets through afterwards.
    backend.expireTokens();
    expect((await ask(backend, { token: good }, bootstrap)).errors[0]?.message).toBe('Token has expired.');
    expect((await ask(backend, { telegramUserId: world.userId }, bootstrap)).status).toBe(200);
  });
});

describe('roles', () => {
  /** Creates everybody in the table, so that each right is tried by each role. */
  async function cast() {
    // The owner invites four people and each accepts for themselves. One then becomes
    // administrator, and two join a new subgroup as lead and member. The outsider belongs to the
    // workspace but to no subgroup.
    const owner = world.userId;
    const input = { organizationId, role: 'member' };
    const people = { admin: '11', lead: '12', member: '13', outsider: '14' };
    await backend.act(owner, 'addUsersToOrg', {
      input: { ...input, targetUserTelegramIds: Object.values(people) },
    });
    for (const id of Object.values(people)) {
      await backend.act(id, 'acceptWorkspaceInvitation', { input: { organizationId } });
    }
    await backend.act(owner, 'updateOrgMemberRole', {
      input: { organizationId, targetUserTelegramId: people.admin, newRole: 'admin' },
    });
    const created = (await backend.act(owner, 'createSubgroup', {
      input: { organizationId, name: 'Stage' },
    })) as OrgPatchBatch;
    // The id of the new subgroup is known only from the events that its creation returns.
    const subgroupId = created.events.find((event) => event.entityType === 'subgroup')!.entityId;
    for (const [id, role] of [
      [people.lead, 'team_lead'],
      [people.member, 'member'],
    ]) {
      await backend.act(owner, 'addUsersToSubgroup', {
        input: { organizationId, subgroupId, targetUserTelegramIds: [id], role },
      });
    }
    return { owner, ...people, subgroupId };
  }

  it('lets each role do what it may and nothing else', async () => {
    // Taking the subgroup out leaves an object of role names and user ids only, which the loop
    // below can walk.
    const { subgroupId, ...people } = await cast();
    // The rows run one after another on the same backend, so their order counts. The last one puts
    // user 14, the outsider, into the subgroup. Placed before addChatsToSubgroup, it would make
    // the outsider a member there, and that row would no longer hold.
    const rights: [field: string, input: object, allowed: (keyof typeof people)[]][] = [
      ['updateOrganization', { name: 'New' }, ['owner', 'admin']],
      ['createSubgroup', { name: 'New' }, ['owner', 'admin']],
      ['addUsersToOrg', { targetUserTelegramIds: ['99'] }, ['owner', 'admin']],
      ['onboardChats', { telegramChatIds: ['-1009'] }, ['owner', 'admin', 'lead', 'member', 'outsider']],
      ['updateSubgroup', { subgroupId, name: 'New' }, ['owner', 'admin', 'lead']],
      ['addChatsToSubgroup', { subgroupId, chatIds: [] }, ['owner', 'admin', 'lead', 'member']],
      [
        'updateSubgroupMemberRole',
        { subgroupId, targetUserTelegramId: '13', newRole: 'member' },
        ['owner', 'admin'],
      ],
      ['addUsersToSubgroup', { subgroupId, targetUserTelegramIds: ['14'] }, ['owner', 'admin', 'lead']],
    ];
    for (const [field, input, allowed] of rights) {
      // Names are collected in the order of cast: owner, admin, lead, member, outsider. The
      // allowed lists have to keep this order, because toEqual compares arrays by position.
      const succeeded: string[] = [];
      for (const [who, id] of Object.entries(people)) {
        const outcome = backend.act(id, field, { input: { organizationId, ...input } });
        // A refusal must be a ForbiddenError. A call that fails for another reason, such as bad
        // input, fails the test instead of passing for a missing right.
        await outcome.then(
          () => succeeded.push(who),
          (error) => expect(error).toMatchObject({ errorType: 'ForbiddenError' }),
        );
      }
      // The field is compared along with the names so that a failure shows which row it belongs
      // to.
      expect([field, succeeded]).toEqual([field, allowed]);
    }
  });

  it('lets a team lead remove members and themselves, but no other lead and no manager', async () => {
    const { owner, admin, lead, member, outsider, subgroupId } = await cast();
    const add = (id: string, role: string) =>
      backend.act(owner, 'addUsersToSubgroup', {
        input: { organizationId, subgroupId, targetUserTelegramIds: [id], role },
      });
    const remove = (targetUserTelegramId: string) =>
      backend.act(lead, 'removeUserFromSubgroup', {
        input: { organizationId, subgroupId, targetUserTelegramId },
      });
    // The administrator is only a plain member inside the subgroup, so the refusal below must come
    // from the role in the workspace.
    await add(admin, 'member');
    await add(outsider, 'team_lead');
    await expect(remove(admin)).rejects.toMatchObject({ errorType: 'ForbiddenError' });
    await expect(remove(outsider)).rejects.toMatchObject({ errorType: 'ForbiddenError' });
    await remove(member);
    // The lead goes last, because the removals are all made in the lead's name and need that role.
    await remove(lead);
  });

  it('makes a team lead a plain member, also by way of "admin"', async () => {
    const { owner, lead, subgroupId } = await cast();
    const workspace = backend.world.workspace(organizationId)!;
    // A function, so that the role is read anew after each change.
    const roleInSubgroup = () => workspace.subgroupMemberOf(subgroupId, lead)?.role;
    const change = (newRole: string) =>
      backend.act(owner, 'updateOrgMemberRole', {
        input: { organizationId, targetUserTelegramId: lead, newRole },
      });
    // Becoming an administrator leaves the role in the subgroup alone. Only the step down to
    // member takes the lead away.
    await change('admin');
    expect(roleInSubgroup()).toBe('team_lead');
    await change('member');
    expect(roleInSubgroup()).toBe('member');
  });

  it('hands a workspace over only to somebody who has accepted', async () => {
    const { owner, member } = await cast();
    await backend.act(owner, 'addUsersToOrg', { input: { organizationId, targetUserTelegramIds: ['99'] } });
    const transfer = (targetUserTelegramId: string) =>
      backend.act(owner, 'updateOrgMemberRole', {
        input: { organizationId, targetUserTelegramId, newRole: 'owner' },
      });
    // User 99 is invited but has not accepted, and user 98 was never invited. Both are refused for
    // the same reason.
    for (const id of ['99', '98']) {
      await expect(transfer(id)).rejects.toMatchObject({
        errorInfo: { reason: 'OWNERSHIP_TRANSFER_TARGET_INELIGIBLE' },
      });
    }
    await transfer(member);
    const workspace = backend.world.workspace(organizationId)!;
    // The workspace keeps a single owner out of these two: the former one becomes a plain member
    // in the same step.
    expect([workspace.memberOf(member)?.role, workspace.memberOf(owner)?.role]).toEqual(['owner', 'member']);
  });

  it('assigns a team lead once for a repeated request, and demotes an administrator only when told to', async () => {
    const { owner, admin, subgroupId } = await cast();
    const input = {
      organizationId,
      targetUserTelegramId: admin,
      subgroupIds: [subgroupId],
      expectedWorkspaceRole: 'admin',
      requestId: 'request-1',
    };
    // The given fields replace those of the shared input, while the request id stays the same in
    // all the calls.
    const assign = (more: object) =>
      backend.act(owner, 'assignSubgroupTeamLead', { input: { ...input, ...more } });
    // The caller states which role it believes the person has. The person is an administrator, so
    // expecting a member is refused before anything is assigned.
    await expect(assign({ expectedWorkspaceRole: 'member' })).rejects.toThrow('has changed');
    await expect(assign({})).rejects.toThrow('must be confirmed');
    // The two refused attempts carried the same request id and have not used it up.
    const first = await assign({ confirmAdminDemotion: true });
    // The person is a plain member by now, so judging the request afresh would meet a role other
    // than the expected administrator. The equal answer shows that a repeated id returns the first
    // result.
    expect(await assign({ confirmAdminDemotion: true })).toEqual(first);
    // The id is tied to its input: with another list of subgroups it is an error, not a
    // repetition.
    await expect(assign({ subgroupIds: [] })).rejects.toThrow('used for another');
    const workspace = backend.world.workspace(organizationId)!;
    expect(workspace.memberOf(admin)?.role).toBe('member');
    expect(workspace.subgroupMemberOf(subgroupId, admin)?.role).toBe('team_lead');
  });

  it('answers an invitation once', async () => {
    const respond = (id: string, field: string) => backend.act(id, field, { input: { organizationId } });
    await backend.act(world.userId, 'addUsersToOrg', {
      input: { organizationId, targetUserTelegramIds: ['99'] },
    });
    await respond('99', 'ignoreWorkspaceInvitation');
    // Ignoring settles the invitation, so it cannot be accepted later. User 98 has no membership
    // at all and gets a different reason.
    await expect(respond('99', 'acceptWorkspaceInvitation')).rejects.toMatchObject({
      errorInfo: { reason: 'INVITATION_NOT_PENDING' },
    });
    await expect(respond('98', 'acceptWorkspaceInvitation')).rejects.toMatchObject({
      errorInfo: { reason: 'MEMBERSHIP_NOT_FOUND' },
    });
  });
});

describe('what cannot be undone', () => {
  const start = `mutation StartPrivilegedSession($input: StartPrivilegedSessionInput!) {
    startPrivilegedSession(input: $input) { id expiresAt }
  }`;
  const remove = `mutation DeleteOrganization($input: DeleteOrganizationInput!) {
    deleteOrganization(input: $input) { orgId events { payload { ... on Organization { status } } } }
  }`;

  it('needs a fresh password, and a session opened for exactly this', async () => {
    // One token serves the whole test, so moving the clock changes how long ago its user signed
    // in.
    const token = backend.identity.token(world.userId);
    // A refused opening comes back as errors in the answer and does not reject, so the errors are
    // returned beside the id.
    const open = async (scope: string) => {
      const input = { scope, organizationId };
      const { data, errors } = await ask(backend, { token }, start, { input });
      return { id: (data?.startPrivilegedSession as { id: string } | null)?.id ?? '', errors };
    };
    const deleteWith = async (privSessionId: string) =>
      ask(backend, { token }, remove, { input: { organizationId, privSessionId } });

    // This session is valid but was opened for deleting a subgroup, so it does not cover the
    // workspace.
    const wrong = await open('SUBGROUP_DELETE');
    expect((await deleteWith(wrong.id)).errors[0]?.errorType).toBe('ForbiddenError');
    const stale = await open('ORG_DELETE');
    // Six minutes later neither the session opened before nor a new one asked for with the old
    // token will do. Both answers demand a new sign-in, although the token itself is still
    // accepted.
    nowMs += 6 * minutes;
    for (const { errors } of [await deleteWith(stale.id), await open('ORG_DELETE')]) {
      expect(errors[0]?.errorInfo).toEqual({ reason: 'REAUTH_REQUIRED' });
    }
    // With the clock set back the same token counts as recent again, so the deletion below can
    // succeed.
    nowMs -= 6 * minutes;
    const fresh = await open('ORG_DELETE');
    const { data } = await deleteWith(fresh.id);
    expect(data).toEqual({
      deleteOrganization: { orgId: organizationId, events: [{ payload: { status: 'removed' } }] },
    });
    // The owner's token still works after the deletion, and the list of workspaces is empty.
    const gone = await ask(backend, { token }, bootstrap);
    expect(gone.data).toEqual({ bootstrap: { organizations: [] } });
  });

  it('deletes an account only when it owns no workspace, and then takes it out of all others', async () => {
    // Each person opens a session in their own name. Its scope is the account, so no workspace is
    // given.
    const remove = async (id: string) => {
      const session = (await backend.act(id, 'startPrivilegedSession', {
        input: { scope: 'ACCOUNT_DELETE' },
      })) as { id: string };
      return backend.act(id, 'deleteMyAccount', { input: { privSessionId: session.id } });
    };
    const name = backend.world.workspace(organizationId)!.organization.name;
    // Owning a workspace does not make the call reject. It is answered with a status and the
    // workspaces that stand in the way.
    expect(await remove(world.userId)).toMatchObject({
      status: 'BLOCKED',
      blockingOwnedWorkspaces: [{ id: organizationId, name }],
    });
    const member = world.workspaces[0]!.members[5]!.telegramUserId;
    expect(await remove(member)).toMatchObject({ status: 'REQUESTED', blockingOwnedWorkspaces: [] });
    // Looks at the active memberships only, so the test asks that the person has none left, not
    // that the record is gone.
    const left = backend.world.workspace(organizationId)!.active('membership');
    expect(left.filter((membership) => membership.telegramUserId === member)).toEqual([]);
  });
});
