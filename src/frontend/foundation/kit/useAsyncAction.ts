import { type ReactNode, useCallback, useContext, useLayoutEffect, useRef, useState } from 'react';
import { errorMessage } from '../../../shared/error-text';
import { guardSession } from '../stores/resets';
import { ToastContext } from '../ui/notices/ToastProvider';
import { announce } from './announce';
import { useScopeGuard } from './scopeGuard';
import { useLatest } from './useLatest';

export interface AsyncActionOptions<Result> {
  /**
   * What the action belongs to (a chat, a workspace, an opening of a dialog). A change resets the result; what still
   * runs then reports by a toast, as after unmounting.
   */
  scope?: unknown;
  /** The error message for a failure, or a function that returns it; the error's own message by default. */
  describeError?: string | ((error: unknown) => string | null);
  /** Announced to screen readers on success, since others see what has changed; the title of a late success. */
  done?: string;
  /** The title of a late failure, by default its message; null if a late failure concerns nobody. */
  failed?: ReactNode;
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
  const latest = useLatest({ action, toasts: useContext(ToastContext), ...options });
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
      const inSession = guardSession();
      attempt.current = own;
      setBusy(true);
      setError(null);
      const succeed = (result: Result) => {
        const { done, toasts, onSuccess } = latest.current;
        if (isCurrent()) {
          if (done) announce(done);
          onSuccess?.(result);
        } else if (done && inSession()) toasts?.show({ variant: 'success', title: done });
      };
      const fail = (failure: unknown) => {
        const { describeError = errorMessage, failed, toasts } = latest.current;
        const text = typeof describeError === 'string' ? describeError : describeError(failure);
        if (isCurrent()) setError(text);
        else if (text && failed !== null && inSession())
          toasts?.show({ variant: 'error', duration: 0, title: failed ?? text, body: failed && text });
      };
      const perform = async () => {
        try {
          succeed(await latest.current.action(...args));
        } catch (failure) {
          fail(failure);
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
