/** Formatting of names, dates, durations, sizes and counts. */
export { calendarDaysAgo, formatDate, fromUnixTime, isSameDay } from './dates';
export { compareNames, fullName, joinNames, usernameOf } from './names';
export { formatCount, formatCountdown, formatFileSize, formatMediaDuration } from './quantities';
