/*
 * Draws an on/off switch that keeps no state of its own. A press goes through the handlers of
 * `pressToggle` to `onChange`, and the switch looks different only once the caller passes the new
 * `checked` back.
 */
import type { Ref } from 'react';
import { classNames } from '../classNames';
import { pressToggle } from './pressToggle';
import styles from './Toggle.module.css';

export interface ToggleProps {
  checked: boolean;
  /** Receives the opposite of `checked`. */
  onChange: (checked: boolean) => void;
  /**
   * Also makes the handlers of `pressToggle` ignore clicks and keys.
   */
  disabled?: boolean;
  id?: string;
  'aria-label'?: string;
  className?: string;
  ref?: Ref<HTMLButtonElement>;
}

export function Toggle({
  checked,
  onChange,
  disabled = false,
  id,
  'aria-label': ariaLabel,
  className,
  ref,
}: ToggleProps) {
  return (
    <button
      ref={ref}
      type="button"
      role="switch"
      id={id}
      aria-checked={checked}
      aria-label={ariaLabel}
      disabled={disabled}
      className={classNames(styles.toggle, checked && styles.checked, disabled && styles.disabled, className)}
      {...pressToggle(checked, onChange, disabled)}
    >
      <span className={styles.knob} />
    </button>
  );
}
Toggle.displayName = 'Toggle';
