import { type RefObject, useEffect, useEffectEvent, useLayoutEffect } from 'react';
import { focusAfterDialog, leaveText, TEXT_FIELD } from '../../../foundation/ui';

export interface MessageField {
  element: HTMLElement;
  focus(): void;
  draft: {
    /** Whether the user is in the middle of it. */
    readonly isBeingWritten: boolean;
  };
}

/** The mounted fields in which a message is written: a composer's, and that for comments which may cover it. */
const fields = new Set<MessageField>();

const PRESSABLE = 'button, summary, a[href], [role="button"]';
const RIGHT_BUTTON = 2;

/** Whether text is selected, as in a message: focusing a field would clear it. */
const isSelecting = () => getSelection()?.type === 'Range';

/** Makes an element the place where the next letter typed in the conversation belongs, while it is on screen. */
export function useMessageField(
  element: RefObject<HTMLElement | null>,
  focus: () => void,
  draft: MessageField['draft'],
): void {
  const takeFocus = useEffectEvent(focus);
  // In a layout effect, so that the field is known before a lost focus is restored.
  useLayoutEffect(() => {
    const field = { element: element.current!, focus: () => takeFocus(), draft };
    fields.add(field);
    return () => void fields.delete(field);
  }, [element, draft]);
}

/** Focuses the message field on screen; returns false if there is none, or a dialog covers it for now. */
function focusMessageField(): boolean {
  const field = [...fields].find(({ element }) => !element.closest('[inert]'));
  if (!field || focusAfterDialog(field.element)) return false;
  field.focus();
  return true;
}

/** Focuses it once the menu or dialog that led here has restored the previous focus. The returned function cancels it. */
export function focusMessageFieldSoon(onFocus = () => {}): () => void {
  const timer = setTimeout(() => {
    onFocus();
    focusMessageField();
  });
  return () => clearTimeout(timer);
}

/**
 * Lets the user go on writing whatever was pressed in the conversation: a mouse press on a control leaves the focus
 * in the text field that has it, or else moves it to the message field. That field also gets the focus when the
 * focused control is removed, and what is typed while something without a use for letters has the focus. After a press
 * beside a half-written message, it also gets Enter, Backspace and Delete.
 */
export function useWritingFocus(conversation: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const area = conversation.current!;
    const listeners = new AbortController();
    const { signal } = listeners;
    let hadFocus = false;
    /** Whether the mouse has led away from a message in the middle of writing. */
    let isInterrupted = false;

    // The button of a menu keeps the event that follows this one from the page.
    document.addEventListener(
      'pointerdown',
      () => {
        isInterrupted ||= [...fields].some(
          ({ element, draft }) => element.contains(document.activeElement) && draft.isBeingWritten,
        );
      },
      { capture: true, signal },
    );

    area.addEventListener(
      'mousedown',
      (event) => {
        const target = event.target as Element;
        const isPress = event.button === RIGHT_BUTTON || target.closest(PRESSABLE);
        if (target.closest(TEXT_FIELD)) return;
        if (!isPress) return leaveText(); // whoever presses a message means the conversation
        const focused = document.activeElement as HTMLInputElement;
        const isWriting = focused.matches(TEXT_FIELD) && (area.contains(focused) || focused.value !== '');
        if (isWriting || isSelecting() || focusMessageField()) event.preventDefault();
      },
      { signal },
    );

    document.addEventListener(
      'keydown',
      (event) => {
        const { key } = event;
        const target = event.target as Element;
        if (/^(Tab|Arrow|Page|Escape)/.test(key)) isInterrupted = false;
        if (event.defaultPrevented || (target !== document.body && !area.contains(target))) return;
        const isInMessage = isInterrupted && !isSelecting() && !document.fullscreenElement;
        const isPress = key === ' ' || key === 'Enter';
        if (target.closest(isPress ? `${TEXT_FIELD}, ${PRESSABLE}` : TEXT_FIELD)) return;
        if (isPress && !isInMessage && target.closest('video')) return;
        if (key === 'Enter' && target.closest('[role="link"]')) return;
        const isShortcut = event.ctrlKey || event.metaKey || event.altKey;
        const isLetter = key.length === 1 && !isShortcut;
        const goesOn = isLetter || (isInMessage && /^(Backspace|Delete|Enter)$/.test(key));
        // The browser types and deletes where the focus is after this event, but a text is sent by the event itself.
        if (!goesOn || !focusMessageField() || key !== 'Enter') return;
        event.preventDefault();
        document.activeElement!.dispatchEvent(new KeyboardEvent(event.type, event));
      },
      { signal },
    );

    document.addEventListener(
      'focusin',
      ({ target }) => {
        hadFocus = area.contains(target as Node);
        if ((target as Element).closest('[role="menu"]')) return; // it gives the focus back
        isInterrupted &&= hadFocus && !(target as Element).matches(TEXT_FIELD);
      },
      { signal },
    );
    const isLost = () => hadFocus && document.activeElement === document.body;
    const observer = new MutationObserver(() => {
      // A list that passes the focus on to the next row comes first.
      if (isLost()) queueMicrotask(() => isLost() && focusMessageField());
    });
    observer.observe(area, { childList: true, subtree: true });

    return () => {
      listeners.abort();
      observer.disconnect();
    };
  }, [conversation]);
}
