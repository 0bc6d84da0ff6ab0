import { useEffect, useRef, useState } from 'react';
import type { BulkMembershipJobRecord } from '../../../shared/membership-jobs';
import { chatProjectionClient } from '../../foundation/clients';
import { emptyReportPage, type JobResults, openJobResults } from './jobResults';

/** The loaded results of a job, kept current while the job is running. */
export function useJobResults(
  { jobId, updatedAtMs }: BulkMembershipJobRecord,
  failuresOnly: boolean,
  search: string,
) {
  const [page, setPage] = useState(emptyReportPage);
  const results = useRef<JobResults>(null);
  const seenAtMs = useRef(updatedAtMs);

  useEffect(() => {
    setPage(emptyReportPage);
    results.current = openJobResults(
      (range) => chatProjectionClient.getBulkMembershipJobReport({ jobId, search, failuresOnly, ...range }),
      setPage,
    );
    return results.current.dispose;
  }, [jobId, failuresOnly, search]);

  useEffect(() => {
    if (updatedAtMs <= seenAtMs.current) return;
    seenAtMs.current = updatedAtMs;
    results.current?.refresh();
  }, [updatedAtMs]);

  return { ...page, loadMore: () => results.current?.loadMore() };
}
