/*
 * Turns requests about people into changes of membership records, both for a workspace and for its
 * subgroups. Apart from the answers to invitations, a resolver finds the viewer's seat, checks
 * rights, arguments and the target, and then makes one `world.change`, whose events become the
 * answer. The checks stand before the change, so a refused request has written nothing. Both
 * levels share one record type: `entityId` names the workspace or the subgroup, and the record id
 * is built from that and the person. The only state kept here between requests is the map of
 * answered team lead assignments.
 */
import type { SubgroupRole, WorkspaceRole } from '../../world/types';
import {
  existingMember,
  existingSubgroup,
  isManagerRole,
  requireRight,
  requireSubgroupRight,
  type Seat,
  seatOf,
} from '../access';
import { Refusal, refusals } from '../errors';
import { type Membership, membershipId, type OrgPatchBatch } from '../records';
import { isoTime } from '../times';
import type { Draft } from '../workspace';
import { batchOf, type LinkedViewer, type OperationFamily, type Services } from './family';

/** The most people that one request may name; more go through a bulk job. */
const MAX_USERS_PER_REQUEST = 50;

/**
 * Thrown alike for somebody without a membership and for somebody whose invitation is still
 * pending or was ignored.
 */
const ineligibleOwner = new Refusal(
  'Ownership can only be transferred to an active member who has accepted their invitation.',
  'BadRequestError',
  { reason: 'OWNERSHIP_TRANSFER_TARGET_INELIGIBLE' },
);

