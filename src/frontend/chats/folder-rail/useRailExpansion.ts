import { useCallback, useState, useSyncExternalStore } from 'react';

const NARROW_WINDOW_PX = 900;

function onWindowResize(listener: () => void): () => void {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}

export interface RailExpansion {
  isExpanded: boolean;
  /** Whether the window is too narrow to expand the rail. */
  isLocked: boolean;
  onToggleExpand(): void;
}

/** A narrow window keeps the rail collapsed, and so it stays in a wider one until it is expanded again. */
export function useRailExpansion(): RailExpansion {
  const isLocked = useSyncExternalStore(onWindowResize, () => window.innerWidth < NARROW_WINDOW_PX);
  const [isExpanded, setExpanded] = useState(true);
  if (isLocked && isExpanded) setExpanded(false);
  const onToggleExpand = useCallback(() => setExpanded((wasExpanded) => !wasExpanded), []);
  return { isExpanded, isLocked, onToggleExpand };
}
