import { useState } from 'react';
import { Hide, Show } from '../../icons';
import { FieldInput, type FieldInputProps } from './FieldInput';
import { IconButton } from './IconButton';

export interface PasswordInputProps extends Omit<FieldInputProps, 'type' | 'trailing'> {
  /** Whether the password is visible at first. */
  showPassword?: boolean;
  /** Appended to "Show" or "Hide" in the button's accessible name. */
  toggleName?: string;
}

/** A password field with a button that reveals the password. */
export function PasswordInput({
  showPassword = false,
  toggleName = 'password',
  ...field
}: PasswordInputProps) {
  const [isShown, setShown] = useState(showPassword);
  return (
    <FieldInput
      autoComplete="current-password"
      spellCheck={false}
      {...field}
      type={isShown ? 'text' : 'password'}
      trailing={
        <IconButton
          type="button"
          size="sm"
          aria-label={`${isShown ? 'Hide' : 'Show'} ${toggleName}`}
          disabled={field.disabled}
          onClick={() => setShown(!isShown)}
        >
          {isShown ? <Hide /> : <Show />}
        </IconButton>
      }
    />
  );
}
PasswordInput.displayName = 'PasswordInput';
