/** All commands that change a workspace. A failed command throws; no result has an error field. */
export * from './chatCommands';
export { createOrganization } from './createOrganization';
export { settleDeparture } from './departures';
export * from './memberCommands';
export * from './membershipWorkflows';
export { workspaceClient } from './workspaceClient';
export * from './workspaceCommands';
