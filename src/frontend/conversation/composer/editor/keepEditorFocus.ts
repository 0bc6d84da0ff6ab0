import type { MouseEvent } from 'react';

/** A mouse-down handler for what stands around the editor: its buttons leave the focus and the selection alone. */
export function keepEditorFocus(event: MouseEvent): void {
  if (event.target instanceof Element && event.target.closest('button')) event.preventDefault();
}
