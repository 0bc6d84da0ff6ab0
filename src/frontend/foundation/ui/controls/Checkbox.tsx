import type { Ref } from 'react';
import { CheckMark } from '../CheckMark';
import { classNames } from '../classNames';
import styles from './Checkbox.module.css';
import { pressToggle } from './pressToggle';

export interface CheckboxProps {
  checked: boolean;
  /** Receives the opposite of `checked`. */
  onChange: (checked: boolean) => void;
  disabled?: boolean;
  /** Only some of the items that the box represents are checked: it shows a dash. */
  indeterminate?: boolean;
  label?: string;
  /** `pill` holds box and label in a 40 px high pill. */
  variant?: 'default' | 'pill';
  id?: string;
  'aria-label'?: string;
  className?: string;
  ref?: Ref<HTMLButtonElement>;
}

export function Checkbox({
  checked,
  onChange,
  disabled = false,
  indeterminate = false,
  label,
  variant = 'default',
  id,
  'aria-label': ariaLabel,
  className,
  ref,
}: CheckboxProps) {
  const isPill = variant === 'pill';
  return (
    // biome-ignore lint/a11y/useSemanticElements: a native checkbox can't hold its own label and glyph.
    <button
      ref={ref}
      type="button"
      role="checkbox"
      id={id}
      aria-checked={indeterminate ? 'mixed' : checked}
      aria-label={ariaLabel ?? label}
      disabled={disabled}
      className={classNames(
        isPill ? styles.pill : styles.checkbox,
        !isPill && label && styles.withLabel,
        checked && styles.checked,
        indeterminate && styles.indeterminate,
        disabled && styles.disabled,
        className,
      )}
      {...pressToggle(checked, onChange, disabled)}
    >
      <span className={styles.box}>
        {indeterminate ? <span className={styles.dash} /> : checked && <CheckMark size={16} />}
      </span>
      {label && <span className={styles.label}>{label}</span>}
    </button>
  );
}
Checkbox.displayName = 'Checkbox';
