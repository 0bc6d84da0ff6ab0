import { Slot } from 'radix-ui';
import { type ReactElement, useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { type Explained, followExplained, type TooltipSide } from './explained';
import styles from './Tooltip.module.css';

const GAP_PX = 6;
const EDGE_CLEARANCE_PX = 8;
const TITLE_BAR_PX = 36; // its buttons stay in view

export interface TooltipProps {
  /** The tooltip's text; without it only the children are rendered. */
  content: string | null | undefined;
  side?: TooltipSide;
  /** The element explained, one that can have the focus. */
  children: ReactElement;
}

/** Explains an element. A button that is only an icon needs none: it is explained by its accessible name. */
export function Tooltip({ content, side = 'top', children }: TooltipProps) {
  if (!content) return children;
  return (
    <Slot.Root data-tooltip={content} data-tooltip-side={side}>
      {children}
    </Slot.Root>
  );
}
Tooltip.displayName = 'Tooltip';

/** Renders the page's tooltips, one at a time. They don't intercept Escape or clicks. */
export function TooltipHost() {
  const [explained, setExplained] = useState<Explained | null>(null);
  useEffect(() => followExplained(setExplained), []);
  return explained && createPortal(<Bubble {...explained} />, document.body);
}

function Bubble({ element, text, side }: Explained) {
  const id = useId();
  const bubble = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const { style, offsetWidth, offsetHeight } = bubble.current!;
    const { left, top } = place(element.getBoundingClientRect(), side, offsetWidth, offsetHeight);
    Object.assign(style, { left: `${left}px`, top: `${top}px` });
  }, [element, side]);
  useEffect(() => {
    // An editor takes a change of its elements for a change of its text.
    if (element.isContentEditable) return;
    if (element.hasAttribute('aria-describedby') || element.getAttribute('aria-label') === text) return;
    element.setAttribute('aria-describedby', id);
    return () => element.removeAttribute('aria-describedby');
  }, [element, text, id]);
  return (
    <div ref={bubble} id={id} role="tooltip" className={styles.tooltip}>
      {text}
    </div>
  );
}

/** Beside the element, on the other side of it where the window ends, and never beyond the window's edges. */
function place(anchor: DOMRect, side: TooltipSide, width: number, height: number) {
  const beside = (start: number, end: number, size: number, limit: number, prefersStart: boolean) => {
    const [before, after] = [start - GAP_PX - size, end + GAP_PX];
    const fitsBefore = before >= (side === 'top' ? TITLE_BAR_PX : EDGE_CLEARANCE_PX);
    const fitsAfter = after + size <= limit - EDGE_CLEARANCE_PX;
    return (prefersStart ? fitsBefore || !fitsAfter : fitsBefore && !fitsAfter) ? before : after;
  };
  const along = (middle: number, size: number, limit: number) =>
    Math.max(EDGE_CLEARANCE_PX, Math.min(middle - size / 2, limit - EDGE_CLEARANCE_PX - size));
  const { innerWidth, innerHeight } = window;
  return side === 'top' || side === 'bottom'
    ? {
        left: along(anchor.left + anchor.width / 2, width, innerWidth),
        top: beside(anchor.top, anchor.bottom, height, innerHeight, side === 'top'),
      }
    : {
        left: beside(anchor.left, anchor.right, width, innerWidth, side === 'left'),
        top: along(anchor.top + anchor.height / 2, height, innerHeight),
      };
}
