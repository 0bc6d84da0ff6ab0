import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';

/** How long after a move of the pointer a press is taken to be aimed at what lay there then. */
const AIMING_MS = 700;
const CHECK_INTERVAL_MS = 100;
/** Matches rows while messages are selected, and the row whose menu is open. */
const ROW_IN_USE = '[data-message-id]:is([data-selectable], [data-state="open"])';

/**
 * Returns whether the list must stay in place although new rows have come: they came while messages were selected,
 * a row's menu was open, text was being selected or the pointer had just moved over the list, and one of these is still
 * true.
 */
export function useHeldView(scrollerRef: RefObject<HTMLElement | null>, lastRow: unknown): boolean {
  const movedAt = useRef(Number.NEGATIVE_INFINITY);
  const isDragging = useRef(false);
  const [known, setKnown] = useState(lastRow);
  const [isHeld, setHeld] = useState(false);

  const isInUse = () =>
    isDragging.current ||
    performance.now() - movedAt.current < AIMING_MS ||
    scrollerRef.current?.querySelector(ROW_IN_USE) != null;

  if (lastRow !== known) {
    setKnown(lastRow);
    if (known !== undefined && !isHeld && isInUse()) setHeld(true);
  }

  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    const onMove = ({ buttons }: PointerEvent) => {
      movedAt.current = performance.now();
      isDragging.current = buttons > 0;
    };
    const onEnd = () => {
      isDragging.current = false;
    };
    scrollerRef.current?.addEventListener('pointermove', onMove, { signal });
    window.addEventListener('pointerup', onEnd, { signal });
    window.addEventListener('pointercancel', onEnd, { signal });
    return () => listening.abort();
  }, [scrollerRef]);

  const release = useEffectEvent(() => {
    if (!isInUse()) setHeld(false);
  });
  useEffect(() => {
    if (!isHeld) return;
    const timer = setInterval(() => release(), CHECK_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [isHeld]);

  return isHeld;
}
