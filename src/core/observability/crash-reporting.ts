import { type CrashReportOptions, filterCrashBreadcrumb, sanitizeCrashEvent } from '../../shared/redaction';

/** What the program tells the crash-report service; without a configured address nobody listens. */
export interface CrashReporter {
  setTags(tags: Record<string, string>): void;
  setUser(id: string): void;
  addBreadcrumb(message: string, data: Record<string, unknown>): void;
  captureWarning(message: string, fingerprint: string[], extra: Record<string, unknown>): void;
  /** Runs the work inside a tracing span. */
  span<T>(name: string, op: string, work: () => T): T;
  /** Starts a span that ends when the answer is called. */
  startSpan(name: string, op: string): () => void;
  setMeasurement(name: string, value: number, unit: 'megabyte' | 'millisecond'): void;
  lastEventId(): string | undefined;
}

export const silentCrashReporter: CrashReporter = {
  setTags() {},
  setUser() {},
  addBreadcrumb() {},
  captureWarning() {},
  span: (_name, _op, work) => work(),
  startSpan: () => () => {},
  setMeasurement() {},
  lastEventId: () => undefined,
};

/** Starts the service's client when the options say so; every event and breadcrumb passes the scrubber. */
export async function startCrashReporting(options: CrashReportOptions): Promise<CrashReporter> {
  if (!options.enabled) return silentCrashReporter;
  const sentry = await import('@sentry/node'); // loaded only where it is used: it costs start-up time
  const { enabled: _enabled, ...clientOptions } = options;
  sentry.init({
    ...clientOptions,
    beforeSend: sanitizeCrashEvent,
    beforeSendTransaction: sanitizeCrashEvent,
    beforeBreadcrumb: filterCrashBreadcrumb,
  });
  return {
    setTags: (tags) => sentry.setTags(tags),
    setUser: (id) => sentry.setUser({ id }),
    addBreadcrumb: (message, data) =>
      sentry.addBreadcrumb({ category: 'health', level: 'info', message, data }),
    captureWarning: (message, fingerprint, extra) =>
      void sentry.captureMessage(message, { level: 'warning', fingerprint, extra }),
    span: (name, op, work) => sentry.startSpan({ name, op }, work),
    startSpan: (name, op) => {
      const span = sentry.startInactiveSpan({ name, op });
      return () => span.end();
    },
    setMeasurement: (name, value, unit) => sentry.setMeasurement(name, value, unit),
    lastEventId: () => sentry.lastEventId(),
  };
}
