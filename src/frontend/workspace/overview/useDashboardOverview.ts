/*
 * Supplies a workspace's overview figures by handing `useWorkspaceRead` one database read and the
 * changes that should repeat it.
 */
import type { DashboardOverview } from '../../../shared/workspace-records';
import { localDbClient } from '../../foundation/clients';
import type { Followed } from '../../foundation/kit';
import { onProjectionChange } from '../../telegram/data';
import { useWorkspaceRead } from '../common';

const REREAD_DELAY_MS = 100;

/** The workspace's figures; a failed read keeps the previous ones. Nothing is read while not `enabled`. */
export function useDashboardOverview(orgId: string, enabled = true): Followed<DashboardOverview> {
  // Passing null as the key while disabled is what holds the read back.
  return useWorkspaceRead({
    orgId,
    key: enabled ? '' : null,
    tables: ['memberships', 'subgroups', 'group_chats'],
    delayMs: REREAD_DELAY_MS,
    failure: 'Error loading the workspace overview:',
    read: () => localDbClient.dashboard.getOverview(orgId),
    // Group and chat changes arrive through the Telegram projection, so they need this second
    // subscription beside the listed tables.
    alsoOn: (changed) =>
      onProjectionChange({ supergroupsChanged: true, basicGroupsChanged: true, chatsChanged: true }, changed),
  });
}
