// The commands that involve only the backend: workspaces, subgroups,
// members, the feeds and the account's deletion.

export { registerAccountDeletion } from './account-deletion';
export { feedHandlers } from './feed-channels';
export { createMemberCommands, type MemberCommands } from './member-commands';
export { saveOrganization } from './save-organization';
export { createWorkspaceCommands } from './workspace-commands';
