import { useEffect, useState } from 'react';
import { useLatest } from '../../../foundation/kit';
import { captureFailure } from '../../../foundation/observability';

/**
 * Searches once the query has not changed for the delay. Until the next result arrives, the previous one
 * stays, so that lists do not flicker. Null without a query, before the first result, and after a failure.
 */
export function useSearch<Result>(
  query: string | null,
  delayMs: number,
  search: (query: string) => Promise<Result>,
): Result | null {
  const [result, setResult] = useState<Result | null>(null);
  const latestSearch = useLatest(search);

  useEffect(() => {
    if (query === null) return setResult(null);
    let isCurrent = true;
    const timer = setTimeout(async () => {
      const found = await latestSearch.current(query).catch((error) => {
        captureFailure(error);
        return null;
      });
      if (isCurrent) setResult(found);
    }, delayMs);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [query, delayMs, latestSearch]);

  return query === null ? null : result;
}
