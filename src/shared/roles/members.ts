/*
 * Decides what one person may do to another's place in the workspace or in a subgroup, and why
 * somebody cannot become Team Lead. Each function works only on the roles and ids passed in and
 * changes nothing itself. Subgroup decisions start from the capability table and are then narrowed
 * by who the target is.
 */
import {
  isWorkspaceManagerRole,
  type SubgroupRole,
  subgroupCapabilities,
  subgroupRoles,
  type WorkspaceRole,
} from './capabilities';

/** What one person may do to another's place in the workspace. */
interface MemberRoleOptions {
  assignableRoles: WorkspaceRole[];
  canRemove: boolean;
}

/**
 * A role without an entry, such as "member", may assign nothing.
 */
const assignableBy = new Map<string | null | undefined, readonly WorkspaceRole[]>([
  ['owner', ['owner', 'admin', 'member']],
  ['admin', ['admin', 'member']],
]);

/** True when somebody acts on themselves; an unknown actor is nobody. */
const isSelf = (actorUserId: string | null | undefined, targetUserId: string | null | undefined) =>
  Boolean(actorUserId) && actorUserId === targetUserId;

/**
 * People may remove themselves whatever their role, unless they are the owner: a member acting on
 * their own id gets no assignable roles but `canRemove` true.
 */
export function memberRoleAssignmentRules({
  actorUserId,
  targetUserId,
  actorRole,
  targetRole,
}: {
  actorUserId?: string | null;
  targetUserId?: string | null;
  actorRole?: string | null;
  targetRole?: string | null;
}): MemberRoleOptions {
  // Comes before the self check, so an owner can neither be changed nor removed here, even by
  // themselves.
  if (targetRole === 'owner') return { assignableRoles: [], canRemove: false };
  return {
    assignableRoles: [...(assignableBy.get(actorRole) ?? [])],
    canRemove: isSelf(actorUserId, targetUserId) || isWorkspaceManagerRole(actorRole),
  };
}

/** What one person may do to another's place in a subgroup. */
export interface SubgroupMemberActions {
  assignableRoles: SubgroupRole[];
  canRemove: boolean;
}

export function subgroupMemberActions({
  actorRole,
  actorSubgroupRole,
  actorUserId,
  targetUserId,
  targetWorkspaceRole,
  targetSubgroupRole,
}: {
  /** The actor's role in the workspace. */
  actorRole?: string | null;
  actorSubgroupRole?: string | null;
  actorUserId?: string | null;
  targetUserId?: string | null;
  targetWorkspaceRole?: string | null;
  targetSubgroupRole?: string | null;
}): SubgroupMemberActions {
  // Removal needs this right even on oneself, so a plain subgroup member cannot remove themselves
  // through these rules.
  const rights = subgroupCapabilities(actorRole, actorSubgroupRole);
  const onSelf = isSelf(actorUserId, targetUserId);
  const targetIsManager = isWorkspaceManagerRole(targetWorkspaceRole);
  // Limits team leads only, since managers bypass it below. A lead may remove a plain member or
  // themselves, but not another lead or a workspace owner or admin.
  const withinReachOfLead = !targetIsManager && (targetSubgroupRole !== 'team_lead' || onSelf);
  return {
    assignableRoles: rights.canUpdateMemberRoles && !onSelf && !targetIsManager ? [...subgroupRoles] : [],
    canRemove: rights.canRemoveMembers && (isWorkspaceManagerRole(actorRole) || withinReachOfLead),
  };
}

interface TeamLeadAssignment {
  actorUserId?: string | null;
  actorRole?: string | null;
  targetUserId?: string | null;
  targetRole?: string | null;
  /** The target's membership status. */
  targetStatus?: string | null;
  /**
   * Either "pending" or "accepted" will do, but only together with the target status "active".
   */
  invitationStatus?: string | null;
  hasActiveSubgroups: boolean;
}

/** The first that applies is shown. */
const teamLeadBlockers: ReadonlyArray<[applies: (assignment: TeamLeadAssignment) => boolean, text: string]> =
  [
    [
      ({ actorUserId, actorRole }) => !actorUserId || !isWorkspaceManagerRole(actorRole),
      'Only workspace Owners and Admins can assign Team Leads.',
    ],
    [({ actorUserId, targetUserId }) => actorUserId === targetUserId, 'You cannot change your own role.'],
    [
      ({ targetRole }) => targetRole === 'owner',
      'Transfer workspace ownership before assigning this person as Team Lead.',
    ],
    [
      ({ targetStatus, invitationStatus }) =>
        targetStatus !== 'active' || !['pending', 'accepted'].includes(invitationStatus ?? ''),
      'This person must have an active workspace invitation or membership.',
    ],
    [
      ({ targetRole }) => targetRole !== 'member' && targetRole !== 'admin',
      'This role cannot be assigned as Team Lead.',
    ],
    [({ hasActiveSubgroups }) => !hasActiveSubgroups, 'Create a subgroup before assigning a Team Lead.'],
  ];

/** Why the person cannot be made Team Lead; null when they can. */
export function teamLeadAssignmentBlocker(assignment: TeamLeadAssignment): string | null {
  // Order matters: the first rule rejects a missing actor id before the second compares ids, so
  // two absent ids are not reported as the same person. An active admin with an accepted
  // invitation passes the role rules, and null results once a subgroup exists.
  return teamLeadBlockers.find(([applies]) => applies(assignment))?.[1] ?? null;
}
