import { useEffect } from 'react';
import { useMainChatStore } from '../../../foundation/stores';
import { usePersistentViewActive } from '../../../foundation/ui';
import { focusMessageFieldSoon } from '../editor';

/** The last opening of a chat that received focus: a composer mounted again later must not take it back. */
let focusedOpening = '';

/** Focuses the editor when its chat or topic is opened. */
export function useFocusOnOpening(draftKey: string): void {
  const opening = `${useMainChatStore((state) => state.selectionCount)}:${draftKey}`;
  const isOnScreen = usePersistentViewActive();
  useEffect(() => {
    // When the user returns from another screen or from a post's comments, the editor is focused again.
    if (!isOnScreen) focusedOpening = '';
    if (!isOnScreen || opening === focusedOpening) return;
    return focusMessageFieldSoon(() => {
      focusedOpening = opening;
    });
  }, [opening, isOnScreen]);
}
