import { type RefObject, useEffect, useState } from 'react';
import { joinRings, TEXT_FIELD } from '../../../foundation/ui';
import { appendToDraft, writableDraft } from '../drafts';
import { attachClipboardMedia, attachDroppedFiles } from './incomingFiles';

const MIDDLE_BUTTON = 1;

/**
 * Attaches what is pasted or dropped on `area` to the draft with this key, except while a sent message is
 * being edited or the footer shows no composer. Returns whether files are being dragged over the area.
 */
export function usePasteAndDrop(area: RefObject<HTMLElement | null>, draftKey: string | null): boolean {
  const [isDragging, setIsDragging] = useState(false);
  useEffect(() => {
    if (area.current && draftKey !== null) return listen(area.current, draftKey, setIsDragging);
  }, [area, draftKey]);
  return isDragging;
}

function listen(
  area: HTMLElement,
  draftKey: string,
  setIsDragging: (isDragging: boolean) => void,
): () => void {
  const listeners = new AbortController();
  /** A drag enters a child before it leaves the parent, so enter and leave events are counted. */
  let depth = 0;
  const setDepth = (next: number) => {
    depth = Math.max(0, next);
    setIsDragging(depth > 0);
  };

  function onFileDrag(
    type: 'dragenter' | 'dragover' | 'dragleave' | 'drop',
    handle: (data: DataTransfer) => void,
  ) {
    const listener = (event: DragEvent) => {
      // Dragged text is handled by the editor.
      if (!event.dataTransfer?.types.includes('Files')) return;
      // Also for files that are not accepted: otherwise the browser would open them in place of the page.
      event.preventDefault();
      event.stopPropagation();
      handle(event.dataTransfer);
    };
    area.addEventListener(type, listener, { signal: listeners.signal });
  }

  onFileDrag('dragenter', () => setDepth(writableDraft(draftKey) ? depth + 1 : 0));
  onFileDrag('dragleave', () => setDepth(depth - 1));
  onFileDrag('dragover', (data) => {
    data.dropEffect = writableDraft(draftKey) ? 'copy' : 'none';
  });
  onFileDrag('drop', ({ files }) => {
    setDepth(0);
    const draft = writableDraft(draftKey);
    if (draft) attachDroppedFiles(draft, [...files]);
  });
  area.addEventListener('paste', (event) => paste(event, draftKey), { signal: listeners.signal });
  const onMouseUp = (event: MouseEvent) => {
    const isField = event.target instanceof Element && event.target.closest(TEXT_FIELD);
    // On Linux, the middle button would paste whatever was last selected.
    if (event.button === MIDDLE_BUTTON && !isField) event.preventDefault();
  };
  area.addEventListener('mouseup', onMouseUp, { signal: listeners.signal });

  return () => {
    listeners.abort();
    setDepth(0);
  };
}

function paste(event: ClipboardEvent, draftKey: string): void {
  const { clipboardData, target } = event;
  const draft = writableDraft(draftKey);
  if (!clipboardData || !draft) return;
  if (attachClipboardMedia(draft, clipboardData)) {
    event.preventDefault();
    return;
  }

  // The editor calls preventDefault for text that it has pasted itself.
  const isField = target instanceof Element && target.closest('input, textarea, [contenteditable="true"]');
  const text = joinRings(clipboardData.getData('text/plain'));
  if (event.defaultPrevented || isField || !text) return;
  event.preventDefault();
  appendToDraft(draftKey, text);
}
