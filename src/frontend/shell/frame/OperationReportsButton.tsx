/*
 * Condenses three stores of background work into one title bar button. The stores' lists pass
 * through `summarizeOperations`, and its result sets the tooltip, badge and tone at once, whereas
 * the activity mark goes through a delay. A click only sets the drawer's open flag in the progress
 * store.
 */
import { Activity } from '../../foundation/icons';
import {
  useBulkMembershipJobsStore,
  useMembershipOperationsStore,
  useOperationProgressStore,
} from '../../foundation/stores';
import styles from './OperationReportsButton.module.css';
import { summarizeOperations } from './operationSummary';
import { TitleBarButton } from './TitleBarButton';
import { useDelayedVisibility } from './useDelayedVisibility';

/** Shows the state of background operations (running, waiting or failed), and opens the reports. */
export function OperationReportsButton() {
  const workflows = useMembershipOperationsStore((state) => state.operations);
  const jobs = useBulkMembershipJobsStore((state) => state.jobs);
  const { progressById, repairReports, setDrawerOpen } = useOperationProgressStore();
  const progress = Object.values(progressById);
  const { label, tooltip, badge, hasFailures, isWaiting } = summarizeOperations({
    workflows,
    progress,
    jobs,
    repairReports,
  });
  // The accessible name follows `label` at once; only the mark waits 250 ms to appear and then
  // stays for at least 750 ms.
  const isRunning = useDelayedVisibility(label !== null);
  const restingState = isWaiting ? 'waiting' : 'idle';
  // Running outranks waiting here but not in the tone: one running and one paused job give the
  // state 'running' with the tone 'warning', or 'error' if something failed.
  const activityState = isRunning ? 'running' : restingState;
  const restingTone = isWaiting ? 'warning' : 'primary';

  return (
    <TitleBarButton
      aria-label={label === null ? 'Open operation reports' : `Open operation reports: ${label}`}
      tooltip={tooltip}
      count={badge}
      tone={hasFailures ? 'error' : restingTone}
      spokenCount={`Operation reports: ${badge}${hasFailures ? ', with failures' : ''}`}
      data-activity-state={activityState}
      data-has-failures={hasFailures}
      onClick={() => setDrawerOpen(true)}
    >
      {activityState !== 'idle' && <span className={styles[activityState]} />}
      <Activity size={activityState === 'idle' ? 18 : 14} />
    </TitleBarButton>
  );
}
