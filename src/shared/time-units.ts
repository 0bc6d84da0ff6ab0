/**
 * Fixed durations as plain numbers, in milliseconds unless the name ends in `SECONDS`.
 */
export const SECOND_MS = 1_000;
export const MINUTE_MS = 60 * SECOND_MS;
export const HOUR_MS = 60 * MINUTE_MS;
export const DAY_MS = 86_400_000;
export const WEEK_MS = 7 * DAY_MS;

/** Telegram counts in seconds. */
export const HOUR_SECONDS = 3_600;
export const DAY_SECONDS = 24 * HOUR_SECONDS;
