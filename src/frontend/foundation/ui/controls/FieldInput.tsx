/*
 * Puts a native input and an optional trailing element inside `Field`, whose render callback
 * supplies the id, classes, read-only state and error attributes.
 */
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { Field, type FieldProps } from './Field';
import styles from './FieldInput.module.css';

export interface FieldInputProps extends ComponentPropsWithRef<'input'>, FieldProps {
  /** A small button or icon at the end of the input. */
  trailing?: ReactNode;
}

export function FieldInput({
  label,
  error,
  hint,
  counter,
  fullWidth,
  containerClassName,
  id,
  className,
  trailing,
  ...rest
}: FieldInputProps) {
  // `rest` is spread after the attributes, so a caller's own `readOnly` or `aria-describedby`
  // replaces the one from `Field`.
  return (
    <Field {...{ label, error, hint, counter, fullWidth, containerClassName, id, className }}>
      {(attributes) => (
        <div className={styles.box}>
          <input {...attributes} {...rest} />
          {trailing && <span className={styles.trailing}>{trailing}</span>}
        </div>
      )}
    </Field>
  );
}
FieldInput.displayName = 'FieldInput';
