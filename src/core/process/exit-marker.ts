import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { writeFileAtomicSync } from '../../platform/files';
import type { ShellApp } from '../../platform/shell';
import { type Clock, systemClock } from '../../shared/concurrency';
import type { StructuredLogger } from '../../shared/log-record';
import { isRecord } from '../../shared/records';

/** What a run leaves behind for the next one; times in ms since the epoch. */
interface ExitMarker {
  bootId: string;
  startedAt: number;
  cleanExit: boolean;
  exitedAt?: number;
}

export interface ExitMarkerOptions {
  profileFolder: string;
  app: Pick<ShellApp, 'systemMemory'>;
  logger: StructuredLogger;
  clock?: Pick<Clock, 'now'>;
}

/** Tells the next start whether this run ended as it should: the marker says "unclean" until the program quits. */
export class ExitMarkerFile {
  private readonly path: string;
  private readonly clock: Pick<Clock, 'now'>;
  /** This run's marker; absent in a run that only serves the installer. */
  private current: ExitMarker | null = null;

  constructor(private readonly options: ExitMarkerOptions) {
    this.path = join(options.profileFolder, 'last-exit.json');
    this.clock = options.clock ?? systemClock;
  }

  /** Logs how the previous run ended, and marks this one as running. */
  recordPreviousExit(): void {
    const { logger } = this.options;
    this.logPreviousExit(this.read());
    this.current = { bootId: logger.bootId, startedAt: this.clock.now(), cleanExit: false };
    this.write(this.current);
    this.logSystemMemory();
  }

  /** Notes that this run has ended as it should. */
  writeCleanExitMarker(): void {
    if (this.current) this.write({ ...this.current, cleanExit: true, exitedAt: this.clock.now() });
  }

  private logPreviousExit(marker: ExitMarker | null): void {
    const { logger } = this.options;
    if (!marker) {
      logger.info('app.previous_exit', { outcome: 'unknown', reason: 'no-marker' });
      return;
    }
    const { bootId, startedAt, cleanExit, exitedAt } = marker;
    const endedAt = (cleanExit ? exitedAt : undefined) ?? this.clock.now();
    logger[cleanExit ? 'info' : 'warn']('app.previous_exit', {
      outcome: cleanExit ? 'clean' : 'unclean',
      previous_boot_id: bootId,
      session_duration_ms: Math.max(0, endedAt - startedAt),
    });
  }

  private logSystemMemory(): void {
    const inMb = (kilobytes = 0) => Math.round(kilobytes / 1024);
    try {
      const { total, free, swapTotal, swapFree } = this.options.app.systemMemory();
      this.options.logger.info('app.system_memory', {
        total_mb: inMb(total),
        free_mb: inMb(free),
        swap_total_mb: inMb(swapTotal),
        swap_free_mb: inMb(swapFree),
      });
    } catch {
      // the figures only help in reading the log
    }
  }

  private read(): ExitMarker | null {
    try {
      const marker: unknown = JSON.parse(readFileSync(this.path, 'utf8'));
      return isExitMarker(marker) ? marker : null;
    } catch {
      return null; // a first start, or a damaged file: either way nothing is known
    }
  }

  private write(marker: ExitMarker): void {
    try {
      writeFileAtomicSync(this.path, JSON.stringify(marker));
    } catch {
      // the next start will not know how this run ended, and says so
    }
  }
}

function isExitMarker(value: unknown): value is ExitMarker {
  if (!isRecord(value)) return false;
  const { bootId, startedAt, cleanExit, exitedAt } = value;
  return (
    typeof bootId === 'string' &&
    Number.isFinite(startedAt) &&
    typeof cleanExit === 'boolean' &&
    (exitedAt === undefined || Number.isFinite(exitedAt))
  );
}
