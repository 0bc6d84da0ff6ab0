import { type KeyboardEvent, useState } from 'react';
import { PasswordInput } from '../controls/PasswordInput';
import { Alert } from '../notices/Alert';
import { Dialog } from './Dialog';

export interface PasswordPromptDialogProps {
  open: boolean;
  onClose: () => void;
  /** Receives the text as typed. The dialog stays open until the caller closes it. */
  onSubmit: (password: string) => void;
  title?: string;
  description?: string;
  errorMessage?: string | null;
  submitDisabled?: boolean;
  /** Names the password that is asked for: Telegram has one of its own. */
  placeholder?: string;
  /** The confirmed action is running: the confirm button shows a spinner. */
  busy?: boolean;
  /** As for `Dialog`. */
  holdWhileBusy?: boolean;
  /** Whether the password is visible at first. */
  showPassword?: boolean;
}

/** Asks for a password before a sensitive action. It keeps the password no longer than needed. */
export function PasswordPromptDialog({ open, ...prompt }: PasswordPromptDialogProps) {
  return open ? <Prompt {...prompt} /> : null;
}
PasswordPromptDialog.displayName = 'PasswordPromptDialog';

const untouched = { password: '', isMissing: false };

function Prompt({
  onClose,
  onSubmit,
  title = 'Enter Password',
  description,
  errorMessage,
  submitDisabled = false,
  placeholder = 'Zulvo password',
  busy,
  holdWhileBusy,
  showPassword,
}: Omit<PasswordPromptDialogProps, 'open'>) {
  const [{ password, isMissing }, setEntry] = useState(untouched);
  const isBlank = password.trim() === '';
  const error = errorMessage || (isMissing && 'Password is required');

  // The button is disabled while the field is blank, so only Enter can trigger this message.
  const explainBlank = ({ key }: KeyboardEvent) => {
    if (key === 'Enter' && isBlank && !submitDisabled) setEntry({ password, isMissing: true });
  };

  return (
    <Dialog
      isOpen
      size="sm"
      title={title}
      description={description}
      submitLabel="Confirm"
      busy={busy}
      holdWhileBusy={holdWhileBusy}
      submitDisabled={!busy && (submitDisabled || isBlank)}
      onSubmit={() => {
        setEntry(untouched);
        onSubmit(password);
      }}
      onClose={() => {
        setEntry(untouched);
        onClose();
      }}
    >
      {error && <Alert severity="error">{error}</Alert>}
      <PasswordInput
        label="Password"
        placeholder={placeholder}
        fullWidth
        showPassword={showPassword}
        value={password}
        disabled={busy}
        onChange={({ target }) => setEntry({ password: target.value, isMissing: false })}
        onKeyDown={explainBlank}
      />
    </Dialog>
  );
}