/** People in workspaces and subgroups: invitations, roles and removal. */
export function memberOperations({ world, clock }: Services): OperationFamily {
  /**
   * Answers to team lead assignments by viewer and request id, because repeated requests must change nothing.
   */
  const assignments = new Map<string, { input: string; batch: OrgPatchBatch }>();

  // Serves both answers to an invitation. The viewer acts on their own membership, so no right is
  // required.
  function respond(viewer: LinkedViewer, organizationId: string, invitationStatus: 'accepted' | 'ignored') {
    const userId = viewer.telegramUserId;
    const workspace = world.workspace(organizationId);
    // An unknown workspace, one that is no longer active and a missing membership all end in the
    // same refusal.
    const membership = workspace?.organization.status === 'active' ? workspace.memberOf(userId) : undefined;
    if (!workspace || !membership) throw refusals.unknownMember();
    // An invitation is answered once: after accepting or ignoring it, a second answer of either
    // kind stops here.
    if (membership.invitationStatus !== 'pending') {
      throw new Refusal('Invitation is not pending', 'BadRequestError', { reason: 'INVITATION_NOT_PENDING' });
    }
    const events = world.change(workspace, (draft) => {
      // Only acceptance sets a join time. An ignored invitation keeps its record with `status`
      // unchanged, which is why `canBeInvited` has to look at `invitationStatus` as well.
      const joinedAt = invitationStatus === 'accepted' ? isoTime(clock()) : null;
      draft.patch('membership', membership.id, { invitationStatus, joinedAt });
      const action = invitationStatus === 'accepted' ? 'invitation_accepted' : 'invitation_declined';
      draft.tell({ category: 'member', action, actorId: userId, origin: 'user', targetId: userId });
    });
    return batchOf(organizationId, events, ['membership']);
  }

  return {
    schema,
    resolvers: {
      addUsersToOrg({ input }: { input: AddUsersToOrgInput }, { viewer }) {
        // The seat ties the viewer to this workspace; the rights below are judged by it, and it
        // supplies the `actorId` of what is told.
        const seat = seatOf(world, viewer, input.organizationId);
        requireRight(seat, 'inviteMembers');
        // Counts entries, not different people, so an id named twice counts twice: 50 entries pass
        // and 51 are refused.
        requireAtMost(input.targetUserTelegramIds, MAX_USERS_PER_REQUEST);
        // Nobody is invited as owner. Ownership moves through `updateOrgMemberRole` only, and a
        // missing or null role means `member`.
        const role = oneOf(input.role ?? 'member', ['admin', 'member']);
        const events = world.change(seat.workspace, (draft) =>
          invite(draft, seat, input.targetUserTelegramIds, {
            role,
            invitationNote: input.invitationNote ?? null,
            atMs: clock(),
          }),
        );
        return batchOf(input.organizationId, events, ['membership']);
      },

      acceptWorkspaceInvitation: ({ input }: { input: { organizationId: string } }, { viewer }) =>
        respond(viewer, input.organizationId, 'accepted'),
      ignoreWorkspaceInvitation: ({ input }: { input: { organizationId: string } }, { viewer }) =>
        respond(viewer, input.organizationId, 'ignored'),

      // Changes a role in the workspace or, with `owner`, hands the workspace over. The order of
      // the checks decides which refusal the caller sees.
      updateOrgMemberRole({ input }: { input: UpdateOrgMemberRoleInput }, { viewer }) {
        const seat = seatOf(world, viewer, input.organizationId);
        requireRight(seat, 'changeRoles');
        const newRole = oneOf(input.newRole, ['owner', 'admin', 'member']);
        const target = seat.workspace.memberOf(input.targetUserTelegramId);
        // Stands before the check for a missing target, so that a transfer to a stranger is
        // refused with the transfer's own reason and not as an unknown member.
        if (newRole === 'owner' && target?.invitationStatus !== 'accepted') throw ineligibleOwner;
        if (!target) throw refusals.unknownMember();
        // The owner's role cannot be changed directly, not even by the owner; otherwise the
        // workspace could be left without one.
        if (target.role === 'owner') throw refusals.forbidden('the owner can only hand the workspace over');
        // The right `changeRoles` alone does not allow a transfer.
        if (newRole === 'owner' && seat.membership.role !== 'owner') {
          throw refusals.forbidden('only the owner can hand the workspace over');
        }
        const events = world.change(seat.workspace, (draft) => {
          draft.patch('membership', target.id, { role: newRole });
          // Both patches belong to one change, so the old owner steps down as the new one takes
          // over. They touch different records, because a target who is already the owner was
          // refused above. The old owner becomes a plain member, not an admin.
          if (newRole === 'owner') draft.patch('membership', seat.membership.id, { role: 'member' });
          // Who is made a "member" leads no subgroup either, whatever they were before.
          if (newRole === 'member') {
            // Subgroup memberships are separate records, so the patch above does not reach them.
            // An admin who leads two subgroups and is made a `member` gets three patches: one for
            // the workspace and one for each subgroup.
            for (const { id, telegramUserId, role } of seat.workspace.active('membership')) {
              if (telegramUserId === target.telegramUserId && role === 'team_lead')
                draft.patch('membership', id, { role: 'member' });
            }
          }
          draft.tell({
            category: 'member',
            action: newRole === 'owner' ? 'ownership_transferred' : 'role_changed',
            actorId: seat.userId,
            origin: 'user',
            targetId: target.telegramUserId,
            role: newRole,
          });
        });
        // No kinds are given, so the answer holds all events of the change.
        return batchOf(input.organizationId, events);
      },

      removeUserFromOrg({ input }: { input: TargetInput }, { viewer }) {
        const seat = seatOf(world, viewer, input.organizationId);
        const target = existingMember(seat.workspace, input.targetUserTelegramId);
        const isSelf = target.telegramUserId === seat.userId;
        // The owner can neither leave nor be removed and must hand the workspace over first.
        // Anybody else may leave, and a manager may remove anybody else, other managers included.
        if (target.role === 'owner' || !(isSelf || seat.isManager)) {
          throw refusals.forbidden('you cannot remove this person');
        }
        const events = world.change(seat.workspace, (draft) => {
          removeEverywhere(draft, seat.workspace, target.telegramUserId);
          draft.tell({
            category: 'member',
            action: isSelf ? 'left' : 'removed',
            actorId: seat.userId,
            origin: 'user',
            targetId: target.telegramUserId,
          });
        });
        return batchOf(input.organizationId, events);
      },

      addUsersToSubgroup({ input }: { input: AddUsersToSubgroupInput }, { viewer }) {
        const seat = seatOf(world, viewer, input.organizationId);
        requireSubgroupRight(seat, input.subgroupId, 'addMembers');
        requireAtMost(input.targetUserTelegramIds, MAX_USERS_PER_REQUEST);
        const role = oneOf(input.role ?? 'member', ['team_lead', 'member']);
        // Adding somebody as a lead also grants a role, so it needs the right to change roles on
        // top of the right to add members.
        if (role === 'team_lead') requireSubgroupRight(seat, input.subgroupId, 'updateMemberRoles');
        // The results are dropped: the calls are there to refuse people who do not belong to the
        // workspace. Checking all of them first means that one wrong id refuses the whole request
        // before anybody is added.
        for (const userId of input.targetUserTelegramIds) existingMember(seat.workspace, userId);
        const events = world.change(seat.workspace, (draft) => {
          for (const userId of input.targetUserTelegramIds) {
            // People who are already in the subgroup are handled in `seatInSubgroup`: a request
            // for `member` leaves them as they are, and a request for `team_lead` promotes them.
            seatInSubgroup(draft, seat, input.subgroupId, userId, { role, atMs: clock() });
          }
        });
        return batchOf(input.organizationId, events, ['membership', 'subgroup']);
      },

      updateSubgroupMemberRole({ input }: { input: UpdateSubgroupMemberRoleInput }, { viewer }) {
        const seat = seatOf(world, viewer, input.organizationId);
        const subgroup = requireSubgroupRight(seat, input.subgroupId, 'updateMemberRoles');
        const role = oneOf(input.newRole, ['team_lead', 'member']);
        const target = subgroupMember(seat, subgroup.id, input.targetUserTelegramId);
        // Looks at the role in the workspace, not in the subgroup: `target` is the subgroup
        // membership, whose role is only `team_lead` or `member`.
        const targetIsManager = isManagerRole(seat.workspace.memberOf(target.telegramUserId)?.role);
        // Nobody changes their own role in a subgroup, and the subgroup role of a workspace
        // manager is fixed here for everybody, other managers included.
        if (target.telegramUserId === seat.userId || targetIsManager) {
          throw refusals.forbidden('you cannot change the role of this person');
        }
        const events = world.change(seat.workspace, (draft) => {
          draft.patch('membership', target.id, { role });
          draft.tell({
            category: 'member',
            action: 'role_changed',
            actorId: seat.userId,
            origin: 'user',
            targetId: target.telegramUserId,
            subgroupId: subgroup.id,
            subgroupName: subgroup.name,
            role,
          });
        });
        return batchOf(input.organizationId, events);
      },

      removeUserFromSubgroup({ input }: { input: SubgroupTargetInput }, { viewer }) {
        const seat = seatOf(world, viewer, input.organizationId);
        const subgroup = requireSubgroupRight(seat, input.subgroupId, 'removeMembers');
        const target = subgroupMember(seat, subgroup.id, input.targetUserTelegramId);
        const isSelf = target.telegramUserId === seat.userId;
        const targetIsManager = isManagerRole(seat.workspace.memberOf(target.telegramUserId)?.role);
        // Managers pass at once. Others who hold the right may remove plain members and
        // themselves, but neither a workspace manager nor another team lead. A lead who names
        // themselves passes, since `isSelf` lifts the second condition.
        if (!seat.isManager && (targetIsManager || (target.role === 'team_lead' && !isSelf))) {
          throw refusals.forbidden('you cannot remove this person');
        }
        const events = world.change(seat.workspace, (draft) => {
          // The record stays with the status `removed`. If the person is added again,
          // `seatInSubgroup` treats them as new and sets a fresh join time.
          draft.patch('membership', target.id, { status: 'removed' });
          draft.tell({
            category: 'member',
            action: isSelf ? 'left' : 'subgroup_removed',
            actorId: seat.userId,
            origin: 'user',
            targetId: target.telegramUserId,
            subgroupId: subgroup.id,
            subgroupName: subgroup.name,
          });
        });
        return batchOf(input.organizationId, events);
      },

      assignSubgroupTeamLead({ input }: { input: AssignTeamLeadInput }, { viewer }) {
        // The viewer is part of the key, so two people may use the same request id without getting
        // each other's answers.
        const request = `${viewer.telegramUserId}/${input.requestId}`;
        const known = assignments.get(request);
        // A repeat must be answered before the checks below. Say an admin is assigned with
        // `expectedWorkspaceRole` `admin`: the first request makes them a `member`, so the same
        // request would now fail in `checkTeamLead` because the expected role no longer matches.
        // The same id with a different input is refused and not answered with a batch that does
        // not belong to it.
        if (known) {
          if (known.input === JSON.stringify(input)) return known.batch;
          throw refusals.invalid('This request id was used for another assignment');
        }
        const seat = seatOf(world, viewer, input.organizationId);
        requireRight(seat, 'changeRoles');
        const target = existingMember(seat.workspace, input.targetUserTelegramId);
        checkTeamLead(seat, target, input);
        // As with people above, the calls only serve to refuse: one unknown subgroup stops the
        // assignment before any role changes.
        for (const subgroupId of input.subgroupIds) existingSubgroup(seat.workspace, subgroupId);
        const events = world.change(seat.workspace, (draft) => {
          // Somebody who leads a subgroup is a plain member of the workspace.
          if (target.role === 'admin') draft.patch('membership', target.id, { role: 'member' });
          for (const subgroupId of input.subgroupIds) {
            const options = { role: 'team_lead' as const, atMs: clock() };
            seatInSubgroup(draft, seat, subgroupId, target.telegramUserId, options);
          }
        });
        const batch = batchOf(input.organizationId, events);
        // Stored only after the change has succeeded; a refused request leaves no entry, and its
        // id can be used again.
        assignments.set(request, { input: JSON.stringify(input), batch });
        return batch;
      },
    },
  };
}

