import { type RefObject, useCallback, useEffect } from 'react';
import { useMainChatStore } from '../../../foundation/stores';
import { usePersistentViewActive } from '../../../foundation/ui';
import type { RichTextAreaHandle } from '../editor';

/** The last opening of a chat that received focus: a composer mounted again later must not take it back. */
let focusedOpening = '';

/**
 * Focuses the editor when its chat or topic is opened, and when `subject` changes (the message replied to or
 * edited). Returns a function that focuses it at any time.
 */
export function useEditorFocus(
  editor: RefObject<RichTextAreaHandle | null>,
  draftKey: string,
  subject: string | null,
): () => void {
  const focusSoon = useCallback(
    (onFocus = () => {}) => {
      // Delayed, because the menu or dialog that led here restores the previous focus when it closes.
      const timer = setTimeout(() => {
        onFocus();
        editor.current?.focus();
      });
      return () => clearTimeout(timer);
    },
    [editor],
  );

  const opening = `${useMainChatStore((state) => state.selectionCount)}:${draftKey}`;
  const isOnScreen = usePersistentViewActive();
  useEffect(() => {
    // When the user returns from another screen or from a post's comments, the editor is focused again.
    if (!isOnScreen) focusedOpening = '';
    if (!isOnScreen || opening === focusedOpening) return;
    return focusSoon(() => {
      focusedOpening = opening;
    });
  }, [opening, isOnScreen, focusSoon]);

  useEffect(() => (subject === null ? undefined : focusSoon()), [subject, focusSoon]);
  return focusSoon;
}
