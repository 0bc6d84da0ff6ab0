/*
 * Connects a `ResizablePanel` to React. The panel object owns the width, its limits and its
 * saving; the hook subscribes to it, renders from its current size and hands the grip's mouse,
 * touch and key events on to it. A drag ends through listeners the panel puts on the window, so
 * the grip needs no handler for move or release.
 */
import {
  type KeyboardEvent,
  type MouseEvent,
  type TouchEvent,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useSyncExternalStore,
} from 'react';
import { type PanelLimits, type PanelSize, ResizablePanel } from './resizablePanel';

export interface ResizablePanelOptions extends Partial<PanelLimits> {
  storageKey: string;
  onWidthChange?: (width: number) => void;
}

export interface ResizablePanelBinding extends PanelSize {
  minWidthPx: number;
  /** The upper limit as a CSS length. */
  maxWidthCss: string;
  /** Styles for the panel: its width, which shrinks when its column is narrower. */
  style: { width: number; maxWidth: string };
  onGripMouseDown(event: MouseEvent): void;
  onGripTouchStart(event: TouchEvent): void;
  onGripKeyDown(event: KeyboardEvent): void;
  onGripDoubleClick(): void;
}

/** A panel width that the user can drag, step by keyboard or reset; attach the handlers to the grip. */
export function useResizablePanel({
  storageKey,
  defaultWidthPx = 360,
  minWidthPx = 320,
  maxWidthPx = 560,
  maxViewportFraction = 0.4,
  initialWidthPx,
  onWidthChange,
}: ResizablePanelOptions): ResizablePanelBinding {
  // The limits are listed one by one because callers may pass a new options object at every
  // render. A change to any of them builds a new panel, which reads the saved width again.
  const panel = useMemo(
    () =>
      new ResizablePanel({
        storageKey,
        defaultWidthPx,
        minWidthPx,
        maxWidthPx,
        maxViewportFraction,
        initialWidthPx,
      }),
    [storageKey, defaultWidthPx, minWidthPx, maxWidthPx, maxViewportFraction, initialWidthPx],
  );
  // Both functions are fields bound to the panel, so they stay the same between renders and the
  // subscription is kept. `getSize` returns the same object until the size really changes, as
  // `useSyncExternalStore` requires.
  const size = useSyncExternalStore(panel.attach, panel.getSize);

  // Starts at the first width, so that `onWidthChange` hears of changes only, not of the width at
  // mount.
  const reported = useRef(size.width);
  const report = useEffectEvent((width: number) => onWidthChange?.(width));
  useEffect(() => {
    if (reported.current !== size.width) report(size.width);
    reported.current = size.width;
  }, [size.width]);

  // With the default limits, `maxWidthCss` is `min(560px, 40vw)`.
  return {
    ...size,
    minWidthPx,
    maxWidthCss: `min(${maxWidthPx}px, ${maxViewportFraction * 100}vw)`,
    style: { width: size.width, maxWidth: '100%' },
    onGripMouseDown(event) {
      // Only the main button drags; a right click on the grip must not start one.
      if (event.button !== 0) return;
      event.preventDefault();
      panel.startDrag(event.clientX);
    },
    onGripTouchStart({ touches }) {
      if (touches[0]) panel.startDrag(touches[0].clientX);
    },
    onGripKeyDown(event) {
      // Keys the panel doesn't handle keep their default, so Tab still leaves the grip.
      if (panel.press(event.key)) event.preventDefault();
    },
    onGripDoubleClick: panel.reset,
  };
}
