/**
 * Who may do what in a workspace and in its subgroups. Both halves decide by these tables, so that the page never
 * offers what the main process refuses. Unknown roles have no rights.
 */

export {
  isSubgroupRole,
  isWorkspaceManagerRole,
  isWorkspaceRole,
  type SubgroupCapabilities,
  type SubgroupRole,
  subgroupCapabilities,
  subgroupRoles,
  type WorkspaceCapabilities,
  type WorkspaceRole,
  workspaceRoleCapabilities,
  workspaceRoles,
} from './capabilities';
export { getChatActionRules } from './chats';
export {
  memberRoleAssignmentRules,
  subgroupMemberActions,
  teamLeadAssignmentBlocker,
} from './members';
export { type InvitationStatus, isSyncStateReadable, normalizeInvitationStatus } from './state';
