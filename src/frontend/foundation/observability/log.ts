import { createStructuredLogger } from '../../../shared/log-record';
import { pageConfig, rendererBuildId } from '../config';

/**
 * The page's one logger; its records end in the main process's log file.
 *
 * Code that reports a failure logs a short message and the field `errorName` only: a failure's own message
 * may hold what people wrote.
 */
export const rendererLog = createStructuredLogger({
  appVersion: 'renderer',
  buildId: rendererBuildId,
  process: 'renderer',
  sink(level, line) {
    // Without a bridge the record is dropped; a refused or undeliverable one has nowhere else to go.
    window.observability?.log({ level, line }).catch(() => {});
  },
});

rendererLog.setContext({ channel: pageConfig.channel });
