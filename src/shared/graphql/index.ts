/** The GraphQL documents that the program sends, as text with all their fragments. */
export { type ActivityMode, activityOperations } from './activity';
export { completeDocument, type Fragments } from './document';
export { workspaceFragments } from './fragments';
export { startPrivilegedSessionDocument, syncDocuments, workspaceSubscriptions } from './sync';
export { type WorkspaceMutation, workspaceMutations } from './workspace';
