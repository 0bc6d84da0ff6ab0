import { useEffect } from 'react';
import { announce } from '../../foundation/kit';
import { guardSession, useBulkMembershipJobsStore, useOperationProgressStore } from '../../foundation/stores';
import { workspaceClient } from '../../workspace-kit/client';
import { OperationReportsDrawer } from './OperationReportsDrawer';
import { hasEnded, isPaused, titleOfJob } from './reportTexts';
import { syncMembershipOperations } from './syncMembershipOperations';

function followRepairReports(): () => void {
  const { applyRepairReport } = useOperationProgressStore.getState();
  const inSession = guardSession();
  const unsubscribe = workspaceClient.onLegacyChatRepairReport(applyRepairReport);
  workspaceClient.listLegacyChatRepairReports({}).then(
    (reports) => inSession() && reports.forEach(applyRepairReport),
    () => {}, // earlier reports are listed again at the next start; new ones arrive as events
  );
  return unsubscribe;
}

/** Announces each job that is paused or has ended, whether or not its report is open. */
function announceRestingJobs(): () => void {
  return useBulkMembershipJobsStore.subscribe(({ jobs }, { jobs: lastJobs }) => {
    for (const job of jobs) {
      const last = lastJobs.find(({ jobId }) => jobId === job.jobId);
      if (!last || last.status === job.status || !(hasEnded(job) || isPaused(job))) continue;
      const failures = job.failedAssignments > 0 ? `, ${job.failedAssignments} failed` : '';
      announce(`${titleOfJob(job)}: ${job.status}${failures}`);
    }
  });
}

/** Updates the stores of background operations while the account is active, and renders the drawer. */
export function OperationReportsHost() {
  useEffect(syncMembershipOperations, []);
  useEffect(() => workspaceClient.onBulkProgress(useOperationProgressStore.getState().applyProgress), []);
  useEffect(followRepairReports, []);
  useEffect(() => useBulkMembershipJobsStore.getState().initialize(), []);
  useEffect(announceRestingJobs, []);
  return <OperationReportsDrawer />;
}
