/*
 * Keeps which popup is open as one value, so opening one replaces the other; Escape closes it and
 * returns the focus to the editor, while `close` leaves the focus where it is.
 */
import { type RefObject, useState } from 'react';
import { useEscape } from '../../../foundation/ui';
import type { RichTextAreaHandle } from '../editor';

type Popup = 'picker' | 'commands';

/** The one popup that is open above the composer. */
export function usePopup(editor: RefObject<RichTextAreaHandle | null>) {
  const [open, setOpen] = useState<Popup | null>(null);
  const dismiss = () => {
    setOpen(null);
    editor.current?.focus();
  };
  useEscape(open && dismiss);

  return {
    open,
    close: () => setOpen(null),
    toggle: (popup: Popup) => setOpen((last) => (last === popup ? null : popup)),
  };
}
