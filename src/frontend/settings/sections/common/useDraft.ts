import { useState } from 'react';
import { mergeEdits } from '../../../../shared/merge-edits';
import { createStore } from '../../../foundation/stores';

interface Entry<Value> {
  value: Value;
  /** The stored value at the time of editing. */
  over: Value;
  isRefused?: boolean;
}

type Change<Value> = (entry: Entry<Value> | undefined) => Entry<Value> | undefined;

export interface Draft<Value> {
  /** The stored value with the user's edits. */
  value: Value;
  isRefused: boolean;
  enter(value: Value): void;
  /** Lays the edits over the value as it was read just now. */
  over(current: Value): Value;
  /** Returns to the stored value, unless the user has changed the draft meanwhile. */
  settle(value: Value): void;
  /** Marks the value as rejected, unless the user has changed the draft meanwhile. */
  refuse(value: Value): void;
}

const useNamedDrafts = createStore<Record<string, Entry<unknown> | undefined>>('account', () => ({}));

/**
 * The user's edits of a stored value, which may change elsewhere meanwhile: what the user has not touched follows it. A
 * draft with a name outlives its view, until it is settled.
 */
export function useDraft<Value>(stored: Value, name?: string): Draft<Value> {
  const [own, setOwn] = useState<Entry<Value>>();
  const named = useNamedDrafts((drafts) => (name ? drafts[name] : undefined)) as Entry<Value> | undefined;
  const entry = named ?? own;
  const over = (current: Value) => (entry ? mergeEdits(entry.over, entry.value, current) : current);
  const value = named ? named.value : over(stored);

  function change(next: Change<Value>): void {
    if (name)
      useNamedDrafts.setState((drafts) => ({ [name]: next(drafts[name] as Entry<Value> | undefined) }));
    else setOwn(next);
  }
  return {
    value,
    isRefused: entry?.isRefused ?? false,
    enter: (value) => change(() => ({ value, over: stored })),
    over,
    settle: (value) => change((now) => (now?.value === value ? undefined : now)),
    refuse: (value) => change((now) => (now?.value === value ? { ...now, isRefused: true } : now)),
  };
}
