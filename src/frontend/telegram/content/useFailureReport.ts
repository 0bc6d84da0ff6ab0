import { useCallback, useContext } from 'react';
import { logFailure } from '../../foundation/observability';
import { ToastContext } from '../../foundation/ui';
import { refusalSentence } from '../data';

/** Creates an error handler: `logLine` is for the log, `title` for the user. */
type ReportFailure = (logLine: string, title: string) => (error: unknown) => void;

/** Reports failed changes as toasts, which stay visible after the menu, dialog or panel has closed. */
export function useFailureReport(): ReportFailure {
  const toasts = useContext(ToastContext);
  return useCallback(
    (logLine, title) => (error) => {
      logFailure(logLine, error);
      toasts?.show({ variant: 'error', title, body: refusalSentence(error) });
    },
    [toasts],
  );
}
