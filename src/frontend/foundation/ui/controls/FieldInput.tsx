import { type ComponentPropsWithRef, useId } from 'react';
import { classNames } from '../classNames';
import styles from './FieldInput.module.css';

export interface FieldInputProps extends ComponentPropsWithRef<'input'> {
  label?: string;
  /** What is wrong with the value, shown under the input. */
  error?: string;
  fullWidth?: boolean;
  /** Extra style classes of the outer box; `className` goes to the input. */
  containerClassName?: string;
}

export function FieldInput({
  label,
  error,
  fullWidth = false,
  containerClassName,
  id,
  className,
  ...rest
}: FieldInputProps) {
  const ownId = `field-input-${useId()}`;
  const inputId = id ?? ownId;
  const errorId = `${inputId}-error`;
  return (
    <div className={classNames(styles.field, fullWidth && styles.fullWidth, containerClassName)}>
      {label && (
        <label className={styles.label} htmlFor={inputId}>
          {label}
        </label>
      )}
      <input
        id={inputId}
        className={classNames(styles.input, error && styles.error, className)}
        aria-invalid={error ? true : undefined}
        aria-describedby={error ? errorId : undefined}
        {...rest}
      />
      {error && (
        <span id={errorId} className={styles.errorText}>
          {error}
        </span>
      )}
    </div>
  );
}
FieldInput.displayName = 'FieldInput';
