/** Every change that the page makes to a workspace. A command fails by throwing, never in a field of its answer. */
export * from './chatCommands';
export { createOrganization } from './createOrganization';
export * from './memberCommands';
export * from './membershipWorkflows';
export { workspaceClient } from './workspaceClient';
export * from './workspaceCommands';
