import { describeUnhandledError } from '../../../shared/error-text';
import { rendererLog } from './log';

let areHandlersInstalled = false;

/** Logs every uncaught error and unhandled rejection. Only the first call installs the handlers. */
export function installGlobalErrorHandlers(): void {
  if (areHandlersInstalled) return;
  areHandlersInstalled = true;
  window.addEventListener('error', ({ message, filename, lineno, colno, error }) => {
    // Not a failure: the browser delivers the remaining notifications in the next frame.
    if (message?.startsWith('ResizeObserver loop')) return;
    rendererLog.error('renderer.unhandled_error', {
      message,
      filename,
      line: lineno,
      column: colno,
      error: describeUnhandledError(error),
    });
  });
  window.addEventListener('unhandledrejection', ({ reason }) => {
    rendererLog.error('renderer.unhandled_rejection', { reason: describeUnhandledError(reason) });
  });
}
