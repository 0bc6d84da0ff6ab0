import type { Clock } from '../../shared/concurrency';
import { logEvent } from '../../shared/log-record';
import type { SyncSupervisor } from '../../sync';
import type { JobWorkspaces } from '../jobs';
import type { MembershipRules } from './rules';

/** Until workspaces that could not be read are asked for again. */
const RETRY_MS = 30_000;

export interface JobWorkspacesOptions {
  rules: MembershipRules;
  supervisor: Pick<SyncSupervisor, 'hasAuthenticatedSession' | 'hasWorkspaceList' | 'refreshOrganization'>;
  findReplacement: JobWorkspaces['findReplacement'];
  /** Whether the chat is a basic group that became a supergroup: jobs follow that by themselves. */
  isUpgradedGroup(chatId: string): boolean;
  clock: Clock;
}

/**
 * The one place that says whether a person may be added to, or taken out of, a chat now. It asks the backend before
 * every request, since others decide at the same time; while there is no answer, the jobs wait.
 */
export function createJobWorkspaces(options: JobWorkspacesOptions): JobWorkspaces {
  const { rules, supervisor, findReplacement, isUpgradedGroup, clock } = options;
  /** The workspaces whose changes could be read when they were last asked for. */
  const current = new Set<string>();
  const nextTryAt = new Map<string, number>();

  const isGone = (organizationId: string) =>
    supervisor.hasWorkspaceList() && !rules.hasWorkspace(organizationId);

  async function refreshAll(organizationId: string, others: readonly string[]): Promise<boolean> {
    const wanted = [...new Set([organizationId, ...others])].filter((id) => !isGone(id));
    try {
      await Promise.all(wanted.map((id) => supervisor.refreshOrganization(id)));
      current.add(organizationId);
      return true;
    } catch (error) {
      logEvent('warn', 'membership_job.workspace_not_refreshed', { error });
      current.delete(organizationId);
      nextTryAt.set(organizationId, clock.now() + RETRY_MS);
      return isGone(organizationId);
    }
  }

  return {
    findReplacement,
    isGone,

    isCurrent(organizationId) {
      if (current.has(organizationId) || isGone(organizationId)) return true;
      const isDue = clock.now() >= (nextTryAt.get(organizationId) ?? 0);
      if (supervisor.hasAuthenticatedSession() && isDue) {
        nextTryAt.set(organizationId, Number.POSITIVE_INFINITY);
        void refreshAll(organizationId, []);
      }
      return false;
    },

    /** A removal also depends on the other workspaces that have the chat: the person may belong there. */
    refresh({ organizationId, action }, { chatId, managedChatId }) {
      const chatIds = [chatId, managedChatId ?? chatId];
      return refreshAll(organizationId, action === 'remove' ? rules.workspacesOf(chatIds) : []);
    },

    findOverruled({ organizationId, subgroupId, action }, { chatId, managedChatId, userIds }) {
      const decision = { organizationId, action, ...(subgroupId && { subgroupId }) };
      const chatIds = [chatId, managedChatId ?? chatId];
      const concerned = [organizationId, ...rules.workspacesOf(chatIds)].filter((id) => !isGone(id));
      if (!concerned.every((id) => rules.isLoaded(id))) return null;
      const holds = (userId: string) =>
        isUpgradedGroup(chatId)
          ? rules.holdsFor(decision, userId)
          : rules.holdsInChat(decision, userId, chatIds);
      return new Set(userIds.filter((userId) => !holds(String(userId))));
    },
  };
}
