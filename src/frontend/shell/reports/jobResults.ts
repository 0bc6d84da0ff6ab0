import { errorMessage } from '../../../shared/error-text';
import type {
  BulkMembershipJobReport,
  BulkMembershipReportRequest,
  BulkMembershipTaskRecord as Task,
} from '../../../shared/membership-jobs';

const PAGE_SIZE = 100;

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

export interface JobResults {
  /** Call this when the job has changed: reads the first page again, after any read in flight. */
  refresh(): void;
  loadMore(): void;
  /** Stops all further updates. */
  dispose(): void;
}

/** Loads one view (job, mode and search) of a job's results page by page. */
export function openJobResults(
  read: (page: Pick<BulkMembershipReportRequest, 'offset' | 'limit'>) => Promise<BulkMembershipJobReport>,
  onPage: (page: ReportPage) => void,
): JobResults {
  let page = emptyReportPage;
  let disposed = false;
  let isReading = false;
  let isStale = false;
  let isLoadingMore = false;

  function show(changes: Partial<ReportPage>): void {
    page = { ...page, loading: false, error: null, ...changes };
    if (!disposed) onPage(page);
  }

  async function readFirstPage(): Promise<void> {
    try {
      const answer = await read({ limit: PAGE_SIZE });
      // Retried failures must disappear: replace the rows if the response is complete or some are gone.
      const shown = answer.nextOffset === null || answer.total < page.total ? [] : page.items;
      const afterShown = shown.length < answer.total ? shown.length : null;
      const nextOffset = shown.length === 0 ? answer.nextOffset : (page.nextOffset ?? afterShown);
      show({ items: mergeTaskReports(shown, answer.items), total: answer.total, nextOffset });
    } catch (error) {
      // After a failed refresh the rows stay as they are; the job's next change tries again.
      if (page.loading) show({ error: errorMessage(error) });
    }
  }

  async function refresh(): Promise<void> {
    isStale = true;
    if (isReading) return;
    isReading = true;
    while (isStale && !disposed) {
      isStale = false;
      await readFirstPage();
    }
    isReading = false;
  }

  async function loadMore(): Promise<void> {
    const offset = page.nextOffset;
    if (offset === null || isLoadingMore) return;
    isLoadingMore = true;
    try {
      const answer = await read({ offset, limit: PAGE_SIZE });
      // If the rows were replaced meanwhile, appending this page would leave a gap.
      if (page.nextOffset === offset) show({ ...answer, items: mergeTaskReports(page.items, answer.items) });
    } catch (error) {
      show({ error: errorMessage(error) });
    }
    isLoadingMore = false;
  }

  void refresh();
  return {
    refresh: () => void refresh(),
    loadMore: () => void loadMore(),
    dispose() {
      disposed = true;
    },
  };
}
