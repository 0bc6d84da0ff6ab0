/** What the viewer may do in a workspace and its subgroups. The rules are those that the main process decides by. */
export {
  type ChatActionRules,
  isWorkspaceManagerRole as isOwnerOrAdmin,
  isWorkspaceRole,
  type MemberRoleOptions,
  memberRoleAssignmentRules as getMemberRoleOptions,
  type SubgroupCapabilities as SubgroupRolePermissions,
  subgroupCapabilities as getSubgroupPermissions,
  subgroupRoles as SUBGROUP_ROLES,
  type WorkspaceCapabilities as WorkspaceRolePermissions,
  workspaceRoleCapabilities as getWorkspacePermissions,
  workspaceRoles as WORKSPACE_ROLES,
} from '../../../shared/roles';
export * from './permissionViews';
export * from './roleNames';
