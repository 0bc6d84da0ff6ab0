/*
 * Follows the result pages of a job for one combination of job, filter and search. A newer job
 * record causes the first page to be read again and merged into the rows shown; `loadMore` appends
 * the page at the held offset. Both paths use the merge functions of `jobResults`, which decide
 * whether rows are kept, replaced or left alone.
 */
import { useEffect, useRef } from 'react';
import { errorMessage } from '../../../shared/error-text';
import type { BulkMembershipJobRecord, BulkMembershipJobReport } from '../../../shared/membership-jobs';
import { chatProjectionClient } from '../../foundation/clients';
import { type Followed, useAsyncAction, useFollow, useLatest } from '../../foundation/kit';
import { emptyReportPage, type ReportPage, withFirstPage, withNextPage } from './jobResults';

const PAGE_SIZE = 100;

/** The loaded results of a job, kept current while the job is running. */
export function useJobResults(
  { jobId, updatedAtMs }: BulkMembershipJobRecord,
  failuresOnly: boolean,
  search: string,
): ReportPage & { loadMore(): void } {
  // Identifies what is being read. Changing any of its parts starts a new list, and answers for
  // the former one are dropped.
  const view = `${jobId}:${failuresOnly}:${search}`;
  const readPage = (offset?: number) =>
    chatProjectionClient.getBulkMembershipJobReport({
      jobId,
      offset,
      limit: PAGE_SIZE,
      search,
      failuresOnly,
    });

  const results: Followed<BulkMembershipJobReport> = useFollow(view, {
    async read(): Promise<BulkMembershipJobReport> {
      const first = await readPage();
      // Reads `shown.current` after the wait, so pages appended during the read are part of the
      // merge.
      return withFirstPage(shown.current, first);
    },
  });
  const { value = emptyReportPage, refresh } = results;
  const shown = useLatest(value);

  // Starts at the time of the record first rendered, so mounting doesn't cause a second read
  // beside the initial one.
  const seenAtMs = useRef(updatedAtMs);
  useEffect(() => {
    if (updatedAtMs <= seenAtMs.current) return;
    seenAtMs.current = updatedAtMs;
    void refresh();
  }, [updatedAtMs, refresh]);

  // Returns the offset along with the page, so that `withNextPage` can tell whether the list still
  // goes on there.
  const more = useAsyncAction(async (offset: number) => ({ offset, page: await readPage(offset) }), {
    scope: view,
    failed: null,
    onSuccess: ({ offset, page }) => results.patch((held) => withNextPage(held, offset, page)),
  });

  return {
    ...value,
    loading: results.loading,
    // After a failed refresh the rows stay as they are; the job's next change tries again.
    error: more.error ?? (results.error && !results.value ? errorMessage(results.error) : null),
    // Does nothing at the end of the list, where the next offset is null, or before the first page
    // has arrived.
    loadMore: () => value.nextOffset !== null && more.run(value.nextOffset),
  };
}
