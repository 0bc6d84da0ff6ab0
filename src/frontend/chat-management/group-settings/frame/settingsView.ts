import { useState } from 'react';
import { sameJson } from '../../../../shared/equality';
import type { Followed } from '../../../foundation/kit';
import type { GroupRecords, ShownGroup } from '../../group-data';

/** What every view of the editor is given. */
export interface SettingsViewProps {
  group: ShownGroup;
  /** Closes the editor. */
  onClose(): void;
  /** A change has made the basic group a supergroup, which is a chat of its own. */
  onUpgrade(newChatId: number): void;
}

/** How far a view is with reading what it shows. */
export interface Reading {
  isRead: boolean;
  hasFailed: boolean;
  retry(): unknown;
}

export function readingOf({ value, error, refresh }: Followed<unknown>): Reading {
  return { isRead: value !== undefined, hasFailed: error !== undefined, retry: refresh };
}

export interface Draft<Values> {
  /** What was read, under what the user changed; undefined until it was read. */
  values: Values | undefined;
  change(changes: Partial<Values>): void;
  reading: Reading;
  /** The fields that now differ from what was read; undefined when none does. */
  changed: Partial<Values> | undefined;
}

function changesOf<Values extends object>(edits: Partial<Values>, read: Values): Partial<Values> | undefined {
  const keys = Object.keys(edits) as (keyof Values)[];
  const changed = keys.filter((key) => !sameJson(edits[key], read[key]));
  if (changed.length === 0) return undefined;
  return Object.fromEntries(changed.map((key) => [key, edits[key]])) as Partial<Values>;
}

/** The values of one view. A field follows Telegram until the user changes it; there are no start values. */
export function useDraft<Values extends object>(
  group: ShownGroup,
  valuesOf: (records: GroupRecords) => Values,
): Draft<Values> {
  const [edits, setEdits] = useState<Partial<Values>>({});
  const read = group.records && valuesOf(group.records);
  const values = read && { ...read, ...edits };
  return {
    values,
    change: (changes) => setEdits((earlier) => ({ ...earlier, ...changes })),
    reading: { isRead: values !== undefined, hasFailed: group.hasFailed, retry: group.refresh },
    changed: read && changesOf(edits, read),
  };
}
