import { useState, useSyncExternalStore } from 'react';

const NARROW_WINDOW_PX = 900;

function onWindowResize(listener: () => void): () => void {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}

/** A narrow window collapses the rail for as long as it is narrow. */
export function useRailExpansion() {
  const isLocked = useSyncExternalStore(onWindowResize, () => window.innerWidth < NARROW_WINDOW_PX);
  const [isWanted, setIsWanted] = useState(true);
  const isExpanded = isWanted && !isLocked;
  return { isExpanded, isLocked, onToggleExpand: () => !isLocked && setIsWanted(!isWanted) };
}
