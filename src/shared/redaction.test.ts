import { describe, expect, it } from 'vitest';
import { buildCrashReportOptions } from './crash-report-options';
import {
  filterCrashBreadcrumb,
  hashIdentifier,
  redactString,
  redactValue,
  sanitizeCrashEvent,
} from './redaction';

const jwt = 'eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiJhbm4ifQ.c2lnbmF0dXJl';

describe('text', () => {
  it.each([
    ['a time', '2026-03-01T10:20:30.123Z', '2026-03-01T10:20:30.123Z'],
    ['an identifier', '123e4567-e89b-12d3-a456-426614174000', '123e4567-e89b-12d3-a456-426614174000'],
    ['a date in a sentence', 'due on 2026-03-01, at noon', 'due on 2026-03-01, at noon'],
    ['a phone number', 'call +1 (202) 555-0147 today', 'call [REDACTED] today'],
    ['an e-mail address', 'to ann.lee+x@mail.example.org.', 'to [REDACTED].'],
    ['a user name', 'by @ann_lee (@bob_1)', 'by [REDACTED] ([REDACTED])'],
    ['an address', 'at HTTPS://ann:pw@Host.example/a/42?q=1#top', 'at https://host.example/a/[REDACTED]'],
    [
      'identifiers in an address',
      'https://h.example/cus_1/abcdefghijklmnopqrstuvwx',
      'https://h.example/[REDACTED]/[REDACTED]',
    ],
    ['a Telegram link', 'see https://t.me/ann/12', 'see https://t.me/[REDACTED]'],
    ['a broken address', 'at http://[x now', 'at [REDACTED_URL] now'],
    ['a Unix home', 'open /home/ann/a.txt', 'open [HOME]/a.txt'],
    ['a Windows home', 'open C:\\Users\\ann\\a.txt', 'open [HOME]\\a.txt'],
    ['a bearer credential', 'sent bearer abc.def-1 again', 'sent Bearer [REDACTED] again'],
    ['signed tokens', `${jwt} sk_live_abc1`, '[REDACTED] [REDACTED]'],
    ['a named secret', 'Refresh-Token = abc, next', '[REDACTED], next'],
    ['an authorization of two words', 'Authorization: Basic dXNl cjpw\nnext', '[REDACTED]\nnext'],
    ['an authorization by bearer', `Authorization: Bearer ${jwt}`, '[REDACTED]'],
    ['all cookies of a line', 'Cookie: theme=dark; sid=abc, x\r\nHost: h', '[REDACTED]\r\nHost: h'],
  ])('scrubs %s', (_case, text, expected) => {
    expect(redactString(text)).toBe(expected);
  });

  it.each([
    ['{"password":"hunter2"}', '{[REDACTED]}'],
    ['{"password": "hunter 2, \\"or\\" 3", "page":4}', '{[REDACTED], "page":4}'],
    ["{ 'session_id': 'hunter2' }", '{ [REDACTED] }'],
    ['{"cookie":"a=1; sid=hunter2","page":4}', '{[REDACTED],"page":4}'],
    ['{"authorization":["hunter2","x"]}', '{[REDACTED]'],
    [JSON.stringify({ body: '{"password":"hun\\"ter2","page":4}' }), '{"body":"{[REDACTED],\\"page\\":4}"}'],
    ['cut off: {"password":"hunter2 and', 'cut off: {[REDACTED]'],
  ])('scrubs the quoted secret in %s', (text, expected) => {
    expect(redactString(text)).toBe(expected);
  });

  it('cuts a long text without a marker', () => {
    expect(redactString('ab '.repeat(9000))).toHaveLength(20_000);
  });
});

