// The commands for the backend alone: workspaces, subgroups, members, feeds, the account's deletion.

export { registerAccountDeletion } from './account-deletion';
export { feedHandlers } from './feed-channels';
export { createMemberCommands, type MemberCommands } from './member-commands';
export { saveOrganization } from './save-organization';
export { createWorkspaceCommands } from './workspace-commands';
