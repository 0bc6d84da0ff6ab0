import type * as Td from 'tdlib-types';
import { clamp } from '../../../shared/clamp';

/** A formatted text as views meet it: one rebuilt from stored text has no entities. */
export type TextWithEntities = { text?: string; entities?: readonly Td.textEntity[] } | null | undefined;

/** What an entity covers, in UTF-16 code units. */
export interface EntityRange {
  start: number;
  end: number;
  type: Td.TextEntityType;
}

/** The entities cut to the text, in their own order, without those that cover nothing. */
export function entityRanges(formatted: TextWithEntities): EntityRange[] {
  const withinText = (position: number) => clamp(position, 0, formatted?.text?.length ?? 0);
  return (formatted?.entities ?? [])
    .map(({ offset, length, type }) => ({
      start: withinText(offset),
      end: withinText(offset + length),
      type,
    }))
    .filter(({ start, end }) => end > start);
}
