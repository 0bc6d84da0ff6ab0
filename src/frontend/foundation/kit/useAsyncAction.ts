import { useCallback, useLayoutEffect, useRef, useState } from 'react';
import { errorMessage } from '../../../shared/error-text';
import { announce } from './announce';
import { useScopeGuard } from './scopeGuard';
import { useLatest } from './useLatest';

export interface AsyncActionOptions<Result> {
  /** What the action belongs to (a chat, a workspace, an opening of a dialog); a change resets the result. */
  scope?: unknown;
  /** The error message for a failure, or a function that returns it; the error's own message by default. */
  describeError?: string | ((error: unknown) => string | null);
  /** Announced to screen readers on success; others see what has changed. */
  done?: string;
  /** Runs after success, unless the scope was left meanwhile. */
  onSuccess?(result: Result): void;
}

export interface AsyncAction<Args extends unknown[]> {
  /** Starts the action unless it is already running. The result arrives in `error` and `onSuccess`. */
  run(...args: Args): void;
  busy: boolean;
  error: string | null;
  /** Shows an error message of the caller's own, such as a failed validation; null clears it. */
  setError(error: string | null): void;
}

/** An action started by a button: exposes a busy flag and an error message, and never runs twice at once. */
export function useAsyncAction<Args extends unknown[], Result>(
  action: (...args: Args) => Result | Promise<Result>,
  options: AsyncActionOptions<Result> = {},
): AsyncAction<Args> {
  const latest = useLatest({ action, ...options });
  const guard = useScopeGuard(options.scope);
  const attempt = useRef<object>(null);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of scope is what ends the effect
  useLayoutEffect(
    () => () => {
      attempt.current = null;
      setBusy(false);
      setError(null);
    },
    [options.scope],
  );

  const run = useCallback(
    (...args: Args) => {
      if (attempt.current) return;
      const own = {};
      const isCurrent = guard.begin();
      attempt.current = own;
      setBusy(true);
      setError(null);
      const perform = async () => {
        try {
          const result = await latest.current.action(...args);
          if (isCurrent()) {
            if (latest.current.done) announce(latest.current.done);
            latest.current.onSuccess?.(result);
          }
        } catch (failure) {
          const { describeError = errorMessage } = latest.current;
          if (isCurrent())
            setError(typeof describeError === 'string' ? describeError : describeError(failure));
        }
        if (attempt.current !== own) return;
        attempt.current = null;
        setBusy(false);
      };
      void perform();
    },
    [guard, latest],
  );

  return { run, busy, error, setError };
}
