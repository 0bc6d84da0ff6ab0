import { type ReactNode, useContext } from 'react';
import {
  type AsyncAction,
  type AsyncActionOptions,
  useAsyncAction,
  useScopeGuard,
} from '../../foundation/kit';
import { guardSession } from '../../foundation/stores';
import { ToastContext } from '../../foundation/ui';
import { refusalSentence } from '../data';

interface TelegramActionOptions<Result> extends AsyncActionOptions<Result> {
  /**
   * The titles of the toasts that report the result if the dialog was closed meanwhile. A success that is
   * visible even then needs none.
   */
  done?: string;
  failed: ReactNode;
  describeError?(error: unknown): string;
}

/** A request started by a dialog, whose response may arrive after the dialog was closed. */
export function useTelegramAction<Args extends unknown[], Result>(
  action: (...args: Args) => Result | Promise<Result>,
  { done, failed, describeError = refusalSentence, ...options }: TelegramActionOptions<Result>,
): AsyncAction<Args> {
  const toasts = useContext(ToastContext);
  const guard = useScopeGuard(options.scope);
  return useAsyncAction(
    async (...args: Args) => {
      const isShown = guard.begin();
      const inSession = guardSession();
      const isLate = () => !isShown() && inSession();
      try {
        const result = await action(...args);
        if (done && isLate()) toasts?.show({ variant: 'success', title: done });
        return result;
      } catch (error) {
        if (isLate())
          toasts?.show({ variant: 'error', title: failed, body: describeError(error), duration: 0 });
        throw error;
      }
    },
    { ...options, done, describeError },
  );
}
