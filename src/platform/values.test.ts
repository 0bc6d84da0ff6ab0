import { expect, test } from 'vitest';
import { nodeValues } from './values';

const crossing = (value: unknown) => nodeValues.decode(nodeValues.encode(value));

test.each([
  ['plain records', { a: [1, 'two', null, { three: true }], b: {} }],
  ['nothing at all', undefined],
  ['undefined inside', [undefined, { a: undefined }]],
  ['numbers that JSON has no text for', [Number.NaN, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]],
  ['bytes', { file: new Uint8Array([0, 127, 255]), size: 3 }],
  ['a buffer', new Uint8Array([1, 2, 3]).buffer],
  ['a date', new Date(1_700_000_000_000)],
  ['a record that looks like a stand-in', { '\u0000': 'undefined', v: undefined }],
])('%s cross unchanged', (_name, value) => {
  // Strict equality tells a member that is undefined from one that is missing, so a lost `a:
  // undefined` would fail here.
  expect(crossing(value)).toStrictEqual(value);
});

test('part of a larger buffer crosses alone', () => {
  // The view starts at byte 1 of a buffer of four, so encoding the whole buffer would also carry 1
  // and 4.
  expect(crossing(new Uint8Array([1, 2, 3, 4]).subarray(1, 3))).toStrictEqual(new Uint8Array([2, 3]));
});

test('a member named __proto__ stays a member', () => {
  for (const text of ['{"__proto__":{"admin":true}}', '{"__proto__":{"admin":true},"x":null}']) {
    const value = JSON.parse(text) as { admin?: boolean; x?: unknown };
    if ('x' in value) value.x = undefined;
    const copy = crossing(value) as typeof value;
    expect(copy.admin).toBeUndefined();
    expect(Object.keys(copy)).toEqual(Object.keys(value));
  }
});

test.each([
  ['a function', { run: () => 1 }],
  ['a big integer', [1n]],
  ['a map', new Map([[1, 2]])],
  ['a set', { ids: new Set([1]) }],
])('%s is refused', (_name, value) => {
  expect(() => nodeValues.encode(value)).toThrow('cannot cross');
});
