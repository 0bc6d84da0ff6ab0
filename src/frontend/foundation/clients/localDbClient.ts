import type { DbChangedEvent, SyncStateEvent } from '../../../shared/events';
import { forward } from './forward';

/** Reads of the local copy of the workspaces. */
export const localDbClient = {
  dashboard: forward(() => window.zulvo.db.dashboard, ['getOverview']),
  groupChats: forward(() => window.zulvo.db.groupChats, ['list']),
  memberships: forward(
    () => window.zulvo.db.memberships,
    [
      'list',
      'listByUser',
      'containsUsers',
      'listEntityCursor',
      'searchEntityCursor',
      'subgroupCounts',
      'subgroupMembers',
      'subgroupPairsForUsers',
      'teamLeadForUsers',
    ],
  ),
};

/** Tells the main process which workspace to sync first. */
export function setActiveSyncOrganization(orgId: string): Promise<{ ok: true }> {
  return window.zulvo.sync.setActiveOrg(orgId);
}

export function subscribeDbChanged(listener: (event: DbChangedEvent) => void): () => void {
  return window.zulvo.sync.onDbChanged(listener);
}

export function subscribeSyncState(listener: (event: SyncStateEvent) => void): () => void {
  return window.zulvo.sync.onSyncState(listener);
}

/** Calls back on changes that may concern these tables of a workspace; an event without tables means all. */
export function onWorkspaceChange(
  orgId: string,
  tables: readonly string[],
  listener: () => void,
): () => void {
  return subscribeDbChanged((event) => {
    if (event.orgId && event.orgId !== orgId) return;
    if (!event.tables?.length || event.tables.some((table) => tables.includes(table))) listener();
  });
}
