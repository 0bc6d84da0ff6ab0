/**
 * Turns role names into yes/no rights by looking them up in two tables, one for the workspace and
 * one for subgroups. For a subgroup, the two roles of a person are first reduced to a single
 * standing, which is then looked up like a workspace role. The role lists also supply the types
 * and the guards, so a role added here widens both.
 */
export const workspaceRoles = ['owner', 'admin', 'member'] as const;
export const subgroupRoles = ['team_lead', 'member'] as const;

export type WorkspaceRole = (typeof workspaceRoles)[number];
export type SubgroupRole = (typeof subgroupRoles)[number];

/** A role as stored or received: any text, or none. */
type Role = string | null | undefined;

export function isWorkspaceRole(role: unknown): role is WorkspaceRole {
  // The cast widens the list, because `includes` on the literal tuple would not accept an unknown
  // value.
  return (workspaceRoles as readonly unknown[]).includes(role);
}

export function isSubgroupRole(role: unknown): role is SubgroupRole {
  return (subgroupRoles as readonly unknown[]).includes(role);
}

/** True for those who run the workspace. */
export function isWorkspaceManagerRole(role: unknown): role is 'owner' | 'admin' {
  return role === 'owner' || role === 'admin';
}

/** For each right, who has it. */
const workspaceRights = {
  canCreateSubgroup: ['owner', 'admin'],
  canOnboardChats: ['owner', 'admin', 'member'],
  canUpdateOrganization: ['owner', 'admin'],
  canDeleteOrganization: ['owner'],
  canManageContactVocabulary: ['owner', 'admin'],
  canInviteMembers: ['owner', 'admin'],
} as const;

/** In a subgroup a workspace's owners and admins count as "manager", its members by their place in the subgroup. */
const subgroupRights = {
  canEditInfo: ['manager', 'team_lead'],
  canDelete: ['manager'],
  canAddMembers: ['manager', 'team_lead'],
  canRemoveMembers: ['manager', 'team_lead'],
  canUpdateMemberRoles: ['manager'],
  canAttachChats: ['manager', 'team_lead', 'member'],
  canCreateBulkMembershipJob: ['manager', 'team_lead'],
  canCreateBulkChatAssignmentJob: ['manager', 'team_lead', 'member'],
} as const;

/**
 * The keys come from the table, so a new right appears in the result type by itself.
 */
export type WorkspaceCapabilities = Record<keyof typeof workspaceRights, boolean>;
export type SubgroupCapabilities = Record<keyof typeof subgroupRights, boolean>;

export function workspaceRoleCapabilities(role: Role): WorkspaceCapabilities {
  return rightsOf(workspaceRights, role);
}

export function subgroupCapabilities(workspaceRole: Role, subgroupRole: Role): SubgroupCapabilities {
  return rightsOf(subgroupRights, standingInSubgroup(workspaceRole, subgroupRole));
}

/**
 * The workspace role decides first: an admin who is "member" in the subgroup still counts as
 * "manager". A "team_lead" without the workspace role "member" gets null, hence no rights.
 */
function standingInSubgroup(workspaceRole: Role, subgroupRole: Role): Role {
  if (isWorkspaceManagerRole(workspaceRole)) return 'manager';
  return workspaceRole === 'member' && isSubgroupRole(subgroupRole) ? subgroupRole : null;
}

function rightsOf<Right extends string>(
  table: Readonly<Record<Right, readonly string[]>>,
  holder: Role,
): Record<Right, boolean> {
  const rights = Object.entries<readonly string[]>(table).map(([right, holders]) => [
    right,
    holders.includes(holder ?? ''),
  ]);
  return Object.fromEntries(rights) as Record<Right, boolean>;
}
