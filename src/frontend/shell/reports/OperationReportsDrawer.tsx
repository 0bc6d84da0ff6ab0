/*
 * Shows the background operations held by three stores as one list of cards: running progress,
 * workflows, repair reports and jobs, in that order. The outer component subscribes to nothing but
 * the open flag and holds the choice of open results. The list subscriptions sit in the inner
 * component, so their changes draw nothing while the drawer is closed. A card reports a changed
 * choice through `onViewChange`, and it comes back down as `view`.
 */
import { useRef, useState } from 'react';
import { Activity, Close } from '../../foundation/icons';
import {
  useBulkMembershipJobsStore,
  useMembershipOperationsStore,
  useOperationProgressStore,
} from '../../foundation/stores';
import { Drawer, EmptyState, IconButton, ProgressBar, useFocusSuccession } from '../../foundation/ui';
import { BulkJobReportCard } from './BulkJobReportCard';
import type { ResultsView } from './JobResultsPanel';
import { RepairReportCard } from './RepairReportCard';
import { ReportCard } from './ReportCard';
import styles from './reports.module.css';
import { percentOf } from './reportTexts';
import { WorkflowCard } from './WorkflowCard';

/**
 * Matches the `article` that `ReportCard` renders. Its `tabIndex` of -1 lets a script focus it, so
 * another root element there would take the cards out of the focus handling below.
 */
const cardsOf = (list: Element) => [...list.querySelectorAll('article')];

const close = () => useOperationProgressStore.getState().setDrawerOpen(false);

/** The open results are remembered while the drawer is closed, but their progress is not followed. */
export function OperationReportsDrawer() {
  const isOpen = useOperationProgressStore((state) => state.drawerOpen);
  // A single value for the whole list, so opening the results of one job closes those of another.
  const [view, setView] = useState<ResultsView | null>(null);
  return (
    <Drawer isOpen={isOpen} title="Bulk operation reports" className={styles.drawer} onClose={close}>
      <div className={styles.heading}>
        <div>
          <h2>Operation reports</h2>
          <p>Telegram progress, repairs, and failure reports</p>
        </div>
        <IconButton size="sm" aria-label="Close reports" onClick={close}>
          <Close />
        </IconButton>
      </div>
      <Reports view={view} onViewChange={setView} />
    </Drawer>
  );
}

function Reports({
  view,
  onViewChange,
}: {
  view: ResultsView | null;
  onViewChange(view: ResultsView | null): void;
}) {
  const progressById = useOperationProgressStore((state) => state.progressById);
  const repairReports = useOperationProgressStore((state) => state.repairReports);
  const jobs = useBulkMembershipJobsStore((state) => state.jobs);
  // Once a workflow has been handed over to a job, only the job's card is shown.
  const workflows = useMembershipOperationsStore((state) => state.operations).filter(
    ({ stage }) => stage !== 'job_queued',
  );
  // `Object.values` makes a new array, so sorting in place leaves the store untouched. The latest
  // event comes first: a `tsMs` of 30 stands before one of 20.
  const progress = Object.values(progressById).sort((a, b) => b.tsMs - a.tsMs);
  const list = useRef<HTMLDivElement>(null);
  // Keeps the keyboard focus within the list when the focused button or card goes away, for
  // example on dismissal.
  useFocusSuccession(list, cardsOf);
  // Uses the filtered workflows: if the stores hold nothing but one workflow in stage
  // `job_queued`, the list counts as empty.
  const isEmpty = [progress, workflows, repairReports, jobs].every((list) => list.length === 0);

  return (
    <div ref={list} className={styles.reports}>
      {progress.map(({ operationId, label, processedItems, totalItems, itemLabel }) => (
        <ReportCard
          key={operationId}
          title={label}
          status={`running · ${processedItems}/${totalItems} ${itemLabel}`}
        >
          <ProgressBar label={label} value={percentOf(processedItems, totalItems)} />
        </ReportCard>
      ))}
      {isEmpty && <EmptyState compact icon={<Activity size={24} />} title="No operation reports yet." />}
      {workflows.map((workflow) => (
        <WorkflowCard key={workflow.id} workflow={workflow} />
      ))}
      {repairReports.map((report) => (
        <RepairReportCard key={report.operationId} report={report} />
      ))}
      {jobs.map((job) => (
        <BulkJobReportCard
          key={job.jobId}
          job={job}
          view={view?.jobId === job.jobId ? view : null}
          onViewChange={onViewChange}
        />
      ))}
    </div>
  );
}
