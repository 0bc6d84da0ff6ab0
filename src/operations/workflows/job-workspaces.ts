import { type Db, prepared } from '../../services/sqlite';
import type { Clock } from '../../shared/concurrency';
import { logEvent } from '../../shared/log-record';
import { readOrgSyncState, type SyncSupervisor } from '../../sync';
import type { JobWorkspaces } from '../jobs';
import type { MembershipRules } from './rules';

/** Somewhat longer than the interval at which an open workspace is compared with the backend. */
const MAX_AGE_MS = 2 * 60_000;
const REFRESH_SPACING_MS = 5_000;
const RETRY_MS = 30_000;

export interface JobWorkspacesOptions {
  getDb: () => Db;
  rules: MembershipRules;
  supervisor: Pick<SyncSupervisor, 'hasAuthenticatedSession' | 'hasWorkspaceList' | 'refreshOrganization'>;
  findReplacement: JobWorkspaces['findReplacement'];
  /**
   * Whether the chat is a basic group that was upgraded to a
   * supergroup: jobs follow the upgrade by themselves.
   */
  isUpgradedGroup(chatId: string): boolean;
  clock: Clock;
}

/**
 * Tells the jobs what has been decided since they were made, on this device or elsewhere. A local copy that
 * was not updated in this run, or not recently, counts as unknown.
 */
export function createJobWorkspaces(options: JobWorkspacesOptions): JobWorkspaces {
  const { getDb, rules, supervisor, findReplacement, isUpgradedGroup, clock } = options;
  const startedAt = clock.now();
  const nextRefreshAt = new Map<string, number>();

  /** The workspace was left or deleted: there is nothing left to refresh, and it counts as empty. */
  const isGone = (organizationId: string) =>
    supervisor.hasWorkspaceList() &&
    !prepared(getDb(), "SELECT 1 FROM organizations WHERE id = ? AND status = 'active'").get(organizationId);

  function refresh(organizationId: string): void {
    if (!supervisor.hasAuthenticatedSession() || clock.now() < (nextRefreshAt.get(organizationId) ?? 0))
      return;
    nextRefreshAt.set(organizationId, Number.POSITIVE_INFINITY);
    const pause = (ms: number) => nextRefreshAt.set(organizationId, clock.now() + ms);
    supervisor.refreshOrganization(organizationId).then(
      () => pause(REFRESH_SPACING_MS),
      (error) => {
        logEvent('warn', 'membership_job.workspace_not_refreshed', { error });
        pause(RETRY_MS);
      },
    );
  }

  return {
    findReplacement,

    isCurrent(organizationId) {
      if (isGone(organizationId)) return true;
      const state = readOrgSyncState(getDb(), organizationId);
      const isCurrent =
        Boolean(state?.cursor) && (state?.last_ok_ms ?? 0) >= Math.max(startedAt, clock.now() - MAX_AGE_MS);
      if (!isCurrent) refresh(organizationId);
      return isCurrent;
    },

    findOverruled({ organizationId, subgroupId, action }, { chatId, managedChatId, userIds }) {
      // Without a cursor the copy is still being loaded, and incomplete.
      if (!isGone(organizationId) && !readOrgSyncState(getDb(), organizationId)?.cursor) return null;
      const scope = { organizationId, action, ...(subgroupId && { subgroupId }) };
      const chatIds = [chatId, managedChatId ?? chatId];
      const holds = (userId: string) =>
        isUpgradedGroup(chatId) ? rules.holdsFor(scope, userId) : rules.holdsInChat(scope, userId, chatIds);
      return new Set(userIds.filter((userId) => !holds(String(userId))));
    },
  };
}
