/*
 * Tests the structured logger, the validation of records read back, the derived identifiers and
 * the logging of events. `createTestLogger` collects lines in memory and fixes the clock at the
 * epoch, so that whole records can be compared. The validation tests start from one valid record
 * and override single fields.
 */
import { afterEach, describe, expect, it } from 'vitest';
import {
  createStructuredLogger,
  deriveAppVersion,
  deriveBuildId,
  extractLogRecord,
  getBootId,
  graphqlOperationName,
  type LogRecord,
  logEvent,
  logOperation,
  setEventLogger,
  validateSerializedLogLine,
} from './log-record';

function createTestLogger() {
  const lines: string[] = [];
  const logger = createStructuredLogger({
    appVersion: '1.0.2',
    buildId: 'abc1234',
    process: 'renderer',
    sink: (_level, line) => lines.push(line),
    now: () => new Date(0),
  });
  // Lines are parsed at each call, so the result covers everything written until then.
  return { logger, lines, records: () => lines.map((line) => JSON.parse(line) as LogRecord) };
}

// The installed logger is module state; left in place, it would receive the events of later tests.
afterEach(() => setEventLogger(undefined));

it('writes complete, scrubbed records that pass validation unchanged', () => {
  const { logger, lines, records } = createTestLogger();
  logger.setContext({ channel: 'beta', orgIdHash: 'h1a47e90b' });
  // The three calls cover the three cases: text first becomes the message, another first value
  // becomes a detail, and no values give an empty message.
  logger.warn('call +1 202 555 0147', { token: 'abc', page: 4 });
  logger.info({ page: 4 }, 'rest');
  logger.error();
  expect(records()).toEqual([
    {
      timestamp: '1970-01-01T00:00:00.000Z',
      level: 'warn',
      process: 'renderer',
      app_version: '1.0.2',
      build_id: 'abc1234',
      boot_id: getBootId(),
      context: { channel: 'beta', orgIdHash: 'h1a47e90b' },
      message: 'call [REDACTED]',
      details: [{ token: '[REDACTED]', page: 4 }],
    },
    expect.objectContaining({ message: 'structured_log', details: [{ page: 4 }, 'rest'] }),
    expect.objectContaining({ message: '', details: [] }),
  ]);
  // Scrubbing a record a second time must change nothing.
  expect(JSON.parse(validateSerializedLogLine(lines[0]!, 'warn', 'renderer')!)).toEqual(records()[0]);
  // The prefix holds no brace, so the record is found at the first one.
  expect(extractLogRecord(`[10:00] [warn] ${lines[0]}`)).toBe(validateSerializedLogLine(lines[0]!));
});

describe('a serialised record', () => {
  const record = {
    timestamp: '2026-03-01T10:00:00.000Z',
    level: 'info',
    process: 'renderer',
    message: 'call +1 202 555 0147',
  };
  const validate = (change: object) =>
    validateSerializedLogLine(JSON.stringify({ ...record, ...change }), 'info', 'renderer');

  it('is rebuilt from the known fields and scrubbed again', () => {
    // The unknown field and the null context are dropped, but an empty array is truthy and stays.
    // The version and identifiers that `record` lacks are undefined, which JSON leaves out.
    expect(JSON.parse(validate({ extra: 1, context: null, details: [] })!)).toEqual({
      ...record,
      message: 'call [REDACTED]',
      details: [],
    });
  });

  // The padding sits in a field that would be dropped, which shows that the size limit applies to
  // the text as received. 33,000 times `ü` makes 66,000 bytes, above the 65,536 allowed.
  it.each([
    [{ process: 'main' }],
    [{ level: 'warn' }],
    [{ level: 'fatal' }],
    [{ message: 5 }],
    [{ timestamp: 'today' }],
    [{ extra: 'x'.repeat(65_536) }],
    [{ extra: 'ü'.repeat(33_000) }], // few characters, too many bytes
  ])('is refused with %j', (change) => {
    expect(validate(change)).toBeNull();
  });

  // The last line has 65,794 characters, two more than a full record and its prefix may have
  // together, so its length alone refuses it.
  it.each(['', '[]', '{', 'no record', `{}${' '.repeat(65_792)}`])('is not found in %j', (line) => {
    expect(extractLogRecord(line)).toBeNull();
  });
});

// A run of at least seven hexadecimal digits counts as a commit and is cut to twelve. `nightly`
// has none, so the trimmed text itself is used.
it.each([
  ['1.0.2+0123456789abcdef0123456789abcdef01234567', '0123456789ab'],
  ['', 'v1.0.2'],
  [' nightly ', 'nightly'],
])('derives from the release %j the build id %s', (release, buildId) => {
  expect(deriveBuildId(release, '1.0.2')).toBe(buildId);
});

// A packaged build ignores the commit; otherwise its first eight digits are added.
it.each([
  [true, 'abcdef0123', '1.0.2'],
  [false, 'abcdef0123', '1.0.2-dev.abcdef01'],
  [false, '', '1.0.2-dev'],
])('logs the version, packaged %s with commit %j, as %s', (isPackaged, commit, version) => {
  expect(deriveAppVersion('1.0.2', isPackaged, commit)).toBe(version);
});

// An unnamed query matches with an empty name, while a bare selection does not match at all; both
// get the same fallback.
it.each([
  ['mutation SendIt($a: ID!) { send(a: $a) }', 'SendIt'],
  ['query ($a: ID!) { a }', 'anonymous_operation'],
  ['{ a }', 'anonymous_operation'],
])('names the operation of %s', (document, name) => {
  expect(graphqlOperationName(document)).toBe(name);
});

it('logs an operation from start to failure', () => {
  // No logger is installed yet, so this must neither throw nor show up in the records below.
  logEvent('info', 'before.any.logger');
  const { logger, records } = createTestLogger();
  setEventLogger(logger);
  const failure = Object.assign(new Error('refused'), { code: 420, status: 500 });
  // The undefined `status` must not hide the error's 500, while the later `attempt` replaces the
  // first. The failure is logged as `error` even though the operation was started at `debug`.
  logOperation('graphql', 'SendIt', { page: 4, attempt: 1 }, 'debug').error(failure, {
    attempt: 2,
    status: undefined,
  });
  expect(records()).toMatchObject([
    {
      level: 'debug',
      message: 'graphql.start',
      details: [{ event: 'graphql.start', name: 'SendIt', page: 4 }],
    },
    {
      level: 'error',
      message: 'graphql.error',
      details: [
        {
          duration_ms: expect.any(Number),
          error_name: 'Error',
          error_message: 'refused',
          error_code: 420,
          status: 500,
          attempt: 2,
        },
      ],
    },
  ]);
});
