/*
 * Checks the order of versions with rows of candidate, installed version and expected answer;
 * numbers count by value, and a missing place counts as 0.
 */
import { expect, it } from 'vitest';
import { isVersionNewer } from './versions';

it.each([
  ['1.2.10', '1.2.9', true],
  ['v1.3', '1.2.99', true],
  ['1.3.0', '1.3.0-rc2', true],
  ['1.3.0-rc2', '1.3.0', false],
  ['1.3.0-rc10', '1.3.0-rc9', true],
  ['1.3.0-rc9', '1.3.0-rc10', false],
  ['1.3.0-rc1-x', '1.3.0-rc1', false],
  ['1.3.1-rc1', '1.3.0', true],
  ['1.2', '1.2.0', false],
  ['', '1.0.0', false],
])('%s after %s: %s', (candidate, current, newer) => {
  expect(isVersionNewer(candidate, current)).toBe(newer);
});
