/*
 * Answers the activity feed from the local cache and fetches the change log and the read state
 * from the backend. Older activity and its read marks go through the sync supervisor. What the
 * backend returns is cached only after a successful answer, so a failed request leaves the earlier
 * cache in place. A new read state is also announced to the workspace's listeners, while a change
 * log page is just stored and returned.
 */
import { clamp } from '../../shared/clamp';
import type { Clock } from '../../shared/concurrency';
import { commandDocuments } from '../../shared/graphql';
import type { OrgChangeLogPage, OrgNotificationReadState } from '../../shared/workspace-commands';
import {
  createActivityCacheRepository,
  createOrgNotificationCache,
  type SyncEngine,
  type SyncSupervisor,
} from '../../sync';
import type { WorkspaceBackend } from '../backend';
import { type Handlers, reported } from '../serve';

const MAX_PAGE_SIZE = 100;

export interface FeedServices {
  backend: WorkspaceBackend;
  database: SyncEngine['database'];
  /** Looks up the workspace's members and chats that Telegram has not described on this device. */
  lookUpNames(orgId: string): void;
  supervisor: Pick<SyncSupervisor, 'fetchActivity' | 'getActiveOrganizationId' | 'getCurrentTelegramUserId'>;
  clock: Clock;
}

/** Serves a workspace's activity feed and change log, and caches what they fetch. */
export function feedHandlers({ backend, database, lookUpNames, supervisor, clock }: FeedServices): Handlers {
  // Reading and marking share this path because both answer with the full read state; marking thus
  // caches what the backend decided, not a local guess.
  async function fetchReadState(orgId: string, document: string, variables: Record<string, unknown>) {
    const state = await backend.request<OrgNotificationReadState>(document, variables);
    database.commit((db) => createOrgNotificationCache(db, clock).cacheReadState(state));
    // Announced after the commit, so that a listener that reads the cache in response finds the
    // new state.
    backend.announce(orgId, ['org_notification_state']);
    return state;
  }

  return {
    'org:activityCache'({ orgId, limit }) {
      // The cache is read per viewer. Without a signed-in user, or for a workspace that is not the
      // active one, the answer is an empty page and not an error.
      const viewerId = supervisor.getCurrentTelegramUserId();
      if (!viewerId || orgId !== supervisor.getActiveOrganizationId()) {
        return { entries: [], cursor: null, olderCursor: null, unreadCount: 0 };
      }
      if (limit !== 0) lookUpNames(orgId); // the bell's count is read with every change, and names nobody
      return database.commit((db) => createActivityCacheRepository(db, clock).read(viewerId, orgId, limit));
    },
    'org:activityMore': ({ orgId }) => supervisor.fetchActivity(orgId, 'older'),
    'org:activityRead': ({ orgId, cursor }) => supervisor.fetchActivity(orgId, 'read', cursor),

    'org:listOrgChangeLog': reported(
      'Error listing org changelog:',
      async ({ orgId, beforeCursor, limit }) => {
        // A missing limit asks for 100 entries, 0 is raised to 1 and 500 is lowered to 100. A
        // missing cursor is sent as null.
        const page = await backend.request<OrgChangeLogPage>(commandDocuments.listOrgChangeLog, {
          orgId,
          beforeCursor: beforeCursor ?? null,
          limit: clamp(limit ?? MAX_PAGE_SIZE, 1, MAX_PAGE_SIZE),
        });
        // Gaps are filled only in the stored copy, which also needs the workspace's ID; the caller
        // gets the backend's page as it came.
        const stored = { orgId, items: page.items ?? [], nextCursor: page.nextCursor ?? null };
        database.commit((db) => createOrgNotificationCache(db, clock).cachePage(stored));
        return page;
      },
    ),
    'org:getOrgNotificationReadState': reported('Error getting org notification read state:', ({ orgId }) =>
      fetchReadState(orgId, commandDocuments.getOrgNotificationReadState, { orgId }),
    ),
    'org:markOrgNotificationsRead': reported('Error marking org notifications read:', ({ orgId, cursor }) =>
      fetchReadState(orgId, commandDocuments.markOrgNotificationsRead, { input: { orgId, cursor } }),
    ),
  };
}
