import { useState, useSyncExternalStore } from 'react';

const NARROW_WINDOW_PX = 900;

function onWindowResize(listener: () => void): () => void {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}

/** A narrow window collapses the rail and keeps it so; only the toggle expands it again. */
export function useRailExpansion() {
  const isLocked = useSyncExternalStore(onWindowResize, () => window.innerWidth < NARROW_WINDOW_PX);
  const [isExpanded, setIsExpanded] = useState(true);
  if (isLocked && isExpanded) setIsExpanded(false);
  return { isExpanded, isLocked, onToggleExpand: () => setIsExpanded(!isExpanded && !isLocked) };
}
