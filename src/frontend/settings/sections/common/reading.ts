import { useRef } from 'react';
import { type Followed, type FollowHandle, useFollow } from '../../../foundation/kit';
import { logged } from '../../../foundation/observability';

/** Shown for a value that has not been read, or could not be. */
export const UNKNOWN = '—';
export const SAVE_FAILED = 'Failed to save. Try again.';
export const REMOVE_FAILED = 'Failed to remove. Try again.';

export interface Reading<Value> extends Followed<Value> {
  /** Sets a newer value; the result of a read in flight is dropped. */
  set(value: Value): void;
}

/** A value that is read when the view opens; undefined until it is known. */
export function useReading<Value>(failureText: string, read: () => Promise<Value>): Reading<Value> {
  const handle = useRef<FollowHandle<Value>>(null);
  const followed = useFollow<Value>(failureText, {
    read: () => logged(failureText, read),
    subscribe(started) {
      handle.current = started;
      return () => {
        handle.current = null;
      };
    },
  });
  return { ...followed, set: (value) => handle.current?.push(value) };
}

export function showKnown<Value>(value: Value | undefined, format: (value: Value) => string): string {
  return value === undefined ? UNKNOWN : format(value);
}
