/*
 * Covers valid numbers with and without a plus sign, a short invalid one, and empty input.
 */
import { expect, it } from 'vitest';
import { formatPhoneInternational } from './formatPhone';

it.each([
  ['12015550123', '+1 201 555 0123'],
  [' +12015550123 ', '+1 201 555 0123'],
  ['42777', '+42777'],
  ['  ', ''],
  [null, ''],
])('writes %j as %j', (text, written) => {
  expect(formatPhoneInternational(text)).toBe(written);
});
