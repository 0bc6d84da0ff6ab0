import { useLayoutEffect, useRef } from 'react';

/** Where the conversation takes the list's place, the focus goes with the user: into it, and back to where it was. */
export function usePaneFocus(isListShown: boolean) {
  const listColumn = useRef<HTMLDivElement>(null);
  const chatArea = useRef<HTMLDivElement>(null);
  const left = useRef<HTMLElement>(null);

  useLayoutEffect(() => {
    const focused = document.activeElement as HTMLElement | null;
    if (isListShown) {
      if (focused === document.body) left.current?.focus({ preventScroll: true });
      left.current = null;
    } else if (listColumn.current?.contains(focused)) {
      left.current = focused;
      chatArea.current?.focus({ preventScroll: true });
    }
  }, [isListShown]);

  return { listColumn, chatArea };
}
