/*
 * Checks the labels of dates and durations against a fixed moment in June 2026, at the edges where
 * the wording changes. Dates are built in local time, so the expected texts do not depend on the
 * computer's time zone.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { durationParts, formatDateDividerLabel, formatListDateLabel, formatMonthDayTime } from './timeLabels';

/**
 * Unix seconds; month 5 is June, and the minute is fixed at 7.
 */
const inJune = (day: number, hour: number) => new Date(2026, 5, day, hour, 7).getTime() / 1000;
/**
 * `\s` also matches the no-break spaces that locale data may put before AM or PM.
 */
const withPlainSpaces = (text: string) => text.replace(/\s/g, ' ');

it('dates a row by its time today, by its weekday within a week either way, else in numbers', () => {
  vi.useFakeTimers({ now: inJune(18, 12) * 1000 });
  onTestFinished(() => void vi.useRealTimers());
  // June 11, 11:07 is seven days and one hour before now, just past the weekday range.
  const labels = [inJune(18, 0), inJune(17, 23), inJune(20, 1), inJune(11, 11)].map(formatListDateLabel);
  expect(labels.map(withPlainSpaces)).toEqual(['12:07 AM', 'Wednesday', 'Saturday', '06/11/26']);
  expect(withPlainSpaces(formatMonthDayTime(inJune(5, 15)))).toBe('June 5 at 3:07 PM');
});

it.each([
  [new Date(2026, 5, 10, 0, 1), 'Today'],
  [new Date(2026, 5, 9, 23, 59), 'Yesterday'],
  [new Date(2026, 2, 3), '3 March'],
  [new Date(2025, 2, 3), '3 March 2025'],
])('names the day of %s', (date, label) => {
  expect(formatDateDividerLabel(date, new Date(2026, 5, 10, 12))).toBe(label);
});

it('splits a duration, and takes an unknown one as none', () => {
  expect(durationParts(3725.9)).toEqual({ hours: 1, minutes: 2, seconds: 5, totalSeconds: 3725 });
  expect(durationParts(Number.NaN).totalSeconds).toBe(0);
});
