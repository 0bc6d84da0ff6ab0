/**
 * The one scrubber that everything written for diagnosis passes: log records, diagnostics and crash reports.
 * Pure, bounded in work and size, and the same in both halves of the program.
 */
import { isRecord } from './records';

const redacted = '[REDACTED]';

const MAX_TEXT_LENGTH = 20_000; // UTF-16 units
const MAX_DEPTH = 6;
const MAX_ENTRIES = 100; // of a record and of a list

const MAX_BREADCRUMBS = 100;
const MAX_EXCEPTIONS = 10;
const MAX_FRAMES = 100;
const MAX_SPANS = 1000;

// --------------------------------------------------------------------------------------------------- text

export const isoTime = /^\d{4}-\d{2}-\d{2}T[\d:.]+Z$/;
const uuidLike = /^[0-9a-f]{8}-[0-9a-f-]{27}$/i;
const calendarDate = /^\d{4}-\d{2}-\d{2}$/;

const telegramLinkHost = 't.me';
const providerId = /^(?:cs|pi|seti|acct|cus|sub)_/;
const numericId = /^\d+$/;
const opaqueId = /^[\w-]{24,}$/;

// A quote as it stands in JSON text, or in JSON text that was itself put into JSON (a backslash more each time).
const quote = String.raw`\\{0,7}["']`;
// From an opening quote to the same one again, or to the end of a text that was cut off inside.
const quotedValue = String.raw`(${quote})[^]*?(?:(?<!\\)\1|$)`;
const toEndOfLine = String.raw`[^\r\n]+`;

// The values of these headers contain spaces and separators, so their end is only known when they are quoted.
const headerSecret = new RegExp(
  String.raw`(?:${quote})?\b(?:authorization|cookie)(?:${quote}\s*[:=]\s*${quotedValue}|(?:${quote})?\s*[:=]\s*${toEndOfLine})`,
  'gi',
);
const namedSecret = new RegExp(
  String.raw`(?:${quote})?\b(?:(?:access|refresh|id)[_-]?token|client[_-]?secret|password|session[_-]?id)(?:${quote})?\s*[:=]\s*(?:${quotedValue}|[^\s,;]+)`,
  'gi',
);

