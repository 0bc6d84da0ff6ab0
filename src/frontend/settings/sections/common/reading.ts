import { type Followed, useFollow } from '../../../foundation/kit';
import { logged } from '../../../foundation/observability';

/** Shown for a value that has not been read, or could not be. */
export const UNKNOWN = '—';
export const SAVE_FAILED = 'Failed to save. Try again.';
export const REMOVE_FAILED = 'Failed to remove. Try again.';

/**
 * A value that is read when the view opens; undefined until it is known. Telegram does not tell of every change made on
 * another device, so refresh it when a dialog opens over it.
 */
export function useReading<Value>(failureText: string, read: () => Promise<Value>): Followed<Value> {
  return useFollow(failureText, { read: () => logged(failureText, read) });
}

export function showKnown<Value>(value: Value | undefined, format: (value: Value) => string): string {
  return value === undefined ? UNKNOWN : format(value);
}
