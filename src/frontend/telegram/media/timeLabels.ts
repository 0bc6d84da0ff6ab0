import { DAY_MS } from '../../../shared/time-units';
import { calendarDaysAgo, formatDate, fromUnixTime, isSameDay } from '../../foundation/format';
import { useClock } from '../../foundation/kit';

/** Within this many days, a weekday is unambiguous. */
const WEEKDAY_RANGE_DAYS = 7;

/** The date in a list's row, relative to now: "03:07 PM" today, "Thursday" within a week, else "03/05/26". */
export function formatListDateLabel(unixSeconds: number): string {
  const date = fromUnixTime(unixSeconds);
  const now = Date.now();
  if (isSameDay(date, now)) return formatDate(date, 'time', 'en-US');
  const isNear = Math.abs(now - date.getTime()) <= WEEKDAY_RANGE_DAYS * DAY_MS;
  return formatDate(date, isNear ? 'weekday' : 'paddedNumeric', 'en-US');
}

/** The label of a date in a list, updated as the days pass. */
export function ListDate({ date }: { date: number }): string {
  return useClock(() => formatListDateLabel(date));
}

/** A day among messages: "Today", "Yesterday", "3 March", "3 March 2025". */ export function formatDateDividerLabel(
  date: Date,
  now = new Date(),
): string {
  const daysAgo = calendarDaysAgo(date, now);
  if (daysAgo === 0) return 'Today';
  if (daysAgo === 1) return 'Yesterday';
  const day = `${date.getDate()} ${formatDate(date, 'month', 'en-US')}`;
  return date.getFullYear() === now.getFullYear() ? day : `${day} ${date.getFullYear()}`;
}

/** The same, updated as the days pass. */
export function useDayLabel(date: number): string {
  return useClock(() => formatDateDividerLabel(fromUnixTime(date)));
}

/** "March 5 at 3:07 PM". */
export function formatMonthDayTime(unixSeconds: number): string {
  const date = fromUnixTime(unixSeconds);
  return `${formatDate(date, 'dayLongMonth', 'en-US')} at ${formatDate(date, 'shortTime', 'en-US')}`;
}

/** "Mar 5, 2026" in the user's locale. */
export function formatMediaDate(unixSeconds: number | null | undefined): string | undefined {
  return unixSeconds ? formatDate(fromUnixTime(unixSeconds), 'dayMonthYear') : undefined;
}

/** "03:07 PM" in the user's locale. */
export function formatMessageTime(unixSeconds: number): string {
  return formatDate(fromUnixTime(unixSeconds), 'time');
}

/** The same in a list, updated when the computer's time zone changes. */
export function MessageTime({ date }: { date: number }): string {
  return useClock(() => formatMessageTime(date));
}

interface DurationParts {
  hours: number;
  minutes: number;
  seconds: number;
  totalSeconds: number;
}

export function durationParts(seconds: number): DurationParts {
  const totalSeconds = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0;
  return {
    hours: Math.floor(totalSeconds / 3600),
    minutes: Math.floor(totalSeconds / 60) % 60,
    seconds: totalSeconds % 60,
    totalSeconds,
  };
}
