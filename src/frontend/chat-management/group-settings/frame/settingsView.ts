import { useState } from 'react';
import { sameJson } from '../../../../shared/equality';
import type { Followed } from '../../../foundation/kit';
import type { UserStays } from '../../../foundation/routes';
import type { GroupRecords, ShownGroup } from '../../group-data';

/** The props of every view in the editor. */
export interface SettingsViewProps {
  group: ShownGroup;
  /** Closes the editor. */
  onClose(): void;
  /** Called when a change has upgraded the basic group to a supergroup, which is a new chat. */
  onUpgrade(newChatId: number, stays: UserStays): void;
}

/** The loading state of a view's values. */
export interface Reading {
  isRead: boolean;
  hasFailed: boolean;
  retry(): unknown;
}

export function readingOf({ value, error, refresh }: Followed<unknown>): Reading {
  return { isRead: value !== undefined, hasFailed: error !== undefined, retry: refresh };
}

export interface Draft<Values> {
  /** The loaded values with the user's changes applied; undefined until they have loaded. */
  values: Values | undefined;
  change(changes: Partial<Values>): void;
  reading: Reading;
  /** The fields that differ from the loaded values; undefined if there are none. */
  changed: Partial<Values> | undefined;
}

function changesOf<Values extends object>(edits: Partial<Values>, read: Values): Partial<Values> | undefined {
  const keys = Object.keys(edits) as (keyof Values)[];
  const changed = keys.filter((key) => !sameJson(edits[key], read[key]));
  if (changed.length === 0) return undefined;
  return Object.fromEntries(changed.map((key) => [key, edits[key]])) as Partial<Values>;
}

/** The values of one view. A field follows Telegram until the user changes it. */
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
