import { type RefObject, useCallback, useEffect } from 'react';
import { useMainChatStore } from '../../../foundation/stores';
import type { RichTextAreaHandle } from '../editor';

/** The opening of a chat that has had its focus: a composer that is drawn anew later must not take it again. */
let focusedOpening = '';

/** Puts the focus into the editor when its chat or topic is opened, and when `subject`, what is written about, changes. */
export function useEditorFocus(
  editor: RefObject<RichTextAreaHandle | null>,
  draftKey: string,
  subject: string | null,
): void {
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

  const opening = `${useMainChatStore((state) => state.openings)}:${draftKey}`;
  useEffect(() => {
    if (opening === focusedOpening) return;
    return focusSoon(() => {
      focusedOpening = opening;
    });
  }, [opening, focusSoon]);

  useEffect(() => (subject === null ? undefined : focusSoon()), [subject, focusSoon]);
}
