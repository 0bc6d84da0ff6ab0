import { type RefObject, useEffect, useLayoutEffect } from 'react';
import { takeTypedAhead } from '../../../foundation/routes';
import { useMainChatStore } from '../../../foundation/stores';
import { usePersistentViewActive } from '../../../foundation/ui';
import { focusMessageFieldSoon, type RichTextAreaHandle } from '../editor';

/** The last opening of a chat that received focus: a composer mounted again later must not take it back. */
let focusedOpening = '';

/** Focuses the editor when its chat or topic is opened, and adds what was typed for the chat until then. */
export function useFocusOnOpening(draftKey: string, editor: RefObject<RichTextAreaHandle | null>): void {
  const opening = `${useMainChatStore((state) => state.selectionCount)}:${draftKey}`;
  const isOnScreen = usePersistentViewActive();
  // Before the next letter can reach the editor by itself.
  useLayoutEffect(() => {
    if (opening !== focusedOpening && isOnScreen) editor.current?.insertText(takeTypedAhead());
  }, [opening, isOnScreen, editor]);
  useEffect(() => {
    // When the user returns from another screen or from a post's comments, the editor is focused again.
    if (!isOnScreen) focusedOpening = '';
    if (!isOnScreen || opening === focusedOpening) return;
    return focusMessageFieldSoon(() => {
      focusedOpening = opening;
      editor.current?.insertText(takeTypedAhead());
    });
  }, [opening, isOnScreen, editor]);
}
