/** What the viewer may do in a workspace and its subgroups. The rules are those that the main process decides by. */
export {
  type ChatActionRules,
  getChatActionRules,
  isSubgroupRole,
  isWorkspaceManagerRole as isOwnerOrAdmin,
  isWorkspaceRole,
  type MemberRoleOptions,
  memberRoleAssignmentRules as getMemberRoleOptions,
  type SubgroupCapabilities as SubgroupRolePermissions,
  subgroupCapabilities as getSubgroupPermissions,
  subgroupMemberActions,
  subgroupRoles as SUBGROUP_ROLES,
  teamLeadAssignmentBlocker,
  type WorkspaceCapabilities as WorkspaceRolePermissions,
  workspaceRoleCapabilities as getWorkspacePermissions,
  workspaceRoles as WORKSPACE_ROLES,
} from '../../../shared/roles';
export * from './permissionViews';
export * from './roleNames';
