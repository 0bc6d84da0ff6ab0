import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { sameJson } from '../../../../shared/equality';
import type { Followed } from '../../../foundation/kit';
import type { FollowedGroup, GroupRecords } from '../../group-data';

/** What every view of the editor is given. */
export interface SettingsViewProps {
  /** The chat as the editor was opened with it: good for its id and type, not for its settings. */
  chat: Td.chat;
  group: FollowedGroup;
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
  /** The values to send; undefined when they equal those that were read. */
  changed: Values | undefined;
}

/** The values of one view. A field follows Telegram until the user changes it; there are no start values. */
export function useDraft<Values extends object>(
  group: FollowedGroup,
  valuesOf: (records: GroupRecords) => Values,
): Draft<Values> {
  const [edits, setEdits] = useState<Partial<Values>>({});
  const read = group.records && valuesOf(group.records);
  const values = read && { ...read, ...edits };
  return {
    values,
    change: (changes) => setEdits((earlier) => ({ ...earlier, ...changes })),
    reading: { isRead: values !== undefined, hasFailed: group.hasFailed, retry: group.refresh },
    changed: sameJson(values, read) ? undefined : values,
  };
}
