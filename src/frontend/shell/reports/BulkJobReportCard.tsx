/*
 * Shows one bulk membership job as a card with its counts, its progress and the actions that its
 * current status allows. `jobActions` pairs each button with a condition and a request, and `run`
 * from `useJobAction` carries the request out and supplies the error shown below. Which job's
 * results are open belongs to the parent, through `view` and `onViewChange`; only the confirmation
 * dialog's state lives here.
 */
import { useRef, useState } from 'react';
import type { BulkMembershipJobRecord as Job } from '../../../shared/membership-jobs';
import { chatProjectionClient as client } from '../../foundation/clients';
import { formatCount, formatDate } from '../../foundation/format';
import { Alert, Button, ConfirmDialog, ProgressBar, useFocusSuccession } from '../../foundation/ui';
import { DecisionLine } from './DecisionLine';
import { JobResultsPanel, type ResultsView } from './JobResultsPanel';
import { ReportCard } from './ReportCard';
import styles from './reports.module.css';
import { hasEnded, humanizeCode, isPaused, percentOf, titleOfJob } from './reportTexts';
import { useJobAction } from './useJobAction';

interface BulkJobReportCardProps {
  job: Job;
  /** Null unless this job's results are open. */
  view: ResultsView | null;
  /**
   * Called with null to close the results.
   */
  onViewChange(view: ResultsView | null): void;
}

/**
 * The buttons appear in this order. An entry with `asksFirst` opens the dialog instead of sending
 * its own request, and the dialog always confirms a cancellation, so the flag suits no other
 * action as it stands.
 */
const jobActions = [
  {
    label: 'Pause',
    when: (job: Job) => !hasEnded(job) && !isPaused(job),
    request: client.pauseBulkMembershipJob,
  },
  { label: 'Resume', when: isPaused, request: client.resumeBulkMembershipJob },
  {
    label: 'Cancel',
    when: (job: Job) => !hasEnded(job),
    request: client.cancelBulkMembershipJob,
    asksFirst: true,
  },
  {
    label: 'Retry failed',
    isPrimary: true,
    // Failures that cannot be retried do not bring up the button: the job needs at least one
    // retryable assignment.
    when: (job: Job) => job.status === 'completed' && job.retryableFailedAssignments > 0,
    request: client.retryBulkMembershipJobFailures,
  },
];

/** Why the job is waiting; null if it is running or has ended. */
function waitingText(job: Job): string | null {
  // Comes before the `hasEnded` check so that a cancelled job whose completion time is not yet set
  // still gets its explanation.
  if (job.status === 'cancelled' && job.completedAtMs === null) {
    return 'Telegram has yet to tell what became of the last request.';
  }
  if (hasEnded(job)) return null;
  // Checked ahead of the timed pause and of `isPaused`, so the restriction's warning wins when
  // several of them apply.
  if (job.holdReason === 'account_restricted') {
    return 'Telegram has restricted this account for spam. Resume once Telegram has lifted that; going on earlier may prolong it.';
  }
  if (job.pauseUntilMs > Date.now()) {
    return `Telegram asks for a pause until ${formatDate(job.pauseUntilMs, 'dayMonthTime')}.`;
  }
  // A paused job without a restriction or a pending deadline gets no text, and the hold reasons
  // below are not reported for it.
  if (isPaused(job)) return null;
  if (job.holdReason === 'people_unseen') return 'Waiting until Telegram has found some of these people.';
  if (job.holdReason !== 'workspace_unknown') return null;
  const whose = job.action === 'remove' ? 'your workspaces' : 'the workspace';
  return `Waiting for the latest changes of ${whose}.`;
}

export function BulkJobReportCard({ job, view, onViewChange }: BulkJobReportCardProps) {
  const { jobId, succeededAssignments: succeeded, failedAssignments: failed, totalAssignments: total } = job;
  const { run, error } = useJobAction(jobId);
  const [isAsking, setAsking] = useState(false);
  // Closes the question if the job ends while it is open. Setting state during render makes React
  // render again at once, and the `isAsking` condition keeps that from looping.
  if (isAsking && hasEnded(job)) setAsking(false);
  const { cancelledAssignments: leftOut } = job;
  // Assignments left out count as done, so the bar can still fill up: with 10 in total, 6
  // succeeded, 1 failed and 3 left out, it reads 10/10. The dialog's "left out" figure is the
  // rest, `total - done`.
  const done = succeeded + failed + leftOut;
  // Requests that were left out count as completed.
  const requests = hasEnded(job) && leftOut > 0 ? [] : [`${job.completedTasks}/${job.totalTasks} requests`];
  const waiting = waitingText(job);
  const title = titleOfJob(job);
  // The buttons in this row come and go with the job's status, so the focused one can vanish; the
  // row is handed to `useFocusSuccession` for that reason.
  const actions = useRef<HTMLDivElement>(null);
  useFocusSuccession(actions);

  return (
    <ReportCard
      title={title}
      status={['Telegram chats', humanizeCode(job.status), ...requests].join(' · ')}
      onDismiss={hasEnded(job) ? () => run(client.dismissBulkMembershipJob) : undefined}
    >
      <DecisionLine {...job} />
      {waiting && <p data-tone="warning">{waiting}</p>}
      <p className={styles.counts}>
        <span>
          {done}/{total} assignments
        </span>
        <span data-tone="success">{succeeded} succeeded</span>
        <span data-tone={failed > 0 ? 'error' : undefined}>{failed} failed</span>
      </p>
      {leftOut > 0 && (
        <p>
          {job.status === 'cancelled' ? 'Cancelled' : 'Left out because of a later decision'}:{' '}
          {formatCount(leftOut, 'assignment')}
        </p>
      )}
      <ProgressBar label={title} value={percentOf(done, total)} />
      <div ref={actions} className={styles.actions}>
        {jobActions
          .filter(({ when }) => when(job))
          .map(({ label, isPrimary, request, asksFirst }) => (
            <Button
              key={label}
              size="sm"
              variant={isPrimary ? 'primary' : 'secondary'}
              onClick={() => (asksFirst ? setAsking(true) : run(request))}
            >
              {label}
            </Button>
          ))}
        <Button
          size="sm"
          variant="secondary"
          aria-expanded={view !== null}
          onClick={() => onViewChange(view ? null : { jobId, mode: 'failures', search: '' })}
        >
          {view ? 'Hide details' : 'View details'}
        </Button>
      </div>
      {error && <Alert severity="error">{error}</Alert>}
      <ConfirmDialog
        isOpen={isAsking}
        title="Cancel this operation?"
        message={`${total - done} of ${formatCount(total, 'assignment')} will be left out. This can't be taken back.`}
        cancelLabel="Go on"
        confirmLabel="Cancel operation"
        confirmVariant="danger"
        onClose={() => setAsking(false)}
        onConfirm={() => {
          // The dialog closes without waiting for the request; an error from it appears on the
          // card.
          setAsking(false);
          run(client.cancelBulkMembershipJob);
        }}
      />
      {view && <JobResultsPanel job={job} view={view} onViewChange={onViewChange} />}
    </ReportCard>
  );
}
