import { type RefObject, useEffect, useEffectEvent, useLayoutEffect } from 'react';
import { focusAfterDialog, leaveText, TEXT_FIELD } from '../../../foundation/ui';

interface MessageField {
  element: HTMLElement;
  focus(): void;
}

/** The mounted fields in which a message is written: a composer's, and that for comments which may cover it. */
const fields = new Set<MessageField>();

const PRESSABLE = 'button, summary, a[href], [role="button"]';
const RIGHT_BUTTON = 2;

/** Makes an element the place where the next letter typed in the conversation belongs, while it is on screen. */
export function useMessageField(element: RefObject<HTMLElement | null>, focus: () => void): void {
  const takeFocus = useEffectEvent(focus);
  // In a layout effect, so that the field is known before a lost focus is restored.
  useLayoutEffect(() => {
    const field = { element: element.current!, focus: () => takeFocus() };
    fields.add(field);
    return () => void fields.delete(field);
  }, [element]);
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
 * focused control is removed, and what is typed while something without a use for letters has the focus.
 */
export function useWritingFocus(conversation: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const area = conversation.current!;
    const listeners = new AbortController();
    const { signal } = listeners;
    let hadFocus = false;

    area.addEventListener(
      'mousedown',
      (event) => {
        const target = event.target as Element;
        const isPress = event.button === RIGHT_BUTTON || target.closest(PRESSABLE);
        if (target.closest(TEXT_FIELD)) return;
        if (!isPress) return leaveText(); // whoever presses a message means the conversation
        const focused = document.activeElement as HTMLInputElement;
        const isWriting = focused.matches(TEXT_FIELD) && (area.contains(focused) || focused.value !== '');
        // Focusing a field would clear the selected text of a message.
        const isSelecting = getSelection()?.type === 'Range';
        if (isWriting || isSelecting || focusMessageField()) event.preventDefault();
      },
      { signal },
    );

    document.addEventListener(
      'keydown',
      (event) => {
        const target = event.target as Element;
        if (event.defaultPrevented || (target !== document.body && !area.contains(target))) return;
        const isShortcut = event.ctrlKey || event.metaKey || event.altKey;
        const isLetter = event.key.length === 1 && !isShortcut;
        const isUsed = target.closest(event.key === ' ' ? `${TEXT_FIELD}, ${PRESSABLE}, video` : TEXT_FIELD);
        // The browser types the letter into what has the focus after this event.
        if (isLetter && !isUsed) focusMessageField();
      },
      { signal },
    );

    document.addEventListener(
      'focusin',
      ({ target }) => {
        hadFocus = area.contains(target as Node);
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
