import { parseRecord } from '../../../../shared/records';

/** The Telegram object that a row of the mirror holds as JSON; null when there is none or it is unreadable. */
export function parseRawJson<Parsed extends { _: string }>(text: string | null | undefined): Parsed | null {
  return parseRecord(text) as Parsed | null;
}
