import { errorName } from '../../../shared/error-text';
import { createStructuredLogger } from '../../../shared/log-record';
import { pageConfig, rendererBuildId } from '../config';

/** The page's one logger; its records are written to the main process's log file. */
export const rendererLog = createStructuredLogger({
  appVersion: 'renderer',
  buildId: rendererBuildId,
  process: 'renderer',
  sink(level, line) {
    // Without a bridge the record is dropped; a failure to log can't be logged.
    window.observability?.log({ level, line }).catch(() => {});
  },
});

rendererLog.setContext({ channel: pageConfig.channel });

/** Logs only the error's name, as its message may contain users' texts. The unstored console gets all. */
export function logFailure(text: string, error: unknown): void {
  console.error(text, error);
  rendererLog.error(text, { errorName: errorName(error) });
}

/** `logFailure` as a handler, for `catch` and `onError`. */
export function logFailureAs(text: string): (error: unknown) => void {
  return (error) => logFailure(text, error);
}

/** Runs the work; a failure is logged and rethrown. */
export async function logged<Result>(text: string, work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    logFailure(text, error);
    throw error;
  }
}
