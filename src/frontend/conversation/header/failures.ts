import { useContext } from 'react';
import { errorMessage, errorName } from '../../../shared/error-text';
import { rendererLog } from '../../foundation/observability';
import { ToastContext } from '../../foundation/ui';

export function logFailure(event: string, error: unknown): void {
  rendererLog.error(event, { errorName: errorName(error) });
}

/** Lets a request run on after its menu or dialog has closed; its failure is logged as `event` and shown as a toast. */
export function useDetachedRequest(): (event: string, request: Promise<unknown>) => void {
  const toasts = useContext(ToastContext);
  return (event, request) => {
    request.catch((error) => {
      logFailure(event, error);
      toasts?.show({ variant: 'error', title: event.replace(/:$/, ''), body: errorMessage(error) });
    });
  };
}
