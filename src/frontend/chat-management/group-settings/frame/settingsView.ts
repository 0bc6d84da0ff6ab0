import { useState } from 'react';
import { sameJson } from '../../../../shared/equality';
import { mergeEdits } from '../../../../shared/merge-edits';
import type { Followed } from '../../../foundation/kit';
import type { UserStays } from '../../../foundation/routes';
import { createStore } from '../../../foundation/stores';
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

/** The user's changes, as the values before and after them. */
interface Edits<Values> {
  before: Values;
  after: Values;
}

const applyEdits = <Values>(values: Values, { before, after }: Edits<Values>) =>
  mergeEdits(before, after, values);

/** What Telegram has not confirmed yet, by view and chat: a view that is opened again shows it as saved. */
const useSentEdits = createStore<Record<string, readonly Edits<object>[]>>('account', () => ({}));
const NOTHING_SENT: readonly Edits<never>[] = [];

export interface GroupEdits<Values> {
  /** The loaded values with the user's changes applied; undefined until they have loaded. */
  values: Values | undefined;
  change(changes: Partial<Values>): void;
  reading: Reading;
  /** The fields that differ from the loaded values; undefined if there are none. */
  changed: Partial<Values> | undefined;
  /** Applies the user's changes to values that were read later. */
  applyTo(current: Values): Values;
  /** Shows the changes as saved while this request is running, also after the view was closed. */
  sent(request: Promise<unknown>): void;
}

function changesOf<Values extends object>(values: Values, read: Values): Partial<Values> | undefined {
  const keys = Object.keys(values) as (keyof Values)[];
  const changed = keys.filter((key) => !sameJson(values[key], read[key]));
  if (changed.length === 0) return undefined;
  return Object.fromEntries(changed.map((key) => [key, values[key]])) as Partial<Values>;
}

/** The values of one view. A field follows Telegram until the user changes it. */
export function useGroupEdits<Values extends object>(
  view: string,
  group: ShownGroup,
  valuesOf: (records: GroupRecords) => Values,
): GroupEdits<Values> {
  const key = `${view} ${group.chat.id}`;
  const sent = useSentEdits((byView) => byView[key] ?? NOTHING_SENT) as readonly Edits<Values>[];
  const [edits, setEdits] = useState<Edits<Values>>();
  const read = group.records && sent.reduce(applyEdits, valuesOf(group.records));
  const withEdits = (values: Values, held = edits) => (held ? applyEdits(values, held) : values);
  const values = read && withEdits(read);
  return {
    values,
    change: (changes) =>
      read && setEdits((held) => ({ before: read, after: { ...withEdits(read, held), ...changes } })),
    reading: { isRead: values !== undefined, hasFailed: group.hasFailed, retry: group.refresh },
    changed: read && values && changesOf(values, read),
    applyTo: withEdits,
    sent(request) {
      if (!edits) return;
      const update = (next: (held: readonly Edits<object>[]) => readonly Edits<object>[]) =>
        useSentEdits.setState((byView) => ({ [key]: next(byView[key] ?? []) }));
      const forget = () => update((held) => held.filter((other) => other !== edits));
      update((held) => [...held, edits]);
      request.then(forget, forget);
    },
  };
}
