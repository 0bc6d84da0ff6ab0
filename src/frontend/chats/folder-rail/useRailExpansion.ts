import { useState, useSyncExternalStore } from 'react';

const NARROW_WINDOW_PX = 900;

function onWindowResize(listener: () => void): () => void {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}

/** The state of the rail, which is always collapsed in a narrow window. */
export function useRailExpansion() {
  const isLocked = useSyncExternalStore(onWindowResize, () => window.innerWidth < NARROW_WINDOW_PX);
  const [isWanted, setIsWanted] = useState(true);
  const isExpanded = isWanted && !isLocked;
  return { isExpanded, isLocked, onToggleExpand: () => !isLocked && setIsWanted(!isWanted) };
}