/** Applied in this order: a later rule sees what the earlier ones left. */
const textRules: readonly [pattern: RegExp, replacement: string | ((match: string) => string)][] = [
  [/https?:\/\/[^\s<>"']+/gi, redactUrl],
  // Matches each run as a whole, address or not: trying from every word in it would be quadratic on
  // "1-2-3-…".
  [
    /[\w.%+-]+(?:@[a-z\d.-]+\.[a-z]{2,}\b)?/gi,
    (run) => (run.includes('@') ? run.replace(/\w.*@.*/, redacted) : run),
  ],
  [/\/(?:Users|home)\/[^/\s]+/g, '[HOME]'],
  [/[a-z]:\\Users\\[^\\\s]+/gi, '[HOME]'],
  [/\bBearer\s+[\w.~+/=-]+\b/gi, `Bearer ${redacted}`],
  [/\beyJ[\w-]+\.[\w-]+\.[\w-]+\b/g, redacted],
  [/\b[sr]k_(?:live|test)_[A-Za-z\d]+\b/g, redacted],
  [headerSecret, redacted],
  [namedSecret, redacted],
  [/\+?\d[\d\s().-]{7,}\d/g, (match) => (calendarDate.test(match) ? match : redacted)],
  [/(^|[\s{[(,;])@\w{4,32}\b/g, `$1${redacted}`],
];

export function redactString(text: string): string {
  if (isoTime.test(text) || uuidLike.test(text)) return text;
  let result = text.slice(0, MAX_TEXT_LENGTH);
  for (const [pattern, replacement] of textRules) {
    // The two forms of `replace` are separate overloads.
    result =
      typeof replacement === 'string'
        ? result.replace(pattern, replacement)
        : result.replace(pattern, replacement);
  }
  return result;
}

function redactUrl(text: string): string {
  if (!URL.canParse(text)) return '[REDACTED_URL]';
  const url = new URL(text);
  url.username = '';
  url.password = '';
  url.search = '';
  url.hash = '';
  url.pathname =
    url.hostname === telegramLinkHost
      ? `/${redacted}`
      : url.pathname
          .split('/')
          .map((segment) => (isPrivateSegment(segment) ? redacted : segment))
          .join('/');
  return url.href;
}

function isPrivateSegment(segment: string): boolean {
  return providerId.test(segment) || numericId.test(segment) || opaqueId.test(segment);
}

// ------------------------------------------------------------------------------------------ structured values

const safeId = /^[\w@.+:/-]{1,200}$/;
const safeIdKeys = new Set([
  'timestamp',
  'event_id',
  'eventId',
  'trace_id',
  'span_id',
  'parent_span_id',
  'release',
  'build_id',
  'buildId',
  'boot_id',
  'installationId',
  'sentryLastEventId',
]);

// Both compared with a key in lower case, its letters and digits only.
const sensitiveEnding =
  /(?:token|secret|password|authorization|cookies?|credentials?|session|sessionid|apikey|phone|phonenumber|email|emailaddress|username|handle)$/;
const sensitiveKeys = new Set(
  `userid accountid telegramuserid organizationid orgid chatid senderid firstname lastname fullname text caption
  content draft formattedtext inputmessagecontent messages description bio body requestbody responsebody variables
  payload headers`.split(/\s+/),
);

const messageTextKey =
  /(?:^|_)(?:text|messages?|caption|content|draft|formatted_text|input_message_content|description|bio)(?:_|$)/i;
const tdlibIdKeys = [
  'chat_id',
  'message_id',
  'sender_id',
  'user_id',
  'basic_group_id',
  'supergroup_id',
] as const;

function isSensitiveKey(key: string): boolean {
  const name = key.replace(/[^a-z\d]/gi, '').toLowerCase();
  return sensitiveEnding.test(name) || sensitiveKeys.has(name);
}

/** True for a key that holds a person's words when its record comes from Telegram. */
function isMessageTextKey(key: string): boolean {
  return messageTextKey.test(key);
}

function isTdlibLikeRecord(record: Record<string, unknown>): boolean {
  return typeof record._ === 'string' || tdlibIdKeys.some((key) => Object.hasOwn(record, key));
}

/**
 * Scrubs any value into one that can be written as JSON.
 *
 * @param path the records and lists around the value, by which a cycle is known
 */
export function redactValue(value: unknown, depth = 0, path: Set<object> = new Set()): unknown {
  if (value === null || value === undefined) return value;
  if (typeof value === 'string') return redactString(value);
  if (typeof value === 'number' || typeof value === 'boolean') return value;
  if (typeof value === 'bigint') return value.toString();
  if (typeof value === 'function') return '[Function]';
  if (value instanceof Error) return redactError(value);
  if (Array.isArray(value)) return redactArray(value, depth, path);
  if (isRecord(value)) return redactObject(value, depth, path);
  return String(value);
}

function redactError(error: Error): Record<string, unknown> {
  const scrubbed = { name: error.name, message: redactString(String(error.message)) };
  return error.stack ? { ...scrubbed, stack: redactString(error.stack) } : scrubbed;
}

function redactObject(record: Record<string, unknown>, depth: number, path: Set<object>): unknown {
  if (depth >= MAX_DEPTH) return redacted;
  if (path.has(record)) return '[Circular]';
  path.add(record);
  const hidesMessage = !isLogOrErrorRecord(record);
  const isTdlibLike = isTdlibLikeRecord(record);
  const entries = Object.keys(record)
    .slice(0, MAX_ENTRIES)
    .map((key): [string, unknown] => {
      const value = record[key];
      if (safeIdKeys.has(key) && isSafeId(value)) return [key, value];
      const isHidden =
        (key === 'message' && hidesMessage) || isSensitiveKey(key) || (isTdlibLike && isMessageTextKey(key));
      return [key, isHidden ? redacted : redactValue(value, depth + 1, path)];
    });
  path.delete(record);
  // Not by assignment: a key "__proto__" of a parsed text must stay a plain entry.
  return Object.fromEntries(entries);
}

function redactArray(list: readonly unknown[], depth: number, path: Set<object>): unknown[] {
  if (depth >= MAX_DEPTH) return ['[TRUNCATED]'];
  if (path.has(list)) return ['[Circular]'];
  path.add(list);
  const result = list.slice(0, MAX_ENTRIES).map((element) => redactValue(element, depth + 1, path));
  path.delete(list);
  return result;
}

function isSafeId(value: unknown): value is string {
  return typeof value === 'string' && safeId.test(value);
}

/** The records whose `message` is the program's own text, not a person's. */
function isLogOrErrorRecord(record: Record<string, unknown>): boolean {
  const hasAll = (...keys: string[]) => keys.every((key) => Object.hasOwn(record, key));
  return hasAll('level', 'timestamp', 'process') || hasAll('name', 'stack');
}

// ---------------------------------------------------------------------------------------------- crash reports

type Fields = Record<string, unknown>;

const verbatimIdFields = new Set(['event_id', 'trace_id', 'span_id', 'parent_span_id', 'release', 'dist']);
const uuid = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

const eventFields = [
  'event_id',
  'type',
  'level',
  'timestamp',
  'start_timestamp',
  'platform',
  'release',
  'dist',
  'environment',
  'transaction',
  'transaction_info',
  'fingerprint',
  'tags',
  'measurements',
  'sdk',
  'debug_meta',
];
const keptContexts = ['trace', 'runtime', 'os', 'app'];
const contextFields = [
  'type',
  'name',
  'version',
  'build',
  'trace_id',
  'span_id',
  'parent_span_id',
  'op',
  'status',
  'origin',
  'app_version',
  'app_build',
  'app_start_time',
];
const spanFields = [
  'trace_id',
  'span_id',
  'parent_span_id',
  'op',
  'status',
  'start_timestamp',
  'timestamp',
  'origin',
];
const frameFields = [
  'filename',
  'abs_path',
  'module',
  'function',
  'lineno',
  'colno',
  'in_app',
  'instruction_addr',
  'platform',
];

/** The named fields that are present, scrubbed; identifiers of crash reports stay readable. */
function pickScrubbed(record: object, names: readonly string[]): Fields {
  const source = record as Fields;
  return Object.fromEntries(
    names
      .filter((name) => source[name] !== undefined)
      .map((name) => {
        const value = source[name];
        return [name, verbatimIdFields.has(name) && isSafeId(value) ? value : redactValue(value)];
      }),
  );
}

/** Builds the event that may leave the machine: only the fields named here, each scrubbed. */
export function sanitizeCrashEvent<Event extends object>(event: Event): Event {
  const source = event as Fields;
  const clean = pickScrubbed(source, eventFields);
  addText(clean, 'message', source.message);
  if (source.extra !== undefined) clean.extra = redactValue(source.extra);
  if (isRecord(source.user) && typeof source.user.id === 'string' && uuid.test(source.user.id)) {
    clean.user = { id: source.user.id };
  }
  if (isRecord(source.request)) clean.request = pickScrubbed(source.request, ['method', 'url']);
  if (isRecord(source.contexts)) clean.contexts = sanitizeContexts(source.contexts);
  if (Array.isArray(source.breadcrumbs)) {
    clean.breadcrumbs = records(source.breadcrumbs.slice(-MAX_BREADCRUMBS))
      .map(filterCrashBreadcrumb)
      .filter((breadcrumb) => breadcrumb !== null);
  }
  if (isRecord(source.exception) && Array.isArray(source.exception.values)) {
    clean.exception = {
      values: records(source.exception.values.slice(0, MAX_EXCEPTIONS)).map(sanitizeException),
    };
  }
  addStack(clean, source.stacktrace);
  if (Array.isArray(source.spans)) {
    clean.spans = records(source.spans.slice(0, MAX_SPANS)).map(sanitizeSpan);
  }
  return clean as Event;
}

/** The breadcrumb without private data, or null for one that reveals what the user did or read. */
export function filterCrashBreadcrumb<Breadcrumb extends object>(breadcrumb: Breadcrumb): Breadcrumb | null {
  const source = breadcrumb as Fields;
  if (/^(?:console|ui\.|navigation)/.test(String(source.category ?? ''))) return null;
  const clean = pickScrubbed(source, ['type', 'category', 'level', 'timestamp']);
  addText(clean, 'message', source.message);
  if (source.data !== undefined) clean.data = redactValue(source.data);
  return clean as Breadcrumb;
}

/** Source lines and local variables are left out. */
function sanitizeStackFrame(frame: object): Fields {
  return pickScrubbed(frame, frameFields);
}

function sanitizeContexts(contexts: Fields): Fields {
  return Object.fromEntries(
    keptContexts
      .filter((name) => isRecord(contexts[name]))
      .map((name) => [name, pickScrubbed(contexts[name] as Fields, contextFields)]),
  );
}

function sanitizeException(exception: Fields): Fields {
  const clean = pickScrubbed(exception, ['type', 'value']);
  if (isRecord(exception.mechanism)) {
    clean.mechanism = pickScrubbed(exception.mechanism, ['type', 'handled', 'synthetic']);
  }
  addStack(clean, exception.stacktrace);
  return clean;
}

function sanitizeSpan(span: Fields): Fields {
  const clean = pickScrubbed(span, spanFields);
  addText(clean, 'description', span.description);
  if (span.data !== undefined) clean.data = redactValue(withoutBarePath(span.data));
  return clean;
}

/**
 * A request's span also carries the path without its host, which the rules for addresses do not recognise.
 */
function withoutBarePath(data: unknown): unknown {
  if (!isRecord(data)) return data;
  const { 'url.path': _path, ...others } = data;
  return others;
}

function addStack(clean: Fields, stacktrace: unknown): void {
  if (!isRecord(stacktrace) || !Array.isArray(stacktrace.frames)) return;
  clean.stacktrace = { frames: records(stacktrace.frames.slice(-MAX_FRAMES)).map(sanitizeStackFrame) };
}

function addText(clean: Fields, name: string, text: unknown): void {
  if (typeof text === 'string' && text) clean[name] = redactString(text);
}

function records(values: unknown[]): Fields[] {
  return values.filter(isRecord);
}

// ------------------------------------------------------------------------------------------------ identifiers

/** The short form under which an organization may be named in logs; nothing for an absent or empty id. */
export function hashIdentifier(id: string | null | undefined): string | undefined {
  if (!id) return undefined;
  // FNV-1a, 32 bits, over UTF-16 code units.
  let hash = 2_166_136_261;
  for (let index = 0; index < id.length; index += 1) {
    hash = Math.imul(hash ^ id.charCodeAt(index), 16_777_619);
  }
  return `h${(hash >>> 0).toString(16).padStart(8, '0')}`;
}
