import { useEffectEvent, useLayoutEffect, useState } from 'react';

/** Lets the rows of a column take clicks during a search. */
export interface EarlyPresses {
  /** The rows that were clicked. */
  awaitedKeys: ReadonlySet<string>;
  /** Undefined while nothing is searched for. */
  onEarlyPress: ((key: string) => void) | undefined;
}

const NONE: ReadonlySet<string> = new Set();

/** Remembers which rows are clicked during a search, and calls `press` for each once it has ended. */
export function useAwaitedPresses(
  isSearching: boolean,
  press: (key: string) => void,
): EarlyPresses & { forgetPresses(): void } {
  const [awaitedKeys, setAwaitedKeys] = useState(NONE);
  const carryOut = useEffectEvent(() => {
    awaitedKeys.forEach(press);
    setAwaitedKeys(NONE);
  });
  // Before the rows are painted as if they had not been clicked.
  useLayoutEffect(() => {
    if (!isSearching) carryOut();
  }, [isSearching]);
  return {
    awaitedKeys,
    onEarlyPress: isSearching ? (key) => setAwaitedKeys((held) => new Set(held).add(key)) : undefined,
    forgetPresses: () => setAwaitedKeys(NONE),
  };
}
