/*
 * Pins the rounding and edge cases of the formatters. Dates are built from local parts, so the
 * expected days do not depend on the machine's time zone.
 */
import { expect, it } from 'vitest';
import { calendarDaysAgo, formatCountdown, formatDate, formatFileSize, formatMediaDuration } from '.';

it('writes sizes in steps of 1024', () => {
  // 1024 ** 5 lies beyond the last unit, so it stays in TB.
  expect([undefined, 1023, 1024, 1536, 1024 ** 2, 1024 ** 5].map(formatFileSize)).toEqual([
    '0 B',
    '1023 B',
    '1 KB',
    '1.5 KB',
    '1 MB',
    '1024 TB',
  ]);
});

it('writes lengths of time in minutes and seconds', () => {
  expect([65.9, 3725, -3, Number.NaN].map(formatMediaDuration)).toEqual(['1:05', '62:05', '0:00', '0:00']);
  expect([75, 3600].map(formatCountdown)).toEqual(['01:15', '60:00']);
});

it('counts days by the local calendar, not by hours', () => {
  const now = new Date(2027, 0, 1, 0, 1);
  // The second date is two minutes before `now`, yet counts as 1 because midnight lies between.
  const dates = [new Date(2027, 0, 1, 23, 59), new Date(2026, 11, 31, 23, 59), new Date(2026, 6, 1)];
  // The arrow function keeps `map` from passing its index as `now`.
  expect(dates.map((date) => calendarDaysAgo(date, now))).toEqual([0, 1, 184]);
});

it('writes a date in the locale asked for, and nothing for what is no date', () => {
  const date = new Date(2026, 2, 5);
  expect(['en-US', 'en-GB'].map((locale) => formatDate(date, 'paddedNumeric', locale))).toEqual([
    '03/05/26',
    '05/03/26',
  ]);
  expect(formatDate(Number.NaN, 'time')).toBe('');
});
