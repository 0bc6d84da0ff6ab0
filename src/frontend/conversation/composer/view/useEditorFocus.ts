import { type RefObject, useCallback, useEffect } from 'react';
import { useMainChatStore } from '../../../foundation/stores';
import { usePersistentViewActive } from '../../../foundation/ui';
import type { RichTextAreaHandle } from '../editor';

/** The opening of a chat that has had its focus: a composer that is drawn anew later must not take it again. */
let focusedOpening = '';

/**
 * Puts the focus into the editor when its chat or topic is opened, and when `subject`, what is written about, changes.
 * Returns a function that does the same at any time.
 */
export function useEditorFocus(
  editor: RefObject<RichTextAreaHandle | null>,
  draftKey: string,
  subject: string | null,
): () => void {
  const focusSoon = useCallback(
    (onFocus = () => {}) => {
      // A turn later: the menu or dialog that led here gives the focus back as it closes.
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
    // Whoever comes back from another screen, or from a post's comments, writes on.
    if (!isOnScreen) focusedOpening = '';
    if (!isOnScreen || opening === focusedOpening) return;
    return focusSoon(() => {
      focusedOpening = opening;
    });
  }, [opening, isOnScreen, focusSoon]);

  useEffect(() => (subject === null ? undefined : focusSoon()), [subject, focusSoon]);
  return focusSoon;
}
