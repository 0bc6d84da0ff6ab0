/**
 * The workspaces on this machine: an exact copy of what the backend holds, and the page's view of it.
 *
 *     const engine = createSyncEngine({ … });          // starts nothing
 *     registerQuickLinkIconIpc(…); registerDbIpc(…);   // reads, answered from the copy alone
 *     registerSyncIpc(…); registerWorkspaceWatch(…);
 *     await engine.supervisor.setSession({ idToken }); // from now on the copy is kept current
 *
 * `graphql` and `realtime` speak with the backend, `projection` writes the copy, `supervisor` decides what happens
 * when, `integrity` proves the copy right, `caches` keep pictures and the activity feed, `reads` answer the page.
 */
export { createActivityCacheRepository } from './caches/activity-cache';
export { AvatarCache } from './caches/avatar-cache';
export { FaviconCache, registerQuickLinkIconIpc } from './caches/favicon-cache';
export { emptyPagePauseMs } from './empty-pages';
export { createSyncEngine, type SyncEngine } from './engine';
export {
  classifySyncError,
  hasLostAnswer,
  isTransientFailure,
  isTransientSyncError,
  type SyncErrorCode,
  wasMade,
} from './graphql/classify-error';
export { GraphqlClient } from './graphql/client';
export { GraphqlRequestError } from './graphql/request-error';
export { compareForHash } from './integrity/hash';
export { readOrgSyncState } from './projection/sync-state';
export { registerDbIpc } from './reads/db-channels';
export { createOrgNotificationCache } from './reads/notification-cache';
export { WorkspacePresentationService } from './reads/presentation-service';
export { registerWorkspaceWatch, type WorkspaceWatch } from './reads/workspace-watch';
export { retryDelayMs } from './retry-delay';
export { type IsActiveOrg, SyncCancelToken } from './supervisor/cancel-token';
export type {
  ContactLiveBatch,
  ContactPart,
  ContactSync,
  CreateContactSync,
} from './supervisor/contact-sync';
export { SyncEventEmitter } from './supervisor/events';
export { SyncSupervisor } from './supervisor/supervisor';
export { registerSyncIpc } from './sync-channels';
export { sortInSlices, TimeSlicer } from './time-slicer';
