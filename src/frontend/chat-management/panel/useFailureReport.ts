import { useCallback, useContext } from 'react';
import { ToastContext } from '../../foundation/ui';
import { refusalSentence } from '../../telegram/data';

/** Makes the handler of one kind of failure: `logLine` is for the console, `title` for the user. */
export type ReportFailure = (logLine: string, title: string) => (error: unknown) => void;

/** Reports failed changes as toasts, which outlive the panel that started the change. */
export function useFailureReport(): ReportFailure {
  const toasts = useContext(ToastContext);
  return useCallback(
    (logLine, title) => (error) => {
      console.error(logLine, error);
      toasts?.show({ variant: 'error', title, body: refusalSentence(error) });
    },
    [toasts],
  );
}
