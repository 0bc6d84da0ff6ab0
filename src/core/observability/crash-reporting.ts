import { keepRepeatedMessages } from '../../shared/crash-integrations';
import type { CrashReportOptions } from '../../shared/crash-report-options';
import { filterCrashBreadcrumb, sanitizeCrashEvent } from '../../shared/redaction';

interface Breadcrumb {
  category: string;
  level: 'info' | 'warning';
  message: string;
  data?: Record<string, unknown>;
}

interface MessageDetails {
  fingerprint?: string[];
  tags?: Record<string, string | boolean>;
  extra?: Record<string, unknown>;
}

/** Sends reports to the crash-report service; without a configured address it does nothing. */
export interface CrashReporter {
  setTags(tags: Record<string, string>): void;
  setUser(id: string): void;
  addBreadcrumb(breadcrumb: Breadcrumb): void;
  /** Sends a message of the level "warning". */
  captureMessage(message: string, details: MessageDetails): void;
  captureException(error: unknown, tags: Record<string, string>): void;
  /** Runs the work inside a timed span. */
  span<T>(name: string, op: string, work: () => T): T;
  /** Starts a span that ends when the returned function is called. */
  startSpan(name: string, op: string): () => void;
  setMeasurement(name: string, value: number, unit: 'megabyte' | 'millisecond'): void;
  lastEventId(): string | undefined;
}

export const silentCrashReporter: CrashReporter = {
  setTags() {},
  setUser() {},
  addBreadcrumb() {},
  captureMessage() {},
  captureException() {},
  span: (_name, _op, work) => work(),
  startSpan: () => () => {},
  setMeasurement() {},
  lastEventId: () => undefined,
};

/** Starts the service's client when the options say so; every event and breadcrumb passes the scrubber. */
export async function startCrashReporting(options: CrashReportOptions): Promise<CrashReporter> {
  const { enabled, ...clientOptions } = options;
  if (!enabled) return silentCrashReporter;
  const sentry = await import('@sentry/node'); // loaded only where it is used: it costs start-up time
  sentry.init({
    ...clientOptions,
    // Otherwise every request, also one for a quick link's icon, would carry the address's key and the run's
    // trace id.
    tracePropagationTargets: [],
    integrations: (defaults) =>
      // Traces of parsing our own queries would be most of what is sent.
      defaults.filter(({ name }) => name !== 'Graphql').map(keepRepeatedMessages),
    beforeSend: sanitizeCrashEvent,
    beforeSendTransaction: sanitizeCrashEvent,
    beforeBreadcrumb: filterCrashBreadcrumb,
  });
  return {
    setTags: (tags) => sentry.setTags(tags),
    setUser: (id) => sentry.setUser({ id }),
    addBreadcrumb: (breadcrumb) => sentry.addBreadcrumb(breadcrumb),
    captureMessage: (message, details) =>
      void sentry.captureMessage(message, { level: 'warning', ...details }),
    captureException: (error, tags) => void sentry.captureException(error, { tags }),
    span: (name, op, work) => sentry.startSpan({ name, op }, work),
    startSpan: (name, op) => {
      const span = sentry.startInactiveSpan({ name, op });
      return () => span.end();
    },
    setMeasurement: (name, value, unit) => sentry.setMeasurement(name, value, unit),
    lastEventId: () => sentry.lastEventId(),
  };
}
