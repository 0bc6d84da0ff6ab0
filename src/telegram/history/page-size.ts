import { clamp } from '../../shared/clamp';

const DEFAULT_PAGE_SIZE = 50;
const MAX_PAGE_SIZE = 100; // messages; Telegram returns no more at once

/** The number of messages to ask Telegram for. */
export function pageSize(wanted: number | null | undefined): number {
  return clamp(Math.floor(wanted ?? DEFAULT_PAGE_SIZE) || 1, 1, MAX_PAGE_SIZE);
}
