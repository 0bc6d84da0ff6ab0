/** How names, dates, lengths of time, sizes and counts are written. */
export { calendarDaysAgo, type DateStyle, formatDate, fromUnixTime, isSameDay } from './dates';
export { compareNames, fullName, joinNames, usernameOf } from './names';
export { formatCount, formatCountdown, formatFileSize, formatMediaDuration } from './quantities';
