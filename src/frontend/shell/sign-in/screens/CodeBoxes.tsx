/*
 * Edits a login code as a row of one-digit inputs. The boxes hold no state of their own: each
 * shows one character of `code`, and typing, Backspace and paste compute a whole new code for
 * `onChange`, then move the focus.
 */
import { type ChangeEvent, type ClipboardEvent, type KeyboardEvent, useRef } from 'react';
import { useFocusWhen } from '../../../foundation/ui';
import { digitsOf } from '../authorizationStates';
import { withCodeDigit } from './codeEditing';
import styles from './fields.module.css';

export interface CodeBoxesProps {
  code: string;
  length: number;
  disabled: boolean;
  isInvalid: boolean;
  onChange(code: string): void;
}

/** An input for each digit of the login code. */
export function CodeBoxes({ code, length, disabled, isInvalid, onChange }: CodeBoxesProps) {
  const row = useRef<HTMLFieldSetElement>(null);
  // Clamps the index to the existing boxes, so callers may step past either end. With 5 boxes,
  // index 5 focuses box 4 and index -1 focuses box 0.
  const focusBox = (index: number) =>
    row.current?.querySelectorAll('input')[Math.max(0, Math.min(index, length - 1))]?.focus();

  // When the boxes are enabled, the target is the first box after the code so far, or the last box
  // if the code is full.
  useFocusWhen(!disabled, () => focusBox(code.length));

  function type(index: number, { target }: ChangeEvent<HTMLInputElement>): void {
    // The digit before the caret is the new one, whether it was typed before or after the old one.
    const digit = digitsOf(target.value.slice(0, target.selectionStart ?? undefined)).slice(-1);
    onChange(withCodeDigit(code, length, index, digit));
    // Input without a digit empties the box and leaves the focus in it.
    if (digit) focusBox(index + 1);
  }

  function erase(index: number, event: KeyboardEvent): void {
    if (event.key !== 'Backspace') return;
    // Otherwise the browser would also delete the character and fire a change event, which `type`
    // would handle as a second edit.
    event.preventDefault();
    // A blank in the code counts as an empty box. Backspace there only moves to the previous box;
    // erasing that digit takes another press.
    if (code[index]?.trim()) onChange(withCodeDigit(code, length, index, ''));
    else focusBox(index - 1);
  }

  function paste(event: ClipboardEvent): void {
    event.preventDefault();
    // The pasted text replaces the whole code, whichever box has the focus. Digits beyond `length`
    // are dropped.
    const pasted = digitsOf(event.clipboardData.getData('text')).slice(0, length);
    onChange(pasted);
    focusBox(pasted.length);
  }

  return (
    <fieldset
      ref={row}
      className={styles.codeBoxes}
      aria-label="Login code"
      disabled={disabled}
      onPaste={paste}
    >
      {Array.from({ length }, (_, index) => index).map((index) => (
        <input
          key={index}
          className={styles.codeBox}
          inputMode="numeric"
          autoComplete="off"
          aria-label={`Code digit ${index + 1}`}
          aria-invalid={isInvalid}
          value={code[index]?.trim() ?? ''}
          onChange={(event) => type(index, event)}
          onKeyDown={(event) => erase(index, event)}
        />
      ))}
    </fieldset>
  );
}
