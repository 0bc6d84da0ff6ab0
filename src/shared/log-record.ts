import { parseRecord } from './records';
import { isoTime, redactValue } from './redaction';

/** In the order of their severity. */
export const logLevels = ['debug', 'info', 'warn', 'error'] as const;

export type LogLevel = (typeof logLevels)[number];

type LogProcess = 'main' | 'renderer';

export type LogFields = Record<string, unknown>;

/** One line of the log, as JSON. */
export interface LogRecord {
  /** ISO time in UTC. */
  timestamp: string;
  level: LogLevel;
  process: LogProcess;
  app_version: string;
  build_id: string;
  /** Names one run of one process. */
  boot_id: string;
  message: string;
  /** Fields that apply to every record until they change, such as the release channel. */
  context?: LogFields;
  details?: unknown[];
}

type LogCall = (...values: unknown[]) => void;

/** Writes records of one process; everything passed in is scrubbed. */
export interface StructuredLogger {
  debug: LogCall;
  info: LogCall;
  warn: LogCall;
  error: LogCall;
  /** Replaces the context of later records. */
  setContext(context: LogFields): void;
  readonly bootId: string;
}

interface StructuredLoggerOptions {
  appVersion: string;
  buildId: string;
  process: LogProcess;
  /** Takes each record as JSON text. */
  sink: (level: LogLevel, line: string) => void;
  now?: () => Date;
}

export function createStructuredLogger({
  appVersion,
  buildId,
  process,
  sink,
  now = () => new Date(),
}: StructuredLoggerOptions): StructuredLogger {
  const bootId = getBootId();
  let context: LogFields | undefined;

  const callOf =
    (level: LogLevel): LogCall =>
    (...values) => {
      const record: LogRecord = {
        timestamp: now().toISOString(),
        level,
        process,
        app_version: appVersion,
        build_id: buildId,
        boot_id: bootId,
        context,
        ...formatLogArguments(values),
      };
      sink(level, JSON.stringify(record));
    };

  return {
    debug: callOf('debug'),
    info: callOf('info'),
    warn: callOf('warn'),
    error: callOf('error'),
    setContext(next) {
      context = redactValue(next) as LogFields;
    },
    bootId,
  };
}

/** A first argument that is text is the message; anything else becomes the first detail. */
function formatLogArguments(values: readonly unknown[]): { message: string; details: unknown[] } {
  if (values.length === 0) return { message: '', details: [] };
  const scrubbed = values.map((value) => redactValue(value));
  const [first, ...rest] = scrubbed;
  return typeof first === 'string'
    ? { message: first, details: rest }
    : { message: 'structured_log', details: scrubbed };
}

// ------------------------------------------------------------------------------------------ records read back

const MAX_RECORD_BYTES = 65_536; // of UTF-8
const MAX_LINE_PREFIX = 256; // characters that the file's writer puts before a record

/**
 * The record's JSON text with only the known fields, scrubbed again; null for anything that is no record of
 * the required level and process.
 */
export function validateSerializedLogLine(
  text: string,
  requiredLevel?: LogLevel,
  requiredProcess?: LogProcess,
): string | null {
  if (!fitsRecord(text)) return null;
  const record = parseRecord(text);
  if (!record) return null;
  const { level, process, message, timestamp } = record;
  const isValid =
    isLogLevel(level) &&
    (requiredLevel === undefined || level === requiredLevel) &&
    (process === 'main' || process === 'renderer') &&
    (requiredProcess === undefined || process === requiredProcess) &&
    typeof message === 'string' &&
    typeof timestamp === 'string' &&
    isoTime.test(timestamp);
  if (!isValid) return null;

  const clean = JSON.stringify(
    redactValue({
      timestamp,
      level,
      process,
      app_version: record.app_version,
      build_id: record.build_id,
      boot_id: record.boot_id,
      message,
      ...(record.context ? { context: record.context } : {}),
      ...(record.details ? { details: record.details } : {}),
    }),
  );
  return fitsRecord(clean) ? clean : null;
}

/** The record that a line of the log file holds, or null. */
export function extractLogRecord(line: string): string | null {
  if (line.length > MAX_RECORD_BYTES + MAX_LINE_PREFIX) return null;
  const start = line.indexOf('{');
  return start < 0 ? null : validateSerializedLogLine(line.slice(start));
}

export function isLogLevel(value: unknown): value is LogLevel {
  return (logLevels as readonly unknown[]).includes(value);
}

