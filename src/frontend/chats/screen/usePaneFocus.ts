import { useLayoutEffect, useRef } from 'react';

/**
 * When the conversation replaces the list, the focus moves into it, and returns when the list is shown again.
 */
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
