/*
 * Reduces four lists of background work to what the title bar button shows. Statuses are sorted
 * into active, waiting and failed groups, which are then counted separately for the label, the
 * badge and the flags. `isAnythingUnfinished` uses the same sets, so a status added to one of them
 * changes both answers.
 */
import { formatCount } from '../../foundation/format';

/** The title bar's summary of the user's background operations. */

const ACTIVE_WORKFLOW_STAGES = new Set(['queued', 'membership', 'repair']);
const RUNNING_JOB_STATUSES = new Set(['queued', 'running']);
/**
 * Waiting jobs add to the badge but never to the running count, so they alone leave `label` null.
 */
const WAITING_JOB_STATUSES = new Set(['paused', 'waiting_auth']);

export interface BackgroundWork {
  workflows: ReadonlyArray<{ stage: string }>;
  /** Bulk operations in progress on the server. */
  progress: ReadonlyArray<{ label: string }>;
  jobs: ReadonlyArray<{ status: string; action: string; failedAssignments: number }>;
  repairReports: ReadonlyArray<{ status: string }>;
}

interface OperationSummary {
  /** The running operation; null if there is none. */
  label: string | null;
  tooltip: string;
  /** The number of reports that need the user's attention. */
  badge: number;
  hasFailures: boolean;
  isWaiting: boolean;
}

/** Whether anything would be lost with the account's data on this device. */
export const isAnythingUnfinished = ({
  workflows,
  jobs,
}: Pick<BackgroundWork, 'workflows' | 'jobs'>): boolean =>
  workflows.some(({ stage }) => ACTIVE_WORKFLOW_STAGES.has(stage)) ||
  jobs.some(({ status }) => RUNNING_JOB_STATUSES.has(status) || WAITING_JOB_STATUSES.has(status));

export function summarizeOperations({
  workflows,
  progress,
  jobs,
  repairReports,
}: BackgroundWork): OperationSummary {
  const activeWorkflows = workflows.filter(({ stage }) => ACTIVE_WORKFLOW_STAGES.has(stage)).length;
  const stuckWorkflows = workflows.filter(({ stage }) => stage === 'needs_attention').length;
  const runningJobs = jobs.filter(({ status }) => RUNNING_JOB_STATUSES.has(status));
  const waitingJobs = jobs.filter(({ status }) => WAITING_JOB_STATUSES.has(status)).length;
  // Takes in jobs of every status, for `hasFailures`. The badge adds just the completed ones,
  // because a running or waiting job with failures is already counted there and would count twice.
  const failedJobs = jobs.filter(({ failedAssignments }) => failedAssignments > 0);
  const completedFailedJobs = failedJobs.filter(({ status }) => status === 'completed').length;
  const failedRepairs = repairReports.filter(({ status }) => status === 'completed_with_failures').length;

  // `progress` entries count as running but are left out of the badge: one entry alone gives its
  // label and a badge of 0.
  const running = activeWorkflows + progress.length + runningJobs.length;
  const ownLabel =
    runningJobs[0]?.action === 'remove' ? 'Offboarding subgroup member' : 'Adding subgroup members';
  // With exactly one operation running, a progress entry's own label wins. A lone workflow has
  // neither that nor a job, so it falls to the "Adding" text.
  const runningLabel = running > 1 ? `${running} operations running` : (progress[0]?.label ?? ownLabel);
  const label = running > 0 ? runningLabel : null;
  const waitingLabel = `${formatCount(waitingJobs, 'operation')} paused or waiting`;

  return {
    label,
    tooltip: label ?? (waitingJobs > 0 ? waitingLabel : 'Operation reports'),
    badge:
      activeWorkflows +
      stuckWorkflows +
      runningJobs.length +
      waitingJobs +
      completedFailedJobs +
      failedRepairs,
    hasFailures: stuckWorkflows + failedJobs.length + failedRepairs > 0,
    isWaiting: waitingJobs > 0,
  };
}
