import { useState, useSyncExternalStore } from 'react';

const NARROW_WINDOW_PX = 900;

function onWindowResize(listener: () => void): () => void {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}

/** Whether the window is too narrow to expand the rail. */
export const useIsRailLocked = () =>
  useSyncExternalStore(onWindowResize, () => window.innerWidth < NARROW_WINDOW_PX);

/** The state of the rail, which is always collapsed in a narrow window. */
export function useRailExpansion() {
  const isLocked = useIsRailLocked();
  const [isWanted, setIsWanted] = useState(true);
  const isExpanded = isWanted && !isLocked;
  return { isExpanded, isLocked, onToggleExpand: () => !isLocked && setIsWanted(!isWanted) };
}
