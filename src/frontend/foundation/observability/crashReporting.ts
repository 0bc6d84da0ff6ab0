import {
  init,
  makeFetchTransport,
  reportingObserverIntegration,
  setTags,
  setUser,
  startInactiveSpan,
  startSpan,
  suppressTracing,
} from '@sentry/react';
import { buildValues } from '../../../shared/build-values';
import { keepRepeatedMessages } from '../../../shared/crash-integrations';
import { buildCrashReportOptions } from '../../../shared/crash-report-options';
import { filterCrashBreadcrumb, sanitizeCrashEvent } from '../../../shared/redaction';
import { buildRelease } from '../../../shared/release-channel';
import { pageConfig, rendererBuildId } from '../config';
import { installGlobalErrorHandlers } from './globalErrors';
import { rendererLog } from './log';

/**
 * Starts the crash-report client in an installed program whose build has an address for it. Everywhere else
 * it stays off, and later calls do nothing.
 */
export async function initRendererCrashReporting(): Promise<void> {
  const { enabled, ...options } = buildCrashReportOptions({
    channel: pageConfig.channel,
    isPackaged: await isPackaged(),
    dsn: buildValues.crashReportDsn,
    release: buildRelease,
  });
  if (!enabled) return;
  init({
    ...options,
    integrations: (defaults) => [
      ...defaults.map(keepRepeatedMessages),
      reportingObserverIntegration({ types: ['crash', 'intervention'] }),
    ],
    // By default the client takes `fetch` from a temporary frame that no longer exists at the first report.
    transport: (transportOptions) => makeFetchTransport(transportOptions, (...request) => fetch(...request)),
    beforeSend: sanitizeCrashEvent,
    beforeSendTransaction: sanitizeCrashEvent,
    beforeBreadcrumb: filterCrashBreadcrumb,
  });
}

async function isPackaged(): Promise<boolean> {
  try {
    return (await window.observability.getDebugInfo()).packaged === true;
  } catch {
    return false; // a failing main process must not stop the page
  }
}

/** Captures unhandled errors, and adds the build and installation ids to logs and crash reports. */
export function initObservabilityContext(): void {
  installGlobalErrorHandlers();
  setUser(null);
  setTags({ build_id: rendererBuildId, channel: pageConfig.channel, platform: navigator.platform });
  // Not awaited; the values above stay until it resolves, or if it fails.
  adoptDebugInfo().catch(() => {});
}

async function adoptDebugInfo(): Promise<void> {
  const info = await window.observability.getDebugInfo();
  const orgIdHash = info.orgIdHash === 'unknown' ? undefined : info.orgIdHash;
  rendererLog.setContext({ channel: pageConfig.channel, orgIdHash });
  setUser({ id: info.installationId });
  setTags({
    app_version: info.appVersion,
    build_id: info.buildId,
    channel: info.channel,
    platform: info.platform,
    arch: info.arch,
  });
}

/** Runs a step inside a span of the crash-report service's traces. */
export function traceStep<Result>(name: string, op: string, step: () => Promise<Result>): Promise<Result> {
  return startSpan({ name, op }, step);
}

/** Measures the time from now to the next frame. */
export function traceFirstRender(): void {
  const span = startInactiveSpan({ name: 'renderer_first_render', op: 'ui.render' });
  requestAnimationFrame(() => span.end());
}

/** Runs a request that carries a secret, without recording it in any trace. */
export function withoutTracing<Result>(request: () => Result): Result {
  return suppressTracing(request);
}
