/*
 * Checks the role rules, which are pure functions: each case passes plain ids, roles and states
 * and compares the answer, with no shared state or setup, so the cases can run in any order. The
 * tables cover rights by role first, then what one member may do to another, then chats. The last
 * case covers the two normalizers of stored states.
 */
import { describe, expect, it } from 'vitest';
import {
  getChatActionRules,
  isSyncStateReadable,
  memberRoleAssignmentRules,
  normalizeInvitationStatus,
  subgroupCapabilities,
  subgroupMemberActions,
  teamLeadAssignmentBlocker,
  workspaceRoleCapabilities,
} from '.';

/**
 * Keeps the names of the rights that are true, so the tables below compare how many a role has.
 * Giving a role one more right changes its number there.
 */
const granted = (rights: Record<string, boolean>) => Object.keys(rights).filter((right) => rights[right]);

describe('rights by role', () => {
  it.each([
    ['owner', 6],
    ['admin', 5],
    ['member', 1],
    ['team_lead', 0],
    [null, 0],
  ])('a workspace %s has %i rights', (role, count) => {
    expect(granted(workspaceRoleCapabilities(role))).toHaveLength(count);
  });

  // A subgroup role counts only on top of a workspace role: `team_lead` brings a member from 0
  // rights to 6, but leaves somebody without a workspace role at 0. An admin needs no subgroup
  // role for all 8.
  it.each([
    ['admin', null, 8],
    ['member', 'team_lead', 6],
    ['member', 'member', 2],
    ['member', null, 0],
    [null, 'team_lead', 0],
  ])('a workspace %s who is %s of a subgroup has %i rights there', (role, subgroupRole, count) => {
    expect(granted(subgroupCapabilities(role, subgroupRole))).toHaveLength(count);
  });

  it('lets a team lead neither delete the subgroup nor change roles in it', () => {
    const rights = subgroupCapabilities('member', 'team_lead');
    expect([rights.canDelete, rights.canUpdateMemberRoles]).toEqual([false, false]);
  });
});

describe('what one member may do to another', () => {
  // `constructor` is a name that every plain object inherits, so a bare lookup by role would find
  // a function there. It has to end like an unknown role, with nothing allowed.
  it.each([
    ['owner', 'admin', ['owner', 'admin', 'member'], true],
    ['admin', 'member', ['admin', 'member'], true],
    ['admin', 'owner', [], false],
    ['member', 'member', [], false],
    ['constructor', 'member', [], false],
  ])('%s on %s in the workspace', (actorRole, targetRole, assignableRoles, canRemove) => {
    expect(memberRoleAssignmentRules({ actorUserId: '1', targetUserId: '2', actorRole, targetRole })).toEqual(
      {
        assignableRoles,
        canRemove,
      },
    );
  });

  it('lets everybody but the owner leave', () => {
    // Equal ids turn removal into leaving. With different ids, the table above denies a member the
    // removal of another member.
    const self = { actorUserId: '1', targetUserId: '1' };
    expect(memberRoleAssignmentRules({ ...self, actorRole: 'member', targetRole: 'member' }).canRemove).toBe(
      true,
    );
    expect(memberRoleAssignmentRules({ ...self, actorRole: 'owner', targetRole: 'owner' }).canRemove).toBe(
      false,
    );
  });

  // The actor is always user 1, so a target of `1` means themselves. The last two columns are the
  // expected roles and removal.
  it.each([
    ['a lead on a plain member', 'member', 'team_lead', '2', 'member', 'member', [], true],
    ['a lead on another lead', 'member', 'team_lead', '2', 'member', 'team_lead', [], false],
    ['a lead on themselves', 'member', 'team_lead', '1', 'member', 'team_lead', [], true],
    ['a lead on an admin', 'member', 'team_lead', '2', 'admin', 'member', [], false],
    ['an owner on an admin', 'owner', null, '2', 'admin', 'member', [], true],
    ['an admin on a member', 'admin', null, '2', 'member', 'member', ['team_lead', 'member'], true],
    ['an admin on themselves', 'admin', null, '1', 'admin', 'member', [], true],
  ])(
    '%s in a subgroup',
    (_, actorRole, actorSubgroupRole, target, workspaceRole, subgroupRole, roles, removes) => {
      const actions = subgroupMemberActions({
        actorRole,
        actorSubgroupRole,
        actorUserId: '1',
        targetUserId: target,
        targetWorkspaceRole: workspaceRole,
        targetSubgroupRole: subgroupRole,
      });
      expect(actions).toEqual({ assignableRoles: roles, canRemove: removes });
    },
  );

  it('names the first reason why somebody cannot lead a team', () => {
    const fine = {
      actorUserId: '1',
      actorRole: 'admin',
      targetUserId: '2',
      targetRole: 'member',
      targetStatus: 'active',
      invitationStatus: 'pending',
      hasActiveSubgroups: true,
    };
    expect(teamLeadAssignmentBlocker(fine)).toBeNull();
    // Two obstacles hold at once here, and the one about the own role must win.
    expect(teamLeadAssignmentBlocker({ ...fine, targetUserId: '1', hasActiveSubgroups: false })).toBe(
      'You cannot change your own role.',
    );
    // The explicit `undefined` overwrites the `pending` from the spread.
    expect(teamLeadAssignmentBlocker({ ...fine, invitationStatus: undefined })).toContain('active workspace');
  });
});

it('lets a member take back only the chats that they brought themselves', () => {
  const chat = { onboardedByUserId: '1', subgroupAddedByUserId: '1', hasCurrentSubgroup: true };
  const member = { workspaceRole: 'member', subgroupRole: 'member' };
  expect(getChatActionRules({ ...member, ...chat, actorUserId: '1' })).toEqual({
    canUpdateType: false,
    canOffboardFromWorkspace: true,
    canRemoveFromCurrentSubgroup: true,
  });
  const stranger = getChatActionRules({ ...member, ...chat, actorUserId: '', onboardedByUserId: '' });
  expect(Object.values(stranger)).toEqual([false, false, false]);
});

it('reads invitation answers and sync states', () => {
  // `map` also passes index and array, which the one-parameter function ignores. An unknown answer
  // such as `declined` falls back to `pending`, as a missing one does.
  expect(['accepted', 'ignored', 'declined', undefined].map(normalizeInvitationStatus)).toEqual([
    'accepted',
    'ignored',
    'pending',
    'pending',
  ]);
  // Both a readable status and a cursor are needed: `DEGRADED` fails without a cursor, and
  // `REPAIRING` fails even with one.
  expect(isSyncStateReadable({ status: 'DEGRADED', cursor: '1' })).toBe(true);
  expect(isSyncStateReadable({ status: 'DEGRADED', cursor: null })).toBe(false);
  expect(isSyncStateReadable({ status: 'REPAIRING', cursor: '1' })).toBe(false);
});
