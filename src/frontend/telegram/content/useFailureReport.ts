import { useCallback, useContext } from 'react';
import { logFailure } from '../../foundation/observability';
import { ToastContext } from '../../foundation/ui';
import { refusalSentence } from '../data';

/** Makes the handler of one kind of failure: `logLine` is for the log, `title` for the user. */
export type ReportFailure = (logLine: string, title: string) => (error: unknown) => void;

/** Reports failed changes as toasts, which outlive the menu, dialog or panel that started the change. */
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
