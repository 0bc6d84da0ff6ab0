import { clamp } from '../../shared/clamp';

const defaultPageSize = 50;
const greatestPageSize = 100; // messages; Telegram returns no more at once

/** The number of messages to ask Telegram for. */
export function pageSize(wanted: number | null | undefined): number {
  return clamp(Math.floor(wanted ?? defaultPageSize) || 1, 1, greatestPageSize);
}
