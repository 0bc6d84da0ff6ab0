import { type ChangeEvent, useEffect, useRef } from 'react';
import { useLatest } from '../../../foundation/kit';
import { SAVE_FAILED } from '../common/reading';
import { useDraft } from '../common/useDraft';

type TextControl = HTMLInputElement | HTMLTextAreaElement;

interface SavedFieldOptions {
  /** The key under which the text is kept until it is saved. */
  name: string;
  stored: string;
  save(text: string): Promise<unknown>;
  /** Returns what is accepted of the text in the field, which was `before` until now. */
  accept?(field: TextControl, before: string): string;
}

/**
 * Props for a text field that is saved on blur. A rejected text stays in the field with an error message,
 * even if the rejection arrives after the section was closed.
 */
export function useSavedField({ name, stored, save, accept = (field) => field.value }: SavedFieldOptions) {
  const { value, isRefused, enter, settle, refuse } = useDraft(stored, name);

  async function leave(): Promise<void> {
    try {
      if (value !== stored) await save(value);
      settle(value);
    } catch {
      refuse(value); // the caller's `save` has logged why
    }
  }
  // A field gets no `blur` event when it is unmounted with its screen, or closed with the window.
  const hasFocus = useRef(false);
  const latest = useLatest(leave);
  useEffect(() => {
    const save = () => {
      if (hasFocus.current) void latest.current();
    };
    window.addEventListener('pagehide', save);
    return () => {
      window.removeEventListener('pagehide', save);
      save();
    };
  }, [latest]);

  return {
    value,
    error: isRefused ? SAVE_FAILED : null,
    onChange: ({ target }: ChangeEvent<TextControl>) => enter(accept(target, value)),
    onFocus() {
      hasFocus.current = true;
    },
    onBlur() {
      hasFocus.current = false;
      void leave();
    },
  };
}