/** Invites people who are neither invited nor members yet; the others stay unchanged. */
export function invite(
  draft: Draft,
  seat: Seat,
  userIds: string[],
  options: { role: WorkspaceRole; invitationNote: string | null; atMs: number },
): void {
  const organizationId = seat.workspace.id;
  for (const telegramUserId of userIds) {
    // The id depends only on workspace and person, so this also finds the record of somebody who
    // was removed or who ignored an earlier invitation.
    const current = draft.get('membership', membershipId(organizationId, telegramUserId));
    if (!canBeInvited(current)) continue;
    // Writes every field, so that the role, note and join time of an earlier membership do not
    // survive into the new invitation.
    draft.put({
      __typename: 'Membership',
      id: membershipId(organizationId, telegramUserId),
      organizationId,
      entityId: organizationId,
      entityType: 'organization',
      telegramUserId,
      role: options.role,
      joinedAt: null,
      invitationStatus: 'pending',
      invitedByTelegramId: seat.userId,
      invitedAt: isoTime(options.atMs),
      invitationNote: options.invitationNote,
      status: 'active',
    });
    draft.tell({
      category: 'member',
      action: 'invited',
      actorId: seat.userId,
      origin: 'user',
      targetId: telegramUserId,
    });
  }
}

/** Whether somebody with this membership of the workspace, or none, can be invited. */
export function canBeInvited(
  membership: Pick<Membership, 'status' | 'invitationStatus'> | undefined,
): boolean {
  // Without a membership the first comparison is already true, and the second is not reached.
  // Removed people and those who ignored an invitation can be invited again; an active membership
  // that is pending or accepted cannot.
  return membership?.status !== 'active' || membership.invitationStatus === 'ignored';
}

