import type { Clock } from '../../shared/concurrency';
import { logEvent } from '../../shared/log-record';
import type { SyncSupervisor } from '../../sync';
import type { JobKind, JobWorkspaces } from '../jobs';
import type { MembershipRules } from './rules';

/** Until workspaces that could not be read are asked for again. */
const RETRY_MS = 30_000;
/** How often workspaces that did not have a chat are asked whether they have it now. */
const OTHERS_INTERVAL_MS = 60_000;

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
  /** The kinds of jobs whose workspaces could all be read when they were last asked for. */
  const current = new Set<string>();
  /** By kind of job: the workspaces that could not all be read. */
  const awaited = new Map<string, readonly string[]>();
  const nextTryAt = new Map<string, number>();
  const lastAskedAt = new Map<string, number>();

  const kindOf = ({ organizationId, action }: JobKind) => `${organizationId} ${action}`;
  const chatIdsOf = ({ chatId, managedChatId }: TaskChat) => [chatId, managedChatId ?? chatId];
  const isGone = (organizationId: string) =>
    supervisor.hasWorkspaceList() && !rules.joinedWorkspaces().includes(organizationId);

  /**
   * The workspaces whose decisions a job depends on: for a removal all, since the person may belong to the chat in any.
   */
  function sourcesOf({ organizationId, action }: JobKind): string[] {
    const own = isGone(organizationId) ? [] : [organizationId];
    return [...new Set([...own, ...(action === 'remove' ? rules.joinedWorkspaces() : [])])];
  }

  async function isRead(organizationId: string): Promise<boolean> {
    lastAskedAt.set(organizationId, clock.now());
    try {
      await supervisor.refreshOrganization(organizationId);
      return true;
    } catch (error) {
      logEvent('warn', 'membership_job.workspace_not_refreshed', { error });
      return false;
    }
  }

  async function refreshAll(job: JobKind, organizationIds: readonly string[]): Promise<boolean> {
    const kind = kindOf(job);
    const areRead = (await Promise.all(organizationIds.map(isRead))).every(Boolean);
    if (areRead) current.add(kind);
    else current.delete(kind);
    awaited.set(kind, organizationIds);
    nextTryAt.set(kind, clock.now() + RETRY_MS);
    return areRead;
  }

  return {
    findReplacement,
    isGone,

    isCurrent(job) {
      const kind = kindOf(job);
      if (current.has(kind)) return true;
      const isDue = clock.now() >= (nextTryAt.get(kind) ?? 0);
      if (supervisor.hasAuthenticatedSession() && isDue) {
        nextTryAt.set(kind, Number.POSITIVE_INFINITY);
        const wanted = awaited.get(kind) ?? [job.organizationId];
        void refreshAll(
          job,
          wanted.filter((id) => !isGone(id)),
        );
      }
      return false;
    },

    async refresh(job, task) {
      const concerned = [job.organizationId, ...rules.workspacesOf(chatIdsOf(task))];
      const isNeeded = (id: string) => concerned.includes(id) || !rules.isLoaded(id);
      const sources = sourcesOf(job);
      // The others may have got the chat meanwhile. One that cannot be read must not keep everybody in every chat.
      const askedBefore = clock.now() - OTHERS_INTERVAL_MS;
      const isDue = (id: string) => !isNeeded(id) && (lastAskedAt.get(id) ?? 0) < askedBefore;
      await Promise.all(sources.filter(isDue).map(isRead));
      return refreshAll(job, sources.filter(isNeeded));
    },

    findOverruled(job, task) {
      const { organizationId, subgroupId, action } = job;
      const decision = { organizationId, action, ...(subgroupId && { subgroupId }) };
      if (!sourcesOf(job).every((id) => rules.isLoaded(id))) return null;
      const holds = (userId: string) =>
        isUpgradedGroup(task.chatId)
          ? rules.holdsFor(decision, userId)
          : rules.holdsInChat(decision, userId, chatIdsOf(task));
      return new Set(task.userIds.filter((userId) => !holds(String(userId))));
    },
  };
}

type TaskChat = Pick<Parameters<JobWorkspaces['refresh']>[1], 'chatId' | 'managedChatId'>;
