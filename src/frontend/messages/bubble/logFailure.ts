import { rendererLog } from '../../foundation/observability';

/** Returns a handler that logs a failure by its name only: its text may quote a message. */
export const logFailure =
  (line: string) =>
  (error: unknown): void =>
    rendererLog.error(line, { errorName: error instanceof Error ? error.name : 'UnknownError' });
