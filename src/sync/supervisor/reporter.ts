/** What the sync engine reports to the crash-report service. */
export interface SyncReporter {
  addBreadcrumb(breadcrumb: {
    category: string;
    level: 'info' | 'warning';
    message: string;
    data?: Record<string, unknown>;
  }): void;
  /** Sends a message of the level "warning". */
  captureMessage(
    message: string,
    details: {
      fingerprint?: string[];
      tags?: Record<string, string | boolean>;
      extra?: Record<string, unknown>;
    },
  ): void;
  captureException(error: unknown, tags: Record<string, string>): void;
  /** Runs the work inside a timed span. */
  span<T>(name: string, op: string, work: () => Promise<T>): Promise<T>;
}

export const silentReporter: SyncReporter = {
  addBreadcrumb() {},
  captureMessage() {},
  captureException() {},
  span: (_name, _op, work) => work(),
};