describe('values', () => {
  it('bounds records, lists and depth', () => {
    const keys = Object.fromEntries(Array.from({ length: 150 }, (_, index) => [`k${index}`, index]));
    expect(Object.keys(redactValue(keys) as object)).toHaveLength(100);
    expect(redactValue(Array(150).fill(1))).toHaveLength(100);
    expect(redactValue({ a: { a: { a: { a: { a: { a: { a: 1 } } } } } } })).toEqual({
      a: { a: { a: { a: { a: { a: '[REDACTED]' } } } } },
    });
    expect(redactValue([[[[[[['deep']]]]]]])).toEqual([[[[[[['[TRUNCATED]']]]]]]]);
  });

  it('marks only a true cycle', () => {
    const shared = { page: 1 };
    const value: Record<string, unknown> = { first: shared, second: shared, list: [] };
    value.self = value;
    (value.list as unknown[]).push(value.list);
    expect(redactValue(value)).toEqual({
      first: { page: 1 },
      second: { page: 1 },
      list: [['[Circular]']],
      self: '[Circular]',
    });
  });

  it.each([
    ['a lone message', { message: 'hello' }, { message: '[REDACTED]' }],
    [
      'a log record',
      { level: 'info', timestamp: 'x', process: 'main', message: 'by @ann_lee' },
      { level: 'info', timestamp: 'x', process: 'main', message: 'by [REDACTED]' },
    ],
    [
      'a Telegram object',
      { _: 'message', id: 5, chat_id: 7, content: { a: 1 }, last_message: 'x', messageCount: 2 },
      {
        _: 'message',
        id: 5,
        chat_id: '[REDACTED]',
        content: '[REDACTED]',
        last_message: '[REDACTED]',
        messageCount: 2,
      },
    ],
    [
      'keys of any spelling',
      { 'X-Api-Key': 'a', firstName: 'Ann' },
      { 'X-Api-Key': '[REDACTED]', firstName: '[REDACTED]' },
    ],
    ['safe identifiers', { release: '1.0.2+2025550147000' }, { release: '1.0.2+2025550147000' }],
    ['a release with a blank', { release: 'one +12025550147' }, { release: 'one [REDACTED]' }],
    ['other kinds', [1n, () => 1, null, true, undefined], ['1', '[Function]', null, true, undefined]],
  ])('scrubs %s', (_case, value, expected) => {
    expect(redactValue(value)).toEqual(expected);
  });

  it('keeps name, message and stack of an error', () => {
    const error = Object.assign(new TypeError('no @ann_lee'), { userId: 5, stack: 'at /home/ann/a.js' });
    expect(redactValue(error)).toEqual({
      name: 'TypeError',
      message: 'no [REDACTED]',
      stack: 'at [HOME]/a.js',
    });
  });

  it('keeps a parsed "__proto__" as a plain entry', () => {
    const result = redactValue(JSON.parse('{"__proto__":{"admin":true}}')) as Record<string, unknown>;
    expect(Object.keys(result)).toEqual(['__proto__']);
    expect(result.admin).toBeUndefined();
  });
});

describe('crash reports', () => {
  it('keeps only the allowed fields', () => {
    const frame = { filename: '/home/ann/a.js', lineno: 3, context_line: 'secret', vars: { a: 1 } };
    const event = {
      event_id: 'a'.repeat(32),
      message: 'no @ann_lee',
      server_name: 'anns-laptop',
      user: { id: 'ann', email: 'ann@example.org' },
      request: { method: 'GET', url: 'https://h.example/a?token=1', headers: { a: 1 }, cookies: {} },
      contexts: { os: { name: 'Linux', kernel: 'x' }, device: { name: 'anns-laptop' } },
      breadcrumbs: [{ category: 'console' }, { category: 'http', data: { token: 'x' } }],
      exception: {
        values: [
          { type: 'E', value: 'x', mechanism: { type: 'g', data: 1 }, stacktrace: { frames: [frame] } },
        ],
      },
      spans: [{ op: 'db', description: 'by @ann_lee', data: { phone: '1' }, tags: {} }],
      modules: {},
    };
    expect(sanitizeCrashEvent(event)).toEqual({
      event_id: 'a'.repeat(32),
      message: 'no [REDACTED]',
      request: { method: 'GET', url: 'https://h.example/a' },
      contexts: { os: { name: 'Linux' } },
      breadcrumbs: [{ category: 'http', data: { token: '[REDACTED]' } }],
      exception: {
        values: [
          {
            type: 'E',
            value: 'x',
            mechanism: { type: 'g' },
            stacktrace: { frames: [{ filename: '[HOME]/a.js', lineno: 3 }] },
          },
        ],
      },
      spans: [{ op: 'db', description: 'by [REDACTED]', data: { phone: '[REDACTED]' } }],
    });
    const id = '123e4567-e89b-12d3-a456-426614174000';
    expect(sanitizeCrashEvent({ user: { id, email: 'a' } })).toEqual({ user: { id } });
  });

  it('hides the path of a traced request, which the client repeats apart from its address', () => {
    const data = { 'url.full': 'https://t.me/ann_lee', 'url.path': '/ann_lee', 'server.port': 443 };
    expect(sanitizeCrashEvent({ spans: [{ data }] })).toEqual({
      spans: [{ data: { 'url.full': 'https://t.me/[REDACTED]', 'server.port': 443 } }],
    });
  });

  it.each(['console', 'ui.click', 'navigation'])('drops a breadcrumb of %s', (category) => {
    expect(filterCrashBreadcrumb({ category })).toBeNull();
  });

  it.each([
    ['prod', true, 'd', true, 'production'],
    ['beta', true, '', false, 'beta'],
    ['beta', false, 'd', false, 'development-beta'],
  ])('starts on %s, packaged %s, address %j: %s in %s', (channel, isPackaged, dsn, enabled, environment) => {
    const options = buildCrashReportOptions({ channel, isPackaged, dsn, release: '' });
    expect(options).toMatchObject({ enabled, environment, release: undefined, sendDefaultPii: false });
  });
});

it('names an organization only by a short hash', () => {
  expect(hashIdentifier('abc')).toBe('h1a47e90b');
  expect(hashIdentifier('')).toBeUndefined();
});
