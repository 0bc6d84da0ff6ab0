import { useContext } from 'react';
import { logFailure } from '../../foundation/observability';
import { ToastContext } from '../../foundation/ui';
import { refusalSentence } from '../../telegram/data';

/** Lets a request run on after its menu or dialog has closed; its failure is logged as `event` and shown as a toast. */
export function useDetachedRequest(): (event: string, request: Promise<unknown>) => void {
  const toasts = useContext(ToastContext);
  return (event, request) => {
    request.catch((error) => {
      logFailure(event, error);
      toasts?.show({ variant: 'error', title: event.replace(/:$/, ''), body: refusalSentence(error) });
    });
  };
}
