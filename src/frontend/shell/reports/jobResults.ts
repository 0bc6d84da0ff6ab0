import type {
  BulkMembershipJobReport,
  BulkMembershipTaskRecord as Task,
} from '../../../shared/membership-jobs';

export interface ReportPage extends BulkMembershipJobReport {
  loading: boolean;
  error: string | null;
}

export const emptyReportPage: ReportPage = {
  items: [],
  total: 0,
  nextOffset: null,
  loading: true,
  error: null,
};

function dedupeFailedUsers(task: Task): Task {
  const failedUsers = [...new Map(task.failedUsers.map((user) => [user.userId, user])).values()];
  return failedUsers.length === task.failedUsers.length ? task : { ...task, failedUsers };
}

/** Known tasks are updated in place; new ones are appended. */
function mergeTaskReports(shown: readonly Task[], read: readonly Task[]): Task[] {
  return [...new Map([...shown, ...read.map(dedupeFailedUsers)].map((task) => [task.taskId, task])).values()];
}

/** Brings the shown results up to date with a newly read first page. */
export function withFirstPage(
  shown: BulkMembershipJobReport,
  first: BulkMembershipJobReport,
): BulkMembershipJobReport {
  // Retried failures must disappear: replace the rows if the response is complete or some are gone.
  const kept = first.nextOffset === null || first.total < shown.total ? [] : shown.items;
  const afterKept = kept.length < first.total ? kept.length : null;
  return {
    items: mergeTaskReports(kept, first.items),
    total: first.total,
    nextOffset: kept.length === 0 ? first.nextOffset : (shown.nextOffset ?? afterKept),
  };
}

/** Appends the page read at `offset`. If the rows were replaced meanwhile, that would leave a gap. */
export function withNextPage(
  shown: BulkMembershipJobReport,
  offset: number,
  next: BulkMembershipJobReport,
): BulkMembershipJobReport {
  return shown.nextOffset === offset ? { ...next, items: mergeTaskReports(shown.items, next.items) } : shown;
}
