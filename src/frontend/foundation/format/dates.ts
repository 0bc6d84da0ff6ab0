import { DAY_MS } from '../../../shared/time-units';

const time = { hour: '2-digit', minute: '2-digit' } as const;
const dayMonth = { month: 'short', day: 'numeric' } as const;

/** The examples are US English. */
const dateStyles = {
  /** 03:07 PM */
  time,
  /** 3:07 PM */
  shortTime: { ...time, hour: 'numeric' },
  /** Thursday */
  weekday: { weekday: 'long' },
  /** Thu */
  shortWeekday: { weekday: 'short' },
  /** March */
  month: { month: 'long' },
  /** Mar 5 */
  dayMonth,
  /** March 5 */
  dayLongMonth: { ...dayMonth, month: 'long' },
  /** Mar 5, 2026 */
  dayMonthYear: { ...dayMonth, year: 'numeric' },
  /** Mar 5, 3:07 PM */
  dayMonthTime: { ...dayMonth, ...time, hour: 'numeric' },
  /** Thursday, March 5, 2026 at 3:07 PM */
  full: { dateStyle: 'full', timeStyle: 'short' },
  /** 3/5/2026 */
  numeric: { day: 'numeric', month: 'numeric', year: 'numeric' },
  /** 3/5/26 */
  shortNumeric: { day: 'numeric', month: 'numeric', year: '2-digit' },
  /** 03/05/26 */
  paddedNumeric: { day: '2-digit', month: '2-digit', year: '2-digit' },
} satisfies Record<string, Intl.DateTimeFormatOptions>;

type DateStyle = keyof typeof dateStyles;

/** Creating a formatter costs far more than using one, and lists format a date in every row. */
const formatters = new Map<string, Intl.DateTimeFormat>();

/** A date, or milliseconds since the epoch, in local time and the user's locale; empty if invalid. */
export function formatDate(date: Date | number, style: DateStyle, locale?: string): string {
  if (Number.isNaN(new Date(date).getTime())) return '';
  // A formatter keeps the time zone it was created in, and the computer may travel.
  const key = `${style} ${locale} ${new Date().getTimezoneOffset()}`;
  const formatter = formatters.get(key) ?? new Intl.DateTimeFormat(locale, dateStyles[style]);
  formatters.set(key, formatter);
  return formatter.format(date);
}

/** Telegram counts in seconds since the epoch. */
export function fromUnixTime(seconds: number): Date {
  return new Date(seconds * 1000);
}

function dayNumber(moment: Date | number): number {
  const date = new Date(moment);
  return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / DAY_MS;
}

/** 0 for today, 1 for yesterday and so on by the local calendar; negative for the future. */
export function calendarDaysAgo(date: Date | number, now: Date | number = Date.now()): number {
  return dayNumber(now) - dayNumber(date);
}

export function isSameDay(a: Date | number, b: Date | number): boolean {
  return dayNumber(a) === dayNumber(b);
}
