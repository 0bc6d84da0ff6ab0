/*
 * Words periods given in days or seconds as a rounded count of a single unit.
 */
import { DAY_SECONDS, HOUR_SECONDS } from '../../../../shared/time-units';
import { formatCount } from '../../../foundation/format';

/**
 * Nominal lengths, so 360 days are 12 months and not a year.
 */
const UNIT_DAYS = { year: 365, month: 30, week: 7, day: 1 };

/** In the first of the units that is not longer than the period, else in days. */
function formatDays(days: number, units: readonly (keyof typeof UNIT_DAYS)[]): string {
  // With year and month allowed, 180 days are shorter than 365 but not than 30, which gives 180 /
  // 30 = 6 months.
  const unit = units.find((candidate) => days >= UNIT_DAYS[candidate]) ?? 'day';
  return formatCount(Math.round(days / UNIT_DAYS[unit]), unit);
}

export const formatTtlDays = (days: number) => formatDays(days, ['year', 'month']);

export const formatAccountTtl = (days: number) => (days > 0 ? formatDays(days, ['month']) : '');

export function formatDurationLabel(seconds: number): string {
  if (seconds <= 0) return 'Off';
  if (seconds < DAY_SECONDS) return formatCount(Math.round(seconds / HOUR_SECONDS), 'hour');
  return formatDays(Math.floor(seconds / DAY_SECONDS), ['year', 'month', 'week']);
}
