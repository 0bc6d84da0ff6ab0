import { useLayoutEffect, useRef } from 'react';

interface Entry {
  disabled?: boolean;
  separatorBefore?: boolean;
}

/**
 * Keeps the entries of an open menu in the places where they were first shown: what has gone stays there, disabled,
 * and what is new comes last. Entries are told apart by their key.
 */
export function useSteadyEntries<Item extends Entry>(
  current: readonly Item[],
  keyOf: (item: Item) => string,
): readonly Item[] {
  const shown = useRef(current);
  const rest = [...current];
  const kept = shown.current.map((before) => {
    const index = rest.findIndex((item) => keyOf(item) === keyOf(before));
    if (index < 0) return { ...before, disabled: true };
    const [item] = rest.splice(index, 1);
    return { ...item!, separatorBefore: before.separatorBefore };
  });
  const steady = [...kept, ...rest];
  useLayoutEffect(() => {
    shown.current = steady;
  });
  return steady;
}
