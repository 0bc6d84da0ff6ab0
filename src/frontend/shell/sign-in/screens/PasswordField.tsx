import { useEffect, useRef } from 'react';
import { PasswordInput } from '../../../foundation/ui';
import styles from './fields.module.css';

interface PasswordFieldProps {
  /** The placeholder and the accessible name. */
  placeholder: string;
  /** Appended to "Show" or "Hide" in the toggle's accessible name; the placeholder by default. */
  toggleName?: string;
  value: string;
  onChange(value: string): void;
  autoFocus?: boolean;
  readOnly?: boolean;
}

export function PasswordField({
  placeholder,
  toggleName = placeholder,
  onChange,
  ...rest
}: PasswordFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  // After a refusal, the form comes back with the wrong password, which the next letter must replace.
  useEffect(() => {
    if (rest.autoFocus) field.current?.select();
  }, [rest.autoFocus]);
  return (
    <PasswordInput
      ref={field}
      fullWidth
      className={styles.input}
      aria-label={placeholder}
      placeholder={placeholder}
      toggleName={toggleName}
      onChange={(event) => onChange(event.target.value)}
      {...rest}
    />
  );
}
