import { useEffect, useRef, useState } from 'react';

const SHOW_AFTER_MS = 250;
const SHOW_AT_LEAST_MS = 750;

/** Follows a flag without flickering: ignores short activity, and what is shown stays for a minimum time. */
export function useDelayedVisibility(isWanted: boolean): boolean {
  const [isShown, setIsShown] = useState(false);
  const shownAt = useRef(0);
  useEffect(() => {
    if (isWanted === isShown) return;
    const waitMs = isWanted ? SHOW_AFTER_MS : Math.max(0, SHOW_AT_LEAST_MS - (Date.now() - shownAt.current));
    const timer = setTimeout(() => {
      if (isWanted) shownAt.current = Date.now();
      setIsShown(isWanted);
    }, waitMs);
    return () => clearTimeout(timer);
  }, [isWanted, isShown]);
  return isShown;
}
