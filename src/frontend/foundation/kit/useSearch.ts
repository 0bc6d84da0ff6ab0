import { useEffect, useState } from 'react';
import { logFailure } from '../observability';
import { useScopeGuard } from './scopeGuard';
import { useLatest } from './useLatest';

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
  const guard = useScopeGuard(query);

  useEffect(() => {
    if (query === null) return setResult(null);
    const isCurrent = guard.begin();
    const timer = setTimeout(async () => {
      const found = await latestSearch.current(query).catch((error: unknown) => {
        logFailure('A search failed', error);
        return null;
      });
      if (isCurrent()) setResult(found);
    }, delayMs);
    return () => clearTimeout(timer);
  }, [query, delayMs, latestSearch, guard]);

  return query === null ? null : result;
}
