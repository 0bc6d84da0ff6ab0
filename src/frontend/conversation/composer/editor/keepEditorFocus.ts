import type { MouseEvent } from 'react';

/** A mousedown handler for elements around the editor, so that it keeps its focus and selection. */
export function keepEditorFocus(event: MouseEvent): void {
  if (event.target instanceof Element && event.target.closest('button')) event.preventDefault();
}