/** Gives somebody a role in a subgroup, adding them to it if necessary. */
export function seatInSubgroup(
  draft: Draft,
  seat: Seat,
  subgroupId: string,
  telegramUserId: string,
  options: { role: SubgroupRole; atMs: number },
): void {
  const id = membershipId(subgroupId, telegramUserId);
  const current = draft.get('membership', id);
  // A removed membership counts as absent, so the person is added again and not merely given
  // another role.
  const isThere = current?.status === 'active';
  // This function never demotes: asking for `member` leaves an existing team lead a lead. Only an
  // existing member who is to become `team_lead` gets past this line; demotion goes through
  // `updateSubgroupMemberRole`.
  if (isThere && (current.role === options.role || options.role === 'member')) return;
  // Subgroups have no invitations, so the membership is accepted from the start. A promoted member
  // keeps the join time they had.
  draft.put({
    __typename: 'Membership',
    id,
    organizationId: seat.workspace.id,
    entityId: subgroupId,
    entityType: 'subgroup',
    telegramUserId,
    role: options.role,
    joinedAt: isThere ? current.joinedAt : isoTime(options.atMs),
    invitationStatus: 'accepted',
    invitedByTelegramId: null,
    invitedAt: null,
    invitationNote: null,
    status: 'active',
  });
  // Three cases are told apart: `role_changed` for a promotion, `added` for a new team lead and
  // `subgroup_added` for a new plain member.
  draft.tell({
    category: 'member',
    action: isThere ? 'role_changed' : options.role === 'team_lead' ? 'added' : 'subgroup_added',
    actorId: seat.userId,
    origin: 'user',
    targetId: telegramUserId,
    subgroupId,
    subgroupName: draft.get('subgroup', subgroupId)?.name,
    role: options.role,
  });
}

