import { type RefObject, useEffect, useState } from 'react';
import type { RichTextAreaHandle } from '../editor';

type Popup = 'picker' | 'commands';

/** The one popup that is open above the composer. */
export function usePopup(editor: RefObject<RichTextAreaHandle | null>) {
  const [open, setOpen] = useState<Popup | null>(null);

  // Heard on the document: the buttons that open these take no focus, and an Escape that nobody takes closes the chat.
  useEffect(() => {
    if (!open) return;
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
      event.preventDefault();
      setOpen(null);
      editor.current?.focus();
    };
    document.addEventListener('keydown', closeOnEscape);
    return () => document.removeEventListener('keydown', closeOnEscape);
  }, [open, editor]);

  return {
    open,
    close: () => setOpen(null),
    toggle: (popup: Popup) => setOpen((last) => (last === popup ? null : popup)),
  };
}
