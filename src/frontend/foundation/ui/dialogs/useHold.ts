import { useEffect, useState } from 'react';

const HOLD_MS = 4000;

/** True for the first seconds of a dialog's action. After that the user need not wait for it. */
export function useHold(isBusy: boolean): boolean {
  const [isOver, setOver] = useState(false);
  useEffect(() => {
    if (!isBusy) return;
    const timer = setTimeout(() => setOver(true), HOLD_MS);
    return () => {
      clearTimeout(timer);
      setOver(false);
    };
  }, [isBusy]);
  return isBusy && !isOver;
}
