import { useEffect } from 'react';
import { guardSession, useBulkMembershipJobsStore, useOperationProgressStore } from '../../foundation/stores';
import { workspaceClient } from '../../workspace-kit/client';
import { OperationReportsDrawer } from './OperationReportsDrawer';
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

/** Updates the stores of background operations while the account is active, and renders the drawer. */
export function OperationReportsHost() {
  useEffect(syncMembershipOperations, []);
  useEffect(() => workspaceClient.onBulkProgress(useOperationProgressStore.getState().applyProgress), []);
  useEffect(followRepairReports, []);
  useEffect(() => useBulkMembershipJobsStore.getState().initialize(), []);
  return <OperationReportsDrawer />;
}
