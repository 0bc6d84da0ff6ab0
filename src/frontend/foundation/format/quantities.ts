const SIZE_UNITS = ['B', 'KB', 'MB', 'GB', 'TB'];
const SIZE_STEP = 1024;

/** "1.5 KB": at most two decimals, in steps of 1024. */
export function formatFileSize(bytes: number | null | undefined): string {
  if (!bytes || bytes < 1) return '0 B';
  const power = SIZE_UNITS.findLastIndex((_, index) => bytes >= SIZE_STEP ** index);
  return `${Number((bytes / SIZE_STEP ** power).toFixed(2))} ${SIZE_UNITS[power]}`;
}

/** "1:05". Minutes are not split into hours; an unknown or negative length reads "0:00". */
export function formatMediaDuration(seconds: number): string {
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0;
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

/** "01:05", which keeps its width while counting down. */
export function formatCountdown(seconds: number): string {
  return formatMediaDuration(seconds).padStart('mm:ss'.length, '0');
}

/** "1 member", "3 members". */
export function formatCount(count: number, singular: string, plural = `${singular}s`): string {
  return `${count} ${count === 1 ? singular : plural}`;
}
