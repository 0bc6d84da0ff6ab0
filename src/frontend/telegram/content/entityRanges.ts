import type * as Td from 'tdlib-types';
import { clamp } from '../../../shared/clamp';

/** A formatted text; one rebuilt from stored text has no entities. */
export type TextWithEntities = { text?: string; entities?: readonly Td.textEntity[] } | null | undefined;

/** The range of an entity, in UTF-16 code units. */
interface EntityRange {
  start: number;
  end: number;
  type: Td.TextEntityType;
}

/** The entities clipped to the text, in their original order, without empty ones. */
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
