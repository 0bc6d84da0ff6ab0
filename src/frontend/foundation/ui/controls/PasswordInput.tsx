import { type KeyboardEvent, useState } from 'react';
import { Hide, Show } from '../../icons';
import { keyStops } from '../focus/keyStops';
import { FieldInput, type FieldInputProps } from './FieldInput';
import { IconButton } from './IconButton';

export interface PasswordInputProps extends Omit<FieldInputProps, 'type' | 'trailing'> {
  /** Whether the password is visible at first. */
  showPassword?: boolean;
  /** Appended to "Show" or "Hide" in the button's accessible name. */
  toggleName?: string;
}

/** Tab leads from the first of two passwords to the second: Enter after it would otherwise show the first to everybody. */
function passOverEye(event: KeyboardEvent<HTMLInputElement>): void {
  if (event.key !== 'Tab' || event.shiftKey) return;
  const stops = keyStops(document.body);
  const next = stops[stops.indexOf(event.currentTarget) + 2];
  if (!next?.matches('[autocomplete$="password"]')) return;
  event.preventDefault();
  next.focus();
  (next as HTMLInputElement).select();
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
      onKeyDown={passOverEye}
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
