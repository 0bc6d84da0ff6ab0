/*
 * Joins the log file, the structured logger, the health beacon and the crash reporter of the main
 * process around one mutable state object. Setters and sync events write into that state, and the
 * beacon holds the same object. Debug information and diagnostics are put together from it on
 * demand, so they show the values of the moment they are asked for. Records reach the disk by two
 * ways, through the logger's sink or already serialised from the page, and both end in the same
 * log file. The constructor's order matters, since each part is handed to the next.
 */
import { readdirSync, statSync } from 'node:fs';
import { EOL, release as osRelease } from 'node:os';
import { basename, dirname, join } from 'node:path';
import type { DesktopShell } from '../../platform/shell';
import { type Clock, systemClock } from '../../shared/concurrency';
import type { DebugInfo } from '../../shared/debug-info';
import type { SyncStateEvent } from '../../shared/events';
import {
  createStructuredLogger,
  deriveAppVersion,
  deriveBuildId,
  isLogLevel,
  type StructuredLogger,
  validateSerializedLogLine,
} from '../../shared/log-record';
import { isRecord } from '../../shared/records';
import { hashIdentifier, redactValue } from '../../shared/redaction';
import type { ReleaseChannel } from '../../shared/release-channel';
import type { CrashReporter } from './crash-reporting';
import { exportDiagnosticsZip } from './diagnostics-archive';
import { HealthBeacon } from './health-beacon';
import { fileLogLevel, LogFile, mainLogPath } from './log-file';

/** A heartbeat of the page younger than this counts as fresh. */
const FRESH_HEARTBEAT_MS = 180_000;

/** The lines of the debug information text, in order. */
const debugInfoLines: Array<[label: string, field: keyof DebugInfo]> = [
  ['App Version', 'appVersion'],
  ['Build ID', 'buildId'],
  ['Boot ID', 'bootId'],
  ['Channel', 'channel'],
  ['Platform', 'platform'],
  ['OS Version', 'osVersion'],
  ['Arch', 'arch'],
  ['Packaged', 'packaged'],
  ['Sync Status', 'syncStatus'],
  ['Last Sync', 'lastSyncAt'],
  ['Sync Error', 'syncErrorCode'],
  ['Websocket Connected', 'websocketConnected'],
  ['TDLib Connected', 'tdlibConnected'],
  ['Backlog Count', 'backlogCount'],
  ['Installation ID', 'installationId'],
  ['Org Hash', 'orgIdHash'],
  ['Sentry Last Event ID', 'sentryLastEventId'],
];

/**
 * A snapshot: the names and sizes are those of the moment of listing, and a later rotation can
 * move a file to another name.
 */
export interface LogFileListing {
  directory: string;
  activeLogPath: string;
  /** Newest first. */
  files: Array<{ name: string; path: string; size: number; mtimeMs: number }>;
}

/** What the process knows of its own state. */
export interface ObservabilityState {
  /**
   * Stays 'unknown' until a sync event brings a status.
   */
  syncStatus: string;
  /**
   * Milliseconds since the epoch; absent until a sync event brings a number, and kept when later
   * events bring none.
   */
  lastSyncAtMs?: number;
  /**
   * Describes the latest sync event only, so an event without a code clears it.
   */
  syncErrorCode?: string;
  websocketConnected: boolean;
  tdlibConnected: boolean;
  /**
   * Starts as true and changes only when a heartbeat of the page carries a boolean.
   */
  online: boolean;
  backlogCount?: number;
  orgIdHash?: string;
  /**
   * When the heartbeat arrived by this process's clock, not a time that the page gave.
   */
  lastRendererHeartbeat?: number;
  /**
   * The scrubbed copy of the heartbeat, or an empty object if scrubbing gave no record.
   */
  rendererHeartbeatData?: Record<string, unknown>;
}

export interface MainObservabilityOptions {
  /**
   * Source of the version, platform, clipboard and folder opener, so that a scripted shell can
   * stand in for the real one.
   */
  shell: DesktopShell;
  profileFolder: string;
  channel: ReleaseChannel;
  /** The version, a plus sign and the build's commit. */
  release: string;
  commit: string;
  /**
   * Serves as the user of the crash reporter and appears as it is in the debug information.
   */
  installationId: string;
  crashReporter: CrashReporter;
  clock?: Clock;
}

/** The log, the health figures and the diagnostics of the main process. */
export class MainObservability {
  readonly appVersion: string;
  readonly buildId: string;
  readonly logger: StructuredLogger;
  readonly crashReporter: CrashReporter;
  /**
   * Handed to the beacon by reference, so it must be changed in place; a new object here would
   * leave the beacon with the old one.
   */
  readonly state: ObservabilityState = {
    syncStatus: 'unknown',
    websocketConnected: false,
    tdlibConnected: false,
    online: true,
  };
  private readonly file: LogFile;
  private readonly beacon: HealthBeacon;
  private readonly clock: Clock;

