/*
 * Lists the task results of one job, filtered by mode and search text. The filter lives in the
 * parent's `view`: each control sends back a full copy with one field changed, and the new values
 * then reach `useJobResults`, which supplies the rows. The list is virtualized and asks for more
 * when its end is reached.
 */
import { Virtuoso } from 'react-virtuoso';
import {
  type BulkMembershipJobRecord,
  type BulkMembershipTaskRecord,
  isRetryableMembershipFailure,
} from '../../../shared/membership-jobs';
import { Alert, EmptyState, SearchBar, SegmentedControl } from '../../foundation/ui';
import { refusalSentence } from '../../telegram/data';
import styles from './reports.module.css';
import { humanizeCode, needsManualRerun } from './reportTexts';
import { useJobResults } from './useJobResults';

/** The job whose results are open, and the chosen filter. */
export interface ResultsView {
  jobId: string;
  mode: 'failures' | 'all';
  /**
   * Kept exactly as typed, spaces included.
   */
  search: string;
}

interface JobResultsPanelProps {
  job: BulkMembershipJobRecord;
  view: ResultsView;
  onViewChange(view: ResultsView): void;
}

const MODES = [
  { value: 'failures', label: 'Failures' },
  { value: 'all', label: 'All results' },
] as const;
/**
 * Keyed by the same values as `MODES`, so a new mode needs a text here too.
 */
const emptyTexts = { failures: 'No failures for this operation.', all: 'No results for this operation.' };

export function JobResultsPanel({ job, view, onViewChange }: JobResultsPanelProps) {
  // The search is trimmed only for the query. Trimming the stored value would swallow the space
  // between two words while somebody is typing.
  const { items, loading, error, loadMore } = useJobResults(
    job,
    view.mode === 'failures',
    view.search.trim(),
  );
  // Loading and empty texts need an empty list, so rows already there stay visible while more are
  // loading. The empty text also gives way to an error, so a failed load is not mistaken for a job
  // without results.
  return (
    <div className={styles.results}>
      <SegmentedControl
        aria-label="Report result type"
        options={MODES}
        value={view.mode}
        onChange={(mode) => onViewChange({ ...view, mode })}
      />
      <SearchBar
        fullWidth
        placeholder="Filter results"
        aria-label="Filter operation results"
        value={view.search}
        onSearch={(search) => onViewChange({ ...view, search })}
      />
      {error && <Alert severity="error">{error}</Alert>}
      {items.length === 0 && loading && <EmptyState compact tone="loading" title="Loading results…" />}
      {items.length === 0 && !loading && !error && <EmptyState compact title={emptyTexts[view.mode]} />}
      {items.length > 0 && (
        <div className={styles.frame} data-long-list>
          <Virtuoso
            role="region"
            aria-label="Results"
            data={items}
            computeItemKey={(_, task) => task.taskId}
            itemContent={(_, task) => <TaskRow task={task} isRetryOffered={job.status !== 'cancelled'} />}
            endReached={loadMore}
          />
        </div>
      )}
    </div>
  );
}

interface TaskRowProps {
  task: BulkMembershipTaskRecord;
  /**
   * False for cancelled jobs, whose failures then show no retry hint even if their code is
   * retryable.
   */
  isRetryOffered: boolean;
}

/**
 * One row stands for one chunk of a chat's people, with `chunkIndex` counted from 0 and shown from
 * 1. Chats and people without a stored name fall back to their ids.
 */
export function TaskRow({ task, isRetryOffered }: TaskRowProps) {
  // Any failure replaces the status text: 3 successes out of 5 with 2 failed users read "3/5
  // succeeded · 2 failed", and the task's status appears only when nobody failed.
  const failed = task.failedUsers.length;
  return (
    <div className={styles.task}>
      <strong>
        {task.chatTitle || `Chat ${task.chatId}`} · chunk {task.chunkIndex + 1}
      </strong>
      <p className={styles.counts}>
        <span>
          {task.successCount}/{task.logicalCount} succeeded ·{' '}
          {failed > 0 ? `${failed} failed` : humanizeCode(task.status)}
        </span>
        <span>Attempt {task.attemptCount}</span>
      </p>
      {task.failedUsers.map(({ userId, userLabel, errorCode, errorMessage }) => (
        <div key={userId} className={styles.outcome}>
          <span>{userLabel || `User ${userId}`}</span>
          <p>{refusalSentence(errorMessage)}</p>
          {needsManualRerun(errorCode) && <small data-tone="warning">Rerun subgroup action</small>}
          {isRetryOffered && isRetryableMembershipFailure(errorCode) && <small>Retry available</small>}
        </div>
      ))}
    </div>
  );
}
