import { useState } from 'react';
import { createStore } from '../../../foundation/stores';

interface Entry<Value> {
  value: Value;
  /** The stored value at the time of editing. */
  over: Value;
  isRefused?: boolean;
}

type Change<Value> = (entry: Entry<Value> | undefined) => Entry<Value> | undefined;

export interface Draft<Value> {
  /** The edited value, else the stored one. */
  value: Value;
  isRefused: boolean;
  enter(value: Value): void;
  /** Returns to the stored value, unless the user has changed the draft meanwhile. */
  settle(value: Value): void;
  /** Marks the value as rejected, unless the user has changed the draft meanwhile. */
  refuse(value: Value): void;
}

const useNamedDrafts = createStore<Record<string, Entry<unknown> | undefined>>('account', () => ({}));

/**
 * The user's edit of a stored value. It is discarded with its view, and when the stored value changes. A
 * draft with a name is kept in both cases, until it is settled.
 */
export function useDraft<Value>(stored: Value, name?: string): Draft<Value> {
  const [own, setOwn] = useState<Entry<Value>>();
  const named = useNamedDrafts((drafts) => (name ? drafts[name] : undefined)) as Entry<Value> | undefined;
  const entry = named ?? (own?.over === stored ? own : undefined);

  function change(next: Change<Value>): void {
    if (name)
      useNamedDrafts.setState((drafts) => ({ [name]: next(drafts[name] as Entry<Value> | undefined) }));
    else setOwn(next);
  }
  return {
    value: entry ? entry.value : stored,
    isRefused: entry?.isRefused ?? false,
    enter: (value) => change(() => ({ value, over: stored })),
    settle: (value) => change((now) => (now?.value === value ? undefined : now)),
    refuse: (value) => change((now) => (now?.value === value ? { ...now, isRefused: true } : now)),
  };
}