/** Removes somebody from the workspace and all its subgroups. */
export function removeEverywhere(draft: Draft, workspace: Seat['workspace'], telegramUserId: string): void {
  // Workspace and subgroup memberships share one id scheme, so a single loop covers both. For a
  // person in one of three subgroups it looks up four ids and patches two records.
  for (const entityId of [workspace.id, ...workspace.active('subgroup').map((subgroup) => subgroup.id)]) {
    const id = membershipId(entityId, telegramUserId);
    // Passes over subgroups the person never joined or has already left; a patch needs an existing
    // record.
    if (draft.get('membership', id)?.status === 'active') {
      draft.patch('membership', id, { status: 'removed' });
    }
  }
}

/**
 * Decides whether this person may become a team lead. It runs before the change and only throws.
 */
function checkTeamLead(seat: Seat, target: Membership, input: AssignTeamLeadInput): void {
  if (target.telegramUserId === seat.userId) throw refusals.forbidden('you cannot change your own role');
  if (target.role === 'owner') throw refusals.forbidden('the owner cannot become a team lead');
  // Whoever ignored the invitation counts as no member, while somebody whose invitation is still
  // pending may be assigned.
  if (target.invitationStatus === 'ignored') throw refusals.unknownMember();
  // The caller states the role they saw. If it has changed since, the request is refused, so that
  // nobody is demoted on the basis of an outdated view.
  if (target.role !== input.expectedWorkspaceRole) {
    throw refusals.invalid('The role of this person has changed meanwhile');
  }
  // An absent or null confirmation counts as none.
  if (target.role === 'admin' && !input.confirmAdminDemotion) {
    throw refusals.invalid('An administrator who becomes a team lead must be confirmed');
  }
}

/**
 * Finds a person's membership of one subgroup; belonging to the workspace is not enough.
 */
function subgroupMember(seat: Seat, subgroupId: string, telegramUserId: string): Membership {
  const membership = seat.workspace.subgroupMemberOf(subgroupId, telegramUserId);
  if (!membership) throw refusals.unknownMember();
  return membership;
}

export function requireAtMost(items: unknown[], limit: number): void {
  if (items.length > limit) throw refusals.invalid(`A request can name ${limit} at most`);
}

