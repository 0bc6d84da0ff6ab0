import { type RefObject, useEffect } from 'react';
import type { JumpTarget } from '../history';

/** Gives the focus to the message of a jump that asks for it, as soon as it can have it. */
export function useJumpFocus(scrollerRef: RefObject<HTMLElement | null>, jump: JumpTarget | null) {
  useEffect(() => {
    if (!jump) return;
    let frame = 0;
    const moveFocus = () => {
      if (!jump.takesFocus()) return;
      const row = scrollerRef.current?.querySelector<HTMLElement>(`[data-message-id="${jump.id}"]`);
      row?.focus({ preventScroll: true });
      // A row is hidden until the list has measured it.
      if (!row || document.activeElement !== row) frame = requestAnimationFrame(moveFocus);
    };
    moveFocus();
    return () => cancelAnimationFrame(frame);
  }, [scrollerRef, jump]);
}
