import { captureException, flush, startNewTrace } from '@sentry/react';
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import type { LogRecord } from '../../../shared/log-record';
import {
  CrashScreen,
  collectHealthCounters,
  initObservabilityContext,
  initRendererCrashReporting,
  installGlobalErrorHandlers,
  registerHealthCounter,
  startRendererHealthBeacon,
  traceStep,
} from '.';

vi.mock('../../../shared/build-values', async (importOriginal) => {
  const { buildValues } = await importOriginal<typeof import('../../../shared/build-values')>();
  return { buildValues: { ...buildValues, crashReportDsn: 'https://key@crash.example/1' } };
});

const debugInfo = {
  packaged: true,
  appVersion: '1.0.2',
  buildId: 'main-build',
  channel: 'beta',
  platform: 'linux',
  arch: 'x64',
  installationId: '123e4567-e89b-12d3-a456-426614174000',
  orgIdHash: 'unknown',
};

let logged: LogRecord[];
let heartbeats: Record<string, unknown>[];
let sentToCrashService: string;

beforeAll(async () => {
  vi.stubGlobal('observability', {
    log: async ({ line }: { line: string }) => logged.push(JSON.parse(line)) > 0,
    getDebugInfo: async () => debugInfo,
    heartbeat: async (heartbeat: Record<string, unknown>) => heartbeats.push(heartbeat) > 0,
  });
  vi.stubGlobal('fetch', async (_url: string, { body }: { body: string }) => {
    sentToCrashService += body;
    return new Response('{}');
  });
  await initRendererCrashReporting();
});
beforeEach(() => {
  logged = [];
  heartbeats = [];
  sentToCrashService = '';
});
afterEach(() => vi.useRealTimers());

it('logs each unhandled error once, scrubbed, however often the handlers are installed', () => {
  installGlobalErrorHandlers();
  installGlobalErrorHandlers();
  const error = new TypeError('by @ann_lee');
  window.dispatchEvent(new ErrorEvent('error', { error, message: error.message, lineno: 3 }));
  expect(logged).toMatchObject([
    {
      level: 'error',
      process: 'renderer',
      app_version: 'renderer',
      message: 'renderer.unhandled_error',
      details: [{ line: 3, error: { name: 'TypeError', message: 'by [REDACTED]' } }],
    },
  ]);
});

describe('health', () => {
  it('counts only what can be read', () => {
    const readers: Record<string, () => unknown> = {
      whole: () => 2.5,
      negative: () => -1,
      none: () => Number.NaN,
      text: () => '7',
      broken: () => {
        throw new Error('gone');
      },
    };
    const removals = Object.entries(readers).map(([name, read]) =>
      registerHealthCounter(name, read as () => number),
    );
    expect(collectHealthCounters()).toEqual({ whole: 3 });

    registerHealthCounter('whole', () => 9);
    for (const remove of removals) remove();
    expect(collectHealthCounters()).toEqual({ whole: 9 });
  });

  it('beats every minute and warns once each time the memory runs short', async () => {
    vi.useFakeTimers();
    const heap = { usedJSHeapSize: 0, totalJSHeapSize: 0, jsHeapSizeLimit: 100 * 1024 * 1024 };
    Object.assign(performance, { memory: heap }); // as in Chromium
    const stop = startRendererHealthBeacon();
    const warnings = () => sentToCrashService.split('"fingerprint":["renderer-memory-pressure"]').length - 1;

    const warningsAt: [ratio: number, total: number][] = [
      [0.75, 1],
      [0.9, 1],
      [0.7, 1],
      [0.75, 1],
      [0.59, 1],
      [0.75, 2],
    ];
    for (const [ratio, total] of warningsAt) {
      heap.usedJSHeapSize = ratio * heap.jsHeapSizeLimit;
      await vi.advanceTimersByTimeAsync(60_000);
      expect(warnings(), `after ${ratio}`).toBe(total);
    }
    stop();
    await vi.advanceTimersByTimeAsync(120_000);
    expect(heartbeats).toHaveLength(warningsAt.length);
    expect(heartbeats[0]).toMatchObject({ online: true, driftMs: 0, jsHeapUsedMb: 75, jsHeapLimitMb: 100 });
  });
});

it('sends errors and traces to the crash-report service only through the scrubber', async () => {
  vi.spyOn(Math, 'random').mockReturnValue(0); // every trace is sampled
  initObservabilityContext();
  await Promise.resolve(); // the debug information arrives
  captureException(new Error('no reply from @ann_lee'));
  await startNewTrace(() => traceStep('open chat of @ann_lee', 'test.step', async () => {}));
  await flush();

  expect(sentToCrashService).toContain('no reply from [REDACTED]');
  expect(sentToCrashService).toContain('open chat of [REDACTED]');
  expect(sentToCrashService).not.toContain('ann_lee');
  expect(sentToCrashService).not.toContain('"infer_ip":"auto"');
  expect(sentToCrashService).toContain(debugInfo.installationId);
});

it('offers a reload and the support information after a crash', async () => {
  const user = userEvent.setup();
  const onReload = vi.fn();
  const onCopy = vi.fn().mockRejectedValueOnce(new Error('no clipboard')).mockResolvedValue('text');
  render(<CrashScreen onReload={onReload} onCopySupportInformation={onCopy} />);
  expect(screen.getByRole('main', { name: 'Zulvo ran into a problem' })).toBeTruthy();

  const status = screen.getByRole('status');
  await user.click(screen.getByRole('button', { name: 'Copy support information' }));
  expect(status.textContent).toBe('Could not copy support information. Please try again.');
  await user.click(screen.getByRole('button', { name: 'Copy support information' }));
  expect(status.textContent).toBe('Support information copied. Share it when contacting support.');
  await user.click(screen.getByRole('button', { name: 'Reload window' }));
  expect(onReload).toHaveBeenCalledOnce();
});
