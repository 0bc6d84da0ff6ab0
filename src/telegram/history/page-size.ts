const defaultPageSize = 50;
const greatestPageSize = 100; // messages; Telegram answers no more at once

/** The number of messages to ask Telegram for. */
export function pageSize(wanted: number | null | undefined): number {
  return Math.min(Math.max(1, Math.floor(wanted ?? defaultPageSize) || 1), greatestPageSize);
}