  constructor(private readonly options: MainObservabilityOptions) {
    const {
      shell,
      profileFolder,
      commit,
      release,
      installationId,
      crashReporter,
      clock = systemClock,
    } = options;
    const { isPackaged, version } = shell.app;
    this.clock = clock;
    this.crashReporter = crashReporter;
    // Must come before the build ID, which is derived from it and the release.
    this.appVersion = deriveAppVersion(version, isPackaged, commit);
    // For example, release 1.0.2+0123456789abcdef… with app version 1.0.2 gives the build ID
    // 0123456789ab.
    this.buildId = deriveBuildId(release, this.appVersion);
    this.file = new LogFile(mainLogPath(profileFolder), fileLogLevel(isPackaged));
    this.logger = createStructuredLogger({
      appVersion: this.appVersion,
      buildId: this.buildId,
      process: 'main',
      // The level goes along because the file applies its own threshold: a packaged program drops
      // what ranks below 'info'.
      sink: (level, line) => this.file.write(level, line),
    });
    this.beacon = new HealthBeacon(this.state, { shell, logger: this.logger, crashReporter, clock });
    // Needs the logger, the crash reporter and both version fields, so it comes after them. No
    // organisation is known yet, so the context holds just the channel.
    this.refreshScope();
    crashReporter.setUser(installationId);
  }

  get bootId(): string {
    return this.logger.bootId;
  }

  /** Writes a record that the page serialised, rebuilt and scrubbed; false when it is not acceptable. */
  writeSerializedLog(level: unknown, line: string): boolean {
    // The level comes from the page as an unknown value, and the file's ranking works only with
    // known levels.
    if (!isLogLevel(level)) return false;
    const record = validateSerializedLogLine(line, level, 'renderer');
    if (!record) return false;
    // Goes straight to the file, since the record is already serialised. The true that follows
    // means accepted, not written: the file may still drop the line for its level or for a failing
    // disk.
    this.file.write(level, record);
    return true;
  }

  setTdlibConnected(connected: boolean): void {
    this.state.tdlibConnected = connected;
  }

  setWebsocketConnected(connected: boolean): void {
    this.state.websocketConnected = connected;
  }

  updateSyncState({ orgId, status, lastOkMs, errorCode }: SyncStateEvent): void {
    // Only the hash is kept, never the identifier. An event without an organisation leaves the
    // earlier hash in place.
    if (orgId) this.state.orgIdHash = hashIdentifier(orgId);
    if (status) this.state.syncStatus = status;
    // Tests the type rather than truthiness, so a time of 0 would be stored too.
    if (typeof lastOkMs === 'number') this.state.lastSyncAtMs = lastOkMs;
    // Unlike the fields above, this one is overwritten each time: OFFLINE followed by a plain
    // SYNCED event ends as no error.
    this.state.syncErrorCode = errorCode ?? undefined;
    this.refreshScope();
  }

  /** Stores what the page last reported about itself. */
  setRendererHeartbeat(heartbeat: Record<string, unknown>): void {
    // The state, the log and the breadcrumb all get this scrubbed copy; the raw heartbeat serves
    // below only for one number and one boolean.
    const scrubbed = redactValue(heartbeat);
    const data = isRecord(scrubbed) ? scrubbed : {};
    this.state.lastRendererHeartbeat = this.clock.now();
    this.state.rendererHeartbeatData = data;
    this.logger.info('health.renderer_beacon', { event: 'health.renderer_beacon', ...data });
    // A heartbeat without a numeric count keeps the last known one.
    if (typeof heartbeat.backlogCount === 'number') this.state.backlogCount = heartbeat.backlogCount;
    if (typeof heartbeat.online === 'boolean') this.state.online = heartbeat.online;
    this.crashReporter.addBreadcrumb({
      category: 'health',
      level: 'info',
      message: 'renderer health beacon',
      data,
    });
  }

  startHealthBeacon(): void {
    this.beacon.start();
  }

  stopHealthBeacon(): void {
    this.beacon.stop();
  }

