import type { ShellApp, Undo } from '../../platform/shell';
import { describeUnhandledError } from '../../shared/error-text';
import type { StructuredLogger } from '../../shared/log-record';

/**
 * Logs uncaught errors, and processes of the program that have gone. It only logs: the main process goes on after
 * an uncaught error, since ending it would end the user's work too.
 */
export function installCrashHooks(app: Pick<ShellApp, 'on'>, logger: StructuredLogger): Undo {
  const onException = (error: unknown) =>
    logger.error('main.unhandled_exception', { error: describeUnhandledError(error) });
  const onRejection = (reason: unknown) =>
    logger.error('main.unhandled_rejection', { reason: describeUnhandledError(reason) });
  process.on('uncaughtException', onException);
  process.on('unhandledRejection', onRejection);
  const stops = [
    app.on('renderer-gone', ({ contents, reason, exitCode }) =>
      logger.error('renderer.process_gone', {
        reason,
        exitCode,
        webContentsId: contents.id,
        url: contents.url(),
      }),
    ),
    app.on('child-gone', ({ type, reason, exitCode, name, serviceName }) =>
      logger.error('child.process_gone', { type, reason, exitCode, name, serviceName }),
    ),
  ];
  return () => {
    process.off('uncaughtException', onException);
    process.off('unhandledRejection', onRejection);
    for (const stop of stops) stop();
  };
}
