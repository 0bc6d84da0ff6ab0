import type { NotificationPreferences } from '../../shared/preferences';

type QuietHours = Pick<NotificationPreferences, 'quietHoursEnabled' | 'quietHoursStart' | 'quietHoursEnd'>;

/** Minutes after midnight of a time such as "07:30"; null for anything else. */
function parseClockMinutes(text: string | null): number | null {
  const [, hours, minutes] = /^([01]\d|2[0-3]):([0-5]\d)$/.exec(text ?? '') ?? [];
  return hours === undefined ? null : Number(hours) * 60 + Number(minutes);
}

/** Whether a moment lies in the user's quiet hours, which may cross midnight. */
export function isInQuietHours(preferences: QuietHours, now: Date): boolean {
  if (!preferences.quietHoursEnabled) return false;
  const start = parseClockMinutes(preferences.quietHoursStart);
  const end = parseClockMinutes(preferences.quietHoursEnd);
  if (start === null || end === null || start === end) return false;
  const minute = now.getHours() * 60 + now.getMinutes();
  return start < end ? minute >= start && minute < end : minute >= start || minute < end;
}
