import { parseRecord } from '../../../../shared/records';

/** Parses the Telegram object that a row of the mirror stores as JSON; null if missing or invalid. */
export function parseRawJson<Parsed extends { _: string }>(text: string | null | undefined): Parsed | null {
  return parseRecord(text) as Parsed | null;
}
