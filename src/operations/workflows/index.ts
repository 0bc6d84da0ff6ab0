// A membership decision, end to end: checked locally, sent to the backend, queued for Telegram.

import type { AccountContext } from '../../core/account';
import type { Broadcasts, ChannelRegistry } from '../../core/ipc';
import type { Undo } from '../../platform/shell';
import type { Db } from '../../services/sqlite';
import type { Clock } from '../../shared/concurrency';
import { logEvent } from '../../shared/log-record';
import type { MembershipWorkflow, MembershipWorkflowInput } from '../../shared/membership-workflows';
import { undoAll } from '../../shared/undo';
import type { SyncSupervisor } from '../../sync';
import type { MemberCommands } from '../commands';
import { describeDecision } from '../decision-names';
import type { BulkMembershipJobRunner } from '../jobs';
import { serve } from '../serve';
import type { MembershipRules } from './rules';
import { type MembershipWorkflowDeps, MembershipWorkflowRunner } from './runner';
import { WorkflowStore } from './store';

export { createJobWorkspaces } from './job-workspaces';
export { MembershipRules } from './rules';

/**
 * Passed to the supervisor as the reason for reloading the list of workspaces.
 */
const RECOVERY_REASON = 'membership-workflow-recovery';

export interface MembershipWorkflowServices {
  registry: ChannelRegistry;
  broadcasts: Broadcasts;
  account: AccountContext;
  supervisor: SyncSupervisor;
  jobs: Pick<BulkMembershipJobRunner, 'create'>;
  rules: MembershipRules;
  members: MemberCommands;
  /** Whether the user no longer has the workspace. */
  isGone(organizationId: string): boolean;
  prepare: MembershipWorkflowDeps['prepare'];
  /**
   * A function, so that the database is looked up at each use and not held from registration.
   */
  getDb: () => Db;
  clock: Clock;
}

export interface MembershipWorkflows {
  start(input: MembershipWorkflowInput): MembershipWorkflow;
  dispose: Undo;
}

/** Serves the `membershipWorkflow:*` channels, and resumes interrupted workflows as soon as possible. */
export function registerMembershipWorkflows(services: MembershipWorkflowServices): MembershipWorkflows {
  const { broadcasts, clock, getDb, jobs, members, rules, supervisor } = services;
  const { accountLifecycle, taskDrain } = services.account;
  // Read at each call, so that the store and the runner follow a change of account.
  const viewer = () => accountLifecycle.getActiveTelegramUserId();
  const store = new WorkflowStore({
    getDb,
    viewer,
    clock,
    emit: (workflow) => broadcasts.sendToAll('membershipWorkflow:changed', workflow),
  });

  // Picks the backend command from the subgroup and the action. Without a subgroup it is a removal
  // from the whole workspace, whatever the action says; this relies on `normalizeWorkflowInput`,
  // which refuses an addition that names no subgroup. Removals send just the first user, which
  // fits the same function's rule of exactly one user per removal.
  const mutate: MembershipWorkflowDeps['mutate'] = ({ organizationId, subgroupId, action }, userIds) => {
    const removal = { organizationId, targetUserTelegramId: String(userIds[0]) };
    if (!subgroupId) return members.removeUserFromOrgCommand(removal);
    if (action === 'remove') return members.removeUserFromSubgroupCommand({ ...removal, subgroupId });
    const addition = { organizationId, subgroupId, targetUserTelegramIds: userIds };
    return members.addUsersToSubgroupCommand({ ...addition, role: 'member' });
  };

  // Compares with the workspace that is active at the time of the call, so the answer can change
  // between two calls.
  const isOpen = (organizationId: string) => supervisor.getActiveOrganizationId() === organizationId;

  // Brings local data up to date before a recovery. For an open workspace there is nothing to do
  // here and it resolves at once; for one that is not open it rejects, unless the viewer is being
  // removed from the whole workspace.
  const reconcile: MembershipWorkflowDeps['reconcile'] = async ({ organizationId, subgroupId, userIds }) => {
    // A workspace that the viewer has left cannot be loaded; the list of workspaces shows whether they have.
    if (!subgroupId && userIds.includes(viewer())) {
      await supervisor.reconcileWorkspaceList(RECOVERY_REASON, true, true);
    } else if (!isOpen(organizationId)) {
      throw new Error('Open this workspace before recovering the operation');
    }
  };

  // The runner reaches the database, the backend and the job queue through these functions, so
  // this is the place that ties them together.
  const runner = new MembershipWorkflowRunner({
    store,
    rules,
    viewer,
    mutate,
    describe: ({ subgroupId, userIds }) => describeDecision(getDb(), subgroupId, userIds),
    now: () => clock.now(),
    canReconcile: isOpen,
    isGone: services.isGone,
    refresh: (organizationId) => supervisor.refreshOrganization(organizationId),
    reconcile,
    prepare: services.prepare,
    // The workflow's id goes along with the job's input, so that the job is created under the
    // workflow it belongs to.
    enqueue: (input, workflowId) => jobs.create(input, workflowId),
    track: (launch) => void taskDrain.track(launch),
  });

  // Stops microtasks that were queued before disposal from resuming the runner afterwards.
  let isClosed = false;
  /**
   * Deferred until all listeners have received the event. The account becomes active slightly
   * before the backend's session.
   */
  const resumeSoon = () =>
    queueMicrotask(() => {
      // Tested when the microtask runs, not when the event arrives, since the account or the
      // session may have changed in between. Both must be present; whichever comes last brings its
      // own event, which tries again.
      if (isClosed || !accountLifecycle.isAccountActive() || !supervisor.hasAuthenticatedSession()) return;
      try {
        // Several events in a row queue one microtask each, so this can be called repeatedly, also
        // when workflows have been resumed already.
        runner.resume();
      } catch (error) {
        logEvent('error', 'membership_workflow.resume_failed', { error }); // the next event tries again
      }
    });

  // Undoes all the subscriptions and handlers below together. Leaving the active state or draining
  // tasks merely stops the runner, and a later event can resume it; disposal is final because it
  // also sets `isClosed`.
  const dispose = undoAll([
    () => {
      isClosed = true;
      runner.stop();
    },
    accountLifecycle.subscribe(({ state }) => (state === 'active' ? resumeSoon() : runner.stop())),
    supervisor.onLifecycleChanged(resumeSoon),
    broadcasts.onDbChanged(({ tables }) => {
      // Other tables change without a new attempt to resume.
      if (tables.includes('org_sync_state')) resumeSoon();
    }),
    broadcasts.onSyncState(({ status }) => {
      if (status === 'SYNCED') resumeSoon(); // after failures, nothing else need have changed
    }),
    taskDrain.registerStopper('membership-workflows', () => runner.stop()),
    serve(services.registry, {
      'membershipWorkflow:start': (input) => runner.start(input),
      'membershipWorkflow:list': () => store.list(),
      'membershipWorkflow:get': (id) => store.get(id),
      'membershipWorkflow:retry': (id) => runner.retry(id),
      'membershipWorkflow:dismiss': (id) => runner.dismiss(id),
    }),
  ]);
  // Callers in this process enter through the same `runner.start` as the page does through its
  // channel.
  return { start: (input) => runner.start(input), dispose };
}
