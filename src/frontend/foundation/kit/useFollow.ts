import { useCallback, useEffect, useRef, useState } from 'react';
import { type Follower, type FollowSource, follow } from './follow';
import { useLatest } from './useLatest';

export interface Followed<Value> {
  /** Undefined until the first value for this key arrives; kept when a later read fails. */
  value: Value | undefined;
  /** True until the first value or failure. */
  loading: boolean;
  /** Why the last read failed; undefined after a value. */
  error: unknown;
  refresh(): Promise<void>;
}

type Key = string | number | null | undefined;
type Outcome<Value> = { key: Key; value?: Value; error?: unknown };

/**
 * Follows a source for as long as `key` stays the same; null or undefined follows nothing. The key must name
 * everything that the source depends on. A value is never shown under another key, not even for one render.
 */
export function useFollow<Value>(key: Key, source: FollowSource<Value>): Followed<Value> {
  const latestSource = useLatest(source);
  const follower = useRef<Follower>(null);
  const [outcome, setOutcome] = useState<Outcome<Value> | null>(null);

  useEffect(() => {
    if (key === null || key === undefined) return;
    const started = follow(
      latestSource.current,
      (value) => setOutcome((last) => (last?.value === value && last && !last.error ? last : { key, value })),
      (error) => setOutcome((last) => ({ key, value: last?.value, error })),
    );
    follower.current = started;
    return () => {
      started.dispose();
      setOutcome(null);
    };
  }, [key, latestSource]);

  const refresh = useCallback(async () => follower.current?.refresh(), []);
  const current = outcome?.key === key ? outcome : null;
  return {
    value: current?.value,
    loading: key !== null && key !== undefined && !current,
    error: current?.error,
    refresh,
  };
}
