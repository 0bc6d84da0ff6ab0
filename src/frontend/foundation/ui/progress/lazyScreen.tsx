import { type ComponentType, type ReactNode, useEffect, useState } from 'react';
import { FullPageLoader } from './FullPageLoader';

export interface LazyScreen<Props> {
  (props: Props): ReactNode;
  /** Loads the code in advance. */
  preload(): void;
}

/**
 * A screen whose code is loaded when it is first shown. Unlike a suspended component, for which React shows
 * the fallback for at least 300 ms, it appears as soon as its code has loaded.
 */
export function lazyScreen<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  fallback: ReactNode = <FullPageLoader />,
): LazyScreen<Props> {
  let outcome: { Screen: ComponentType<Props> } | { error: unknown } | null = null;
  const loadOutcome = async () => {
    outcome ??= await load().then(
      (Screen) => ({ Screen }),
      (error: unknown) => ({ error }),
    );
    return outcome;
  };

  // biome-ignore lint/correctness/noComponentHookFactories: called when a module loads, once for each screen.
  function Lazy(props: Props) {
    const [loaded, setLoaded] = useState(outcome);
    useEffect(() => void loadOutcome().then(setLoaded), []);
    if (!loaded) return fallback;
    if ('error' in loaded) throw loaded.error;
    return <loaded.Screen {...props} />;
  }
  return Object.assign(Lazy, { preload: () => void loadOutcome() });
}
