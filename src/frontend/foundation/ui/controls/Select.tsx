/*
 * Wraps the Radix select as a controlled field: the owner keeps the value, while this component
 * keeps whether the list is open. A choice goes out through `onChange` and shows once the owner
 * passes it back as `value`. Key presses in the open list are checked first, and typing meant for
 * a text in use closes the list and moves the focus there. However the list closes, the focus goes
 * to such a text if there is one, else to the trigger.
 */
import { Select as Kit } from 'radix-ui';
import { type KeyboardEvent, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { CaretDown } from '../../icons';
import { CheckMark } from '../CheckMark';
import { classNames } from '../classNames';
import { isTyping } from '../focus/keyStops';
import { returnFocus } from '../focus/returnPath';
import { textInUse } from '../focus/textInUse';
import floating from '../overlays/floating.module.css';
import styles from './Select.module.css';

export interface SelectOption<Value extends string = string> {
  /** Identifies the option; not empty. */
  value: Value;
  label: string;
  disabled?: boolean;
}

export interface SelectProps<Value extends string = string> {
  options: readonly SelectOption<Value>[];
  /** The value of the chosen option, or an empty text for none. */
  value: string;
  onChange: (value: Value) => void;
  placeholder?: string;
  disabled?: boolean;
  fullWidth?: boolean;
  id?: string;
  'aria-label'?: string;
  className?: string;
}

/** A field for choosing one of a few options. */
export function Select<Value extends string>({
  options,
  value,
  onChange,
  placeholder,
  disabled = false,
  fullWidth = false,
  id,
  'aria-label': ariaLabel,
  className,
}: SelectProps<Value>) {
  const trigger = useRef<HTMLButtonElement>(null);
  // Held here instead of inside Radix so that `leadOn` can close the list itself.
  const [isOpen, setOpen] = useState(false);
  /** No letter of a text that somebody is writing picks an option. */
  const leadOn = (event: KeyboardEvent) => {
    const text = isTyping(event.nativeEvent) && textInUse();
    if (!text) return;
    // This runs in the capture phase, so the key never reaches the type-ahead of the list. The
    // default action is left alone: the browser enters the letter into whatever has the focus
    // afterwards, which is the text focused below.
    event.stopPropagation();
    flushSync(() => setOpen(false)); // the open list would take the focus back
    text.focus({ preventScroll: true });
  };
  return (
    <Kit.Root open={isOpen} onOpenChange={setOpen} value={value} onValueChange={onChange} disabled={disabled}>
      <Kit.Trigger
        ref={trigger}
        id={id}
        aria-label={ariaLabel}
        className={classNames(styles.trigger, fullWidth && styles.fullWidth, className)}
      >
        <Kit.Value dir="auto" placeholder={placeholder} />
        <Kit.Icon className={styles.caret}>
          <CaretDown size={16} />
        </Kit.Icon>
      </Kit.Trigger>
      <Kit.Portal>
        <Kit.Content
          aria-label={ariaLabel}
          position="popper"
          sideOffset={6}
          collisionPadding={12}
          onKeyDownCapture={leadOn}
          onCloseAutoFocus={(event) => {
            // Radix would otherwise focus the trigger itself and take the focus away from a text
            // that `leadOn` has just focused.
            event.preventDefault();
            returnFocus([textInUse() ?? trigger.current!]);
          }}
          className={classNames(floating.surface, styles.list)}
        >
          <Kit.Viewport className={styles.viewport}>
            {options.map((option) => (
              <Kit.Item
                key={option.value}
                value={option.value}
                disabled={option.disabled}
                className={styles.option}
              >
                <Kit.ItemText>{option.label}</Kit.ItemText>
                <Kit.ItemIndicator className={styles.mark}>
                  <CheckMark size={14} />
                </Kit.ItemIndicator>
              </Kit.Item>
            ))}
          </Kit.Viewport>
        </Kit.Content>
      </Kit.Portal>
    </Kit.Root>
  );
}
Select.displayName = 'Select';