  /**
   * Fills gaps with words, so that every line of the text has a value: 'unknown' for what was not
   * yet told, 'none' for an error or event that did not occur.
   */
  getDebugInfo(): DebugInfo {
    const { app } = this.options.shell;
    const { state } = this;
    return {
      appVersion: this.appVersion,
      buildId: this.buildId,
      bootId: this.bootId,
      platform: app.platform,
      osVersion: osRelease(),
      arch: app.arch,
      packaged: app.isPackaged,
      channel: this.options.channel,
      syncStatus: state.syncStatus,
      lastSyncAt: state.lastSyncAtMs === undefined ? 'unknown' : new Date(state.lastSyncAtMs).toISOString(),
      syncErrorCode: state.syncErrorCode ?? 'none',
      websocketConnected: state.websocketConnected,
      tdlibConnected: state.tdlibConnected,
      backlogCount: state.backlogCount ?? 'unknown',
      installationId: this.options.installationId,
      orgIdHash: state.orgIdHash ?? 'unknown',
      sentryLastEventId: this.crashReporter.lastEventId() ?? 'none',
    };
  }

  /**
   * The table gives the order and the labels, so a new field of the debug information shows up
   * here only once it has a row there.
   */
  getDebugInfoText(): string {
    const info = this.getDebugInfo();
    return debugInfoLines.map(([label, field]) => `${label}: ${info[field]}`).join(EOL);
  }

  /**
   * Returns the very text that was copied, and rejects if the clipboard does.
   */
  async copyDebugInfo(): Promise<string> {
    const text = this.getDebugInfoText();
    await this.options.shell.clipboard.writeText(text);
    return text;
  }

  /** Opens the log folder; resolves to the system's error text, which is empty on success. */
  revealLogsFolder(): Promise<string> {
    return this.options.shell.opener.openPath(dirname(this.file.path));
  }

  /**
   * Matches by name: 'main' at the start and '.log' at the end, which covers main.log and
   * main.1.log alike. The folder exists from the construction of the log file on; if it or a
   * listed file vanishes meanwhile, the call throws.
   */
  listLogFiles(): LogFileListing {
    const directory = dirname(this.file.path);
    const files = readdirSync(directory, { withFileTypes: true })
      .filter((entry) => entry.isFile() && entry.name.startsWith(basename(this.file.path, '.log')))
      .filter((entry) => entry.name.endsWith('.log'))
      .map(({ name }) => {
        const path = join(directory, name);
        const { size, mtimeMs } = statSync(path);
        return { name, path, size, mtimeMs };
      })
      .sort((a, b) => b.mtimeMs - a.mtimeMs);
    return { directory, activeLogPath: this.file.path, files };
  }

  collectDiagnostics(): unknown {
    const { rss, heapUsed, heapTotal, external } = process.memoryUsage();
    const { online, websocketConnected, tdlibConnected, lastRendererHeartbeat } = this.state;
    // No heartbeat at all counts as not fresh, and so does one of exactly 180,000 ms.
    const rendererHeartbeatFresh =
      lastRendererHeartbeat !== undefined && this.clock.now() - lastRendererHeartbeat < FRESH_HEARTBEAT_MS;
    // The whole result is scrubbed once more, and the logs are given by name and size, without
    // their paths.
    return redactValue({
      app: this.getDebugInfo(),
      memory: { rss, heapUsed, heapTotal, external },
      flags: { online, websocketConnected, tdlibConnected, rendererHeartbeatFresh },
      logs: this.listLogFiles().files.map(({ name, size }) => ({ name, size })),
    });
  }

  /** Asks where to, and saves the archive there; null when the user cancelled. */
  saveDiagnosticsZip(): Promise<string | null> {
    // Passed as a function, so the export decides when the state and the file list are gathered.
    return exportDiagnosticsZip(this.options.shell, () => ({
      metadata: this.collectDiagnostics(),
      files: this.listLogFiles().files,
    }));
  }

  /** Closes the log file at the very end of the process. */
  close(): void {
    // A record written after this would open the file again, so it has to come last.
    this.file.close();
  }

  /**
   * Called again after each sync event, because the organisation's hash may have arrived or
   * changed. The hash goes into the logger's context but not into the tags.
   */
  private refreshScope(): void {
    const { channel, shell } = this.options;
    const { orgIdHash } = this.state;
    this.logger.setContext({ channel, ...(orgIdHash ? { orgIdHash } : {}) });
    this.crashReporter.setTags({
      app_version: this.appVersion,
      build_id: this.buildId,
      channel,
      platform: shell.app.platform,
      arch: shell.app.arch,
    });
  }
}

/** Writes a record full of secrets, which must all come out redacted. */
export function runLoggerSelfTest(logger: StructuredLogger): void {
  logger.info('observability logger self-test', {
    token: 'Bearer self-test-credential',
    phone: '+49 30 1234567',
    username: '@self_test',
    text: 'self-test text',
  });
  // Carries no details, so it shows in the log that the record before it went through without an
  // exception.
  logger.warn('observability logger self-test complete');
}
