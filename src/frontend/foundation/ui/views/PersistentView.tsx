import { type CSSProperties, createContext, memo, type ReactNode, useContext, useState } from 'react';

export interface PersistentViewProps {
  /** Whether this view is currently shown. */
  active: boolean;
  /** If false, the content is mounted right away, hidden. */
  mountOnFirstActive?: boolean;
  /** A hidden `measured` view keeps its full size off screen, so that its lists and charts can measure. */
  mode?: 'display' | 'measured';
  className?: string;
  style?: CSSProperties;
  children?: ReactNode;
}

const measured = { display: 'flex', position: 'absolute', inset: 0, overflow: 'hidden' } as const;

const modeStyles = {
  display: { shown: { display: 'flex' }, hidden: { display: 'none' } },
  measured: {
    shown: { ...measured, transform: 'none', pointerEvents: 'auto', zIndex: 1 },
    hidden: { ...measured, transform: 'translateX(-200vw)', pointerEvents: 'none', zIndex: 0 },
  },
} satisfies Record<string, Record<string, CSSProperties>>;

const ActiveContext = createContext(true);

/** False while any `PersistentView` around the caller is hidden, so that work can be paused. */
export function usePersistentViewActive(): boolean {
  return useContext(ActiveContext);
}

/** Keeps a screen mounted while it is hidden, to preserve its state and scroll position. */
export const PersistentView = memo(function PersistentView({
  active,
  mountOnFirstActive = true,
  mode = 'display',
  className,
  style,
  children,
}: PersistentViewProps) {
  const isOnScreen = usePersistentViewActive() && active;
  const [isMounted, setMounted] = useState(isOnScreen || !mountOnFirstActive);
  if (isOnScreen && !isMounted) setMounted(true);
  if (!isMounted) return null;

  return (
    <div
      aria-hidden={!active}
      // Keeps the Tab key from moving the focus into a view that is off screen.
      inert={!active}
      className={className}
      style={{ minWidth: 0, minHeight: 0, ...modeStyles[mode][active ? 'shown' : 'hidden'], ...style }}
    >
      <ActiveContext value={isOnScreen}>{children}</ActiveContext>
    </div>
  );
});
PersistentView.displayName = 'PersistentView';
