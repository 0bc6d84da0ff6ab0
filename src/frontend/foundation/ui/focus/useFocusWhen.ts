import { useEffect, useEffectEvent } from 'react';

/** Moves the focus when a component is first shown, if the condition holds then, and whenever it begins to hold. */
export function useFocusWhen(isWanted: boolean, moveFocus: () => void): void {
  const move = useEffectEvent(moveFocus);
  useEffect(() => {
    if (isWanted) move();
  }, [isWanted]);
}