function fitsRecord(text: string): boolean {
  // The length never exceeds the number of bytes; checking it first avoids encoding a huge text.
  return text.length <= MAX_RECORD_BYTES && new TextEncoder().encode(text).length <= MAX_RECORD_BYTES;
}

// ------------------------------------------------------------------------------------------------ identifiers

/** Process-wide, so that every copy of this module in one process names the same run. */
const bootIdSlot = globalThis as { __ZULVO_BOOT_ID__?: string };

export function getBootId(): string {
  bootIdSlot.__ZULVO_BOOT_ID__ ??= `boot-${Date.now().toString(36)}-${randomRun()}${randomRun()}`;
  return bootIdSlot.__ZULVO_BOOT_ID__;
}

function randomRun(): string {
  return Math.random().toString(36).slice(2, 8);
}

const COMMIT_DIGITS = 12;
const MAX_RELEASE_NAME = 32;

/** A short name of the build: its commit when the release text holds one. */
export function deriveBuildId(release: string | undefined, appVersion: string | undefined): string {
  const text = (release ?? '').trim();
  if (!text) return `v${appVersion || 'dev'}`;
  const commit = /[0-9a-f]{7,40}/i.exec(text)?.[0];
  return commit ? commit.slice(0, COMMIT_DIGITS) : text.slice(0, MAX_RELEASE_NAME);
}

/** The version as logged: a run from a development tree is marked, with its commit when known. */
export function deriveAppVersion(version: string, isPackaged: boolean, commit: string | undefined): string {
  if (isPackaged) return version;
  const digits = (commit ?? '').trim();
  return /^[0-9a-f]{7,40}$/i.test(digits) ? `${version}-dev.${digits.slice(0, 8)}` : `${version}-dev`;
}

/** The name of the first operation of a GraphQL document. */
export function graphqlOperationName(document: string): string {
  return /\b(?:query|mutation|subscription)\b\s*(\w*)/.exec(document)?.[1] || 'anonymous_operation';
}

// ------------------------------------------------------------------------------------------------------ events

let eventLogger: StructuredLogger | undefined;

/** Installs the process's logger; events before that are not written. */
export function setEventLogger(logger: StructuredLogger | undefined): void {
  eventLogger = logger;
}

/** Logs a named event; `event` is a dotted lower-case name such as "app.shutdown.begin". */
export function logEvent(level: LogLevel, event: string, fields: LogFields = {}): void {
  eventLogger?.[level](event, { event, ...fields });
}

/**
 * Logs that something was lost or given up: the error's name and code, never its text, which may quote the
 * user.
 */
export function logFailure(event: string, error: unknown, fields: LogFields = {}): void {
  const { error_name, error_code } = describeError(error);
  logEvent('warn', event, mergePresent({ error_name, error_code }, fields));
}

/** Ends a timed operation, as a success or a failure. */
interface OperationLogHandle {
  success(extra?: LogFields): void;
  error(error: unknown, extra?: LogFields): void;
}

/** Logs the start of an operation, and with the handle its end and how long it took. */
export function logOperation(
  kind: string,
  name: string,
  fields: LogFields = {},
  level: LogLevel = 'info',
): OperationLogHandle {
  const startedAt = performance.now();
  const outcome = () => ({ name, duration_ms: Math.round(performance.now() - startedAt) });

  logEvent(level, `${kind}.start`, mergePresent({ name }, fields));
  return {
    success(extra = {}) {
      logEvent(level, `${kind}.success`, mergePresent(outcome(), fields, extra));
    },
    error(error, extra = {}) {
      logEvent('error', `${kind}.error`, mergePresent(outcome(), describeError(error), fields, extra));
    },
  };
}

function describeError(error: unknown): LogFields {
  const { name, message, code, errorType, status } = (error ?? {}) as LogFields;
  return {
    error_name: typeof name === 'string' ? name : undefined,
    error_message: typeof message === 'string' ? message : String(error),
    error_code: typeof code === 'string' || typeof code === 'number' ? code : undefined,
    error_type: typeof errorType === 'string' ? errorType : undefined,
    status: typeof status === 'number' ? status : undefined,
  };
}

/** Later fields win; an absent value neither appears nor hides an earlier one. */
function mergePresent(...parts: LogFields[]): LogFields {
  return Object.fromEntries(
    parts.flatMap((part) => Object.entries(part).filter(([, value]) => value !== undefined)),
  );
}
