/** The GraphQL documents that the program sends, as text with all their fragments. */
export { type ActivityMode, activityOperations } from './activity';
export { bulkJobDocuments, commandDocuments, narrowWorkspaceMutations } from './commands';
export { startPrivilegedSessionDocument, syncDocuments, workspaceSubscriptions } from './sync';
export { workspaceMutations } from './workspace';
