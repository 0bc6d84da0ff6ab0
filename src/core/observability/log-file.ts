import {
  closeSync,
  existsSync,
  fstatSync,
  mkdirSync,
  openSync,
  renameSync,
  rmSync,
  writeSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { type LogLevel, logLevels } from '../../shared/log-record';

const MAX_FILE_BYTES = 5_242_880;
const ARCHIVES = 5;

export function mainLogPath(profileFolder: string): string {
  return join(profileFolder, 'logs', 'main.log');
}

export function fileLogLevel(isPackaged: boolean): LogLevel {
  return isPackaged ? 'info' : 'debug';
}

/**
 * The log file with its archives `main.1.log` (newest) to `main.5.log`. Lines are written at once, so that the
 * last ones before a crash are there; a disk that refuses them never disturbs the caller.
 */
export class LogFile {
  private descriptor: number | null = null;
  private size = 0;

  constructor(
    readonly path: string,
    private readonly level: LogLevel,
  ) {
    mkdirSync(dirname(path), { recursive: true });
  }

  write(level: LogLevel, record: string): void {
    if (logLevels.indexOf(level) < logLevels.indexOf(this.level)) return;
    try {
      this.descriptor ??= this.open();
      const line = Buffer.from(`[${new Date().toISOString()}] [${level}] ${record}\n`);
      writeSync(this.descriptor, line);
      this.size += line.length;
      if (this.size > MAX_FILE_BYTES) this.rotate();
    } catch {
      this.close(); // the next line tries again with a new file
    }
  }

  close(): void {
    if (this.descriptor === null) return;
    try {
      closeSync(this.descriptor);
    } catch {
      // nothing more can be done for it
    }
    this.descriptor = null;
  }

  private open(): number {
    const descriptor = openSync(this.path, 'a', 0o600);
    this.size = fstatSync(descriptor).size;
    return descriptor;
  }

  private rotate(): void {
    this.close();
    rotateLogArchives(this.path, ARCHIVES);
    renameSync(this.path, archivePath(this.path, 1));
  }
}

/** Moves every archive one place on, so that the first place is free. */
export function rotateLogArchives(activePath: string, count: number): void {
  for (let place = count - 1; place >= 1; place--) {
    if (!existsSync(archivePath(activePath, place))) continue;
    if (place === count - 1) rmSync(archivePath(activePath, count), { force: true });
    renameSync(archivePath(activePath, place), archivePath(activePath, place + 1));
  }
}

const archivePath = (activePath: string, place: number) => activePath.replace(/\.log$/, `.${place}.log`);
