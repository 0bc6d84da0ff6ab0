import { useEffect, useRef, useState } from 'react';
import { type Follower, type FollowHandle, type FollowSource, follow } from './follow';
import { useLatest } from './useLatest';

export interface Followed<Value> extends FollowHandle<Value> {
  /** Undefined until the first value for this key arrives; kept when a later read fails. */
  value: Value | undefined;
  /** True until the first value or failure. */
  loading: boolean;
  /** Why the last read failed; undefined after a value. */
  error: unknown;
}

type Key = string | number | null | undefined;
type Outcome<Value> = { key: Key; value?: Value; error?: unknown };

/**
 * Follows a source for as long as `key` stays the same; null or undefined follows nothing. The key must name
 * everything that the source depends on. A value is never shown under another key, not even for one render.
 */
export function useFollow<Value>(key: Key, source: FollowSource<Value>): Followed<Value> {
  const latestSource = useLatest(source);
  const follower = useRef<Follower & FollowHandle<Value>>(null);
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

  const [handle] = useState<FollowHandle<Value>>(() => ({
    refresh: async () => follower.current?.refresh(),
    push: (value) => follower.current?.push(value),
    patch: (change) => follower.current?.patch(change),
  }));
  const current = outcome?.key === key ? outcome : null;
  return {
    value: current?.value,
    loading: key !== null && key !== undefined && !current,
    error: current?.error,
    ...handle,
  };
}