/**
 * The schema declares roles as plain strings, so this is where unknown ones are refused. Returning
 * the matching entry of `allowed` narrows the type without a cast. The comparison is exact:
 * `Admin` does not match `admin`.
 */
export function oneOf<Value extends string>(value: string, allowed: Value[]): Value {
  const match = allowed.find((candidate) => candidate === value);
  if (!match) throw refusals.invalid(`${value} is none of ${allowed.join(', ')}`);
  return match;
}

interface AddUsersToOrgInput {
  organizationId: string;
  targetUserTelegramIds: string[];
  role?: string | null;
  invitationNote?: string | null;
}

/**
 * Also the input of `removeUserFromOrg`, which the schema calls `RemoveUserFromOrgInput`.
 */
interface TargetInput {
  organizationId: string;
  targetUserTelegramId: string;
}

interface SubgroupTargetInput extends TargetInput {
  subgroupId: string;
}

interface UpdateOrgMemberRoleInput extends TargetInput {
  newRole: string;
}

interface UpdateSubgroupMemberRoleInput extends SubgroupTargetInput {
  newRole: string;
}

interface AddUsersToSubgroupInput {
  organizationId: string;
  subgroupId: string;
  targetUserTelegramIds: string[];
  role?: string | null;
}

/**
 * `expectedWorkspaceRole` is compared with the current role, and `requestId` marks repeats of the
 * same request.
 */
interface AssignTeamLeadInput extends TargetInput {
  subgroupIds: string[];
  expectedWorkspaceRole: string;
  confirmAdminDemotion?: boolean | null;
  requestId: string;
}

/**
 * The compiler does not compare this text with the interfaces above, so a field must be changed in
 * both places.
 */
const schema = /* GraphQL */ `
  input AddUsersToOrgInput {
    organizationId: ID!
    targetUserTelegramIds: [ID!]!
    role: String
    invitationNote: String
  }

  input WorkspaceInvitationResponseInput {
    organizationId: ID!
  }

  input UpdateOrgMemberRoleInput {
    organizationId: ID!
    targetUserTelegramId: ID!
    newRole: String!
  }

  input RemoveUserFromOrgInput {
    organizationId: ID!
    targetUserTelegramId: ID!
  }

  input AddUsersToSubgroupInput {
    organizationId: ID!
    subgroupId: ID!
    targetUserTelegramIds: [ID!]!
    role: String
  }

  input UpdateSubgroupMemberRoleInput {
    organizationId: ID!
    subgroupId: ID!
    targetUserTelegramId: ID!
    newRole: String!
  }

  input RemoveUserFromSubgroupInput {
    organizationId: ID!
    subgroupId: ID!
    targetUserTelegramId: ID!
  }

  input AssignSubgroupTeamLeadInput {
    organizationId: ID!
    targetUserTelegramId: ID!
    subgroupIds: [ID!]!
    expectedWorkspaceRole: String!
    confirmAdminDemotion: Boolean
    requestId: ID!
  }

  extend type Mutation {
    addUsersToOrg(input: AddUsersToOrgInput!): OrgPatchBatch
    acceptWorkspaceInvitation(input: WorkspaceInvitationResponseInput!): OrgPatchBatch
    ignoreWorkspaceInvitation(input: WorkspaceInvitationResponseInput!): OrgPatchBatch
    updateOrgMemberRole(input: UpdateOrgMemberRoleInput!): OrgPatchBatch
    removeUserFromOrg(input: RemoveUserFromOrgInput!): OrgPatchBatch
    addUsersToSubgroup(input: AddUsersToSubgroupInput!): OrgPatchBatch
    updateSubgroupMemberRole(input: UpdateSubgroupMemberRoleInput!): OrgPatchBatch
    removeUserFromSubgroup(input: RemoveUserFromSubgroupInput!): OrgPatchBatch
    assignSubgroupTeamLead(input: AssignSubgroupTeamLeadInput!): OrgPatchBatch
  }
`;
