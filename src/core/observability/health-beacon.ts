/*
 * Takes a health reading at a fixed interval and sends it to the log and to the crash reporter.
 * Each timer callback schedules the next one and then runs a tick, which joins the process metrics
 * with the shared observability state that other code keeps up to date. The page's memory then
 * passes a check with two thresholds, so that one long period of pressure gives a single warning.
 */
import type { DesktopShell } from '../../platform/shell';
import type { Clock } from '../../shared/concurrency';
import type { StructuredLogger } from '../../shared/log-record';
import { redactValue } from '../../shared/redaction';
import type { CrashReporter } from './crash-reporting';
import type { ObservabilityState } from './main-observability';

const PACKAGED_INTERVAL_MS = 60_000;
const DEVELOPMENT_INTERVAL_MS = 180_000;
/** Private memory of the page's processes at which the warning fires, and below which it may fire again. */
const PRESSURE_MB = 1_536;
/**
 * About 80 % of the warning threshold. The gap keeps a value that hovers around the limit from
 * warning repeatedly: 1,600 warns, 1,400 changes nothing, 1,200 re-arms, and 1,550 warns again.
 */
const REARM_MB = 1_229;

const bytesToMb = (bytes: number) => Math.round(bytes / 1_048_576);
const kbToMb = (kb: number) => Math.round(kb / 1_024);
/**
 * Reports -1 for a figure that is not a number, so that "unknown" stays distinct from a real 0.
 */
const known = (value: unknown) => (typeof value === 'number' ? value : -1);

interface BeaconServices {
  shell: DesktopShell;
  logger: StructuredLogger;
  crashReporter: CrashReporter;
  clock: Clock;
}

/** Logs the program's memory, connections and delays at a steady pace, and warns when the page's memory grows large. */
export class HealthBeacon {
  private readonly intervalMs: number;
  private cancelTimer: (() => void) | null = null;
  /**
   * The time from which the next delay is measured: the start of the beacon, later the previous
   * tick.
   */
  private previousTickMs = 0;
  private underPressure = false;

  constructor(
    private readonly state: ObservabilityState,
    private readonly services: BeaconServices,
  ) {
    this.intervalMs = services.shell.app.isPackaged ? PACKAGED_INTERVAL_MS : DEVELOPMENT_INTERVAL_MS;
  }

  /**
   * Does nothing while the beacon runs. After a stop it takes a new base time, so the pause is not
   * counted as lag.
   */
  start(): void {
    if (this.cancelTimer) return;
    this.previousTickMs = this.services.clock.now();
    this.scheduleNext();
  }

  /**
   * Cancels the pending timer only; a tick that is already waiting for its metrics still finishes
   * and logs.
   */
  stop(): void {
    this.cancelTimer?.();
    this.cancelTimer = null;
  }

  private scheduleNext(): void {
    this.cancelTimer = this.services.clock.after(this.intervalMs, () => {
      // Scheduled before the tick runs, so that a slow or failing reading cannot break the chain
      // of timers.
      this.scheduleNext();
      this.tick().catch((error) => this.services.logger.warn('health beacon failed', error));
    });
  }

  private async tick(): Promise<void> {
    const { clock, crashReporter, logger, shell } = this.services;
    const now = clock.now();
    // How much later than planned the timer fired. With an interval of 60,000 ms, a tick 60,250 ms
    // after the last gives 250; an early one gives 0.
    const lagMs = Math.max(0, now - this.previousTickMs - this.intervalMs);
    this.previousTickMs = now;

    const memory = process.memoryUsage();
    const metrics = await shell.app.processMetrics();
    const renderers = metrics.filter(({ type }) => type === 'renderer');
    // Sums before rounding: three renderers of 1,500 KB give 4 MB, whereas rounding each first
    // would give 3.
    const rendererPrivateMb = kbToMb(renderers.reduce((sum, { privateKb }) => sum + privateKb, 0));
    const mainPrivateKb = metrics.find(({ type }) => type === 'main')?.privateKb ?? 0;
    // Without a heartbeat of the page its three figures are logged as -1.
    const heartbeat = this.state.rendererHeartbeatData ?? {};
    const { lastSyncAtMs } = this.state;
    const figures = redactValue({
      rss_mb: bytesToMb(memory.rss),
      heap_used_mb: bytesToMb(memory.heapUsed),
      private_mb: kbToMb(mainPrivateKb),
      shared_mb: Math.max(0, bytesToMb(memory.rss) - kbToMb(mainPrivateKb)),
      renderer_private_mb: rendererPrivateMb,
      renderer_count: renderers.length,
      renderer_js_heap_used_mb: known(heartbeat.jsHeapUsedMb),
      renderer_js_heap_limit_mb: known(heartbeat.jsHeapLimitMb),
      renderer_dom_nodes: known(heartbeat.domNodeCount),
      event_loop_lag_ms: lagMs,
      online: this.state.online,
      sync_status: this.state.syncStatus,
      websocket_connected: this.state.websocketConnected,
      tdlib_connected: this.state.tdlibConnected,
      backlog_count: known(this.state.backlogCount),
      last_sync_age_s: lastSyncAtMs === undefined ? -1 : Math.round((now - lastSyncAtMs) / 1_000),
    }) as Record<string, unknown> & { rss_mb: number; heap_used_mb: number };
    logger.info('health.beacon', { event: 'health.beacon', ...figures });

    // A measurement belongs to the span that is active when it is set, so these calls have to stay
    // inside the callback.
    crashReporter.span('health_beacon', 'health', () => {
      crashReporter.setMeasurement('rss_mb', figures.rss_mb, 'megabyte');
      crashReporter.setMeasurement('heap_used_mb', figures.heap_used_mb, 'megabyte');
      crashReporter.setMeasurement('renderer_private_mb', rendererPrivateMb, 'megabyte');
      crashReporter.setMeasurement('event_loop_lag_ms', lagMs, 'millisecond');
      crashReporter.addBreadcrumb({
        category: 'health',
        level: 'info',
        message: 'main health beacon',
        data: figures,
      });
      // Comes after the breadcrumb, so that a pressure report carries the figures of this same
      // tick.
      this.watchPressure(rendererPrivateMb, renderers.length, figures.rss_mb);
    });
  }

  private watchPressure(rendererPrivateMb: number, rendererCount: number, rssMb: number): void {
    // The flag is set before anything is sent, and later ticks stay silent until memory has
    // dropped below `REARM_MB`.
    if (rendererPrivateMb >= PRESSURE_MB && !this.underPressure) {
      this.underPressure = true;
      this.services.logger.warn('health.memory_pressure', {
        event: 'health.memory_pressure',
        renderer_private_mb: rendererPrivateMb,
        renderer_count: rendererCount,
        rss_mb: rssMb,
      });
      this.services.crashReporter.captureMessage('Renderer private memory pressure', {
        fingerprint: ['renderer-memory-pressure'],
        extra: { rendererPrivateMb, rendererCount },
      });
    } else if (rendererPrivateMb < REARM_MB) {
      this.underPressure = false;
    }
  }
}
