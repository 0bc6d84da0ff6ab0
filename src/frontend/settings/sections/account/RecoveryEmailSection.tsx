/*
 * Shows, changes, verifies and removes the email address used for password recovery. The store
 * holds the saved address and whether it is verified; the component holds only the drafts and
 * messages. Each button builds a `Step`, and one shared action runs it, publishes the new status
 * to the store and drops the drafts. Because of that single action, one busy flag blocks all
 * controls together.
 */
import { type FormEvent, useState } from 'react';
import { useAsyncAction, useFollow } from '../../../foundation/kit';
import {
  confirmRecoveryEmail,
  emitRecoveryEmailStatus,
  isValidEmail,
  normalizeEmail,
  type RecoveryEmailStatus,
  removeRecoveryEmail,
  resendRecoveryEmailCode,
  updateRecoveryEmail,
  useRecoveryEmailStore,
} from '../../../foundation/session';
import {
  Alert,
  Badge,
  Button,
  classNames,
  FieldInput,
  type FieldInputProps,
  SettingsCard,
} from '../../../foundation/ui';
import { UNKNOWN } from '../common/reading';
import styles from '../common/sections.module.css';
import { INVALID_EMAIL, recoveryEmailErrorText } from './errorTexts';

/**
 * One server operation with its texts, as run by the shared action below.
 */
interface Step {
  /** Returns the new state of the address; undefined if it is unchanged. */
  work(): Promise<[RecoveryEmailStatus, string?] | undefined>;
  success: string;
  /**
   * Passed to `recoveryEmailErrorText` together with the error; saving gives none.
   */
  failure?: string;
}

export function RecoveryEmailSection() {
  const { email, isVerified, isLoaded, isLoading, refresh } = useRecoveryEmailStore();
  const loading = useFollow('email', { read: refresh }); // another device may have changed it
  // Null means not edited, so the field follows the stored address, even when that changes
  // elsewhere. An empty string is an edit: the user has cleared the field.
  const [typed, setTyped] = useState<string | null>(null);
  const [code, setCode] = useState('');
  const [success, setSuccess] = useState<string | null>(null);
  const address = normalizeEmail(typed ?? email);
  const isSaved = email !== '' && address === email;
  const isPending = email !== '' && !isVerified;

  const step = useAsyncAction(
    async ({ work, success, failure }: Step) => {
      setSuccess(null);
      // Turns the error into readable text before the action sees it, and keeps the error itself
      // as the cause.
      const outcome = await work().catch((error: unknown) => {
        throw new Error(recoveryEmailErrorText(error, failure), { cause: error });
      });
      // Without an outcome the drafts survive, so resending a code does not wipe an address or
      // code being typed. With one, clearing `typed` makes the field show the stored address
      // again.
      if (outcome) {
        emitRecoveryEmailStatus(...outcome);
        setTyped(null);
        setCode('');
      }
      return success;
    },
    { failed: 'Recovery email', onSuccess: setSuccess },
  );
  // Until the store has loaded, the current address is unknown, so nothing can be edited or sent.
  const busy = step.busy || isLoading || !isLoaded;
  // Reports the bad address without starting a step, so no request goes out. The old success
  // message goes, lest both show at once.
  const showInvalid = () => {
    setSuccess(null);
    step.setError(INVALID_EMAIL);
  };
  const save = () =>
    isValidEmail(address)
      ? step.run({
          async work() {
            await updateRecoveryEmail(address);
            return ['pending', address];
          },
          success: 'Verification code sent. Check your recovery email.',
        })
      : showInvalid();
  const verify = () =>
    step.run({
      async work() {
        await confirmRecoveryEmail(code);
        // Uses the stored address and not the draft, since the code belongs to the address that is
        // pending even if another is being typed.
        return ['verified', email];
      },
      success: 'Recovery email verified.',
      failure: 'Could not verify this email.',
    });
  const resend = () =>
    step.run({
      async work() {
        await resendRecoveryEmailCode(email);
        return undefined;
      },
      success: 'Verification code resent.',
      failure: 'Could not resend the verification code.',
    });
  const remove = () =>
    step.run({
      async work() {
        const remaining = await removeRecoveryEmail();
        return remaining.email ? ['verified', remaining.email] : ['none'];
      },
      success: 'Recovery email removed.',
      failure: 'Could not remove recovery email.',
    });
  // Wraps a draft setter so that any edit also clears the messages of the previous step.
  const typeInto = (set: (text: string) => void) => (text: string) => {
    set(text);
    setSuccess(null);
    step.setError(null);
  };
  const status = isVerified ? 'Verified' : 'Not verified';
  // True only if nothing has ever been loaded and the read failed. If a later refresh fails, the
  // known address stays on screen without this error.
  const isUnreadable = !isLoaded && loading.error !== undefined;
  const unreadStatus = isUnreadable ? UNKNOWN : 'Loading';

  return (
    <SettingsCard title="Password recovery email" padded>
      {isLoaded && !isVerified && (
        <Alert severity="warning">
          <strong>{email ? 'Verify your recovery email' : 'Add a recovery email'}</strong>
          <p>Password recovery requires a verified email address.</p>
        </Alert>
      )}
      <div className={styles.line}>
        <div className={styles.grow}>
          Recovery email
          <p className={styles.note}>Used only for password recovery.</p>
        </div>
        <Badge variant={isVerified ? 'success' : 'neutral'}>
          {isLoaded ? (email ? status : 'Not set') : unreadStatus}
        </Badge>
      </div>
      <Entry
        type="email"
        aria-label="Recovery email"
        placeholder="you@example.com"
        value={typed ?? email}
        disabled={busy}
        onType={typeInto(setTyped)}
        action={isSaved ? 'Saved' : 'Save'}
        canSubmit={address !== '' && !isSaved}
        onSubmit={save}
      />
      {isPending && (
        <Entry
          inputMode="numeric"
          aria-label="Verification code"
          placeholder="Verification code"
          value={code}
          disabled={busy}
          onType={typeInto(setCode)}
          action="Verify"
          canSubmit={code.trim() !== ''}
          onSubmit={verify}
        />
      )}
      {isPending && <p className={styles.note}>If more than one code has arrived, use the newest.</p>}
      {email && (
        <div className={styles.line}>
          {isPending && (
            <Button size="sm" variant="tertiary" disabled={busy} onClick={resend}>
              Resend code
            </Button>
          )}
          <Button size="sm" variant="tertiary" disabled={busy} onClick={remove}>
            Remove email
          </Button>
        </div>
      )}
      {success && <Alert severity="success">{success}</Alert>}
      {step.error && <Alert severity="error">{step.error}</Alert>}
      {isUnreadable && (
        <Alert severity="error">
          {recoveryEmailErrorText(loading.error, 'Could not load recovery email.')}
        </Alert>
      )}
    </SettingsCard>
  );
}

/**
 * The field's own `onSubmit` is left out because here it takes no event.
 */
interface EntryProps extends Omit<FieldInputProps, 'onSubmit'> {
  onType(text: string): void;
  /** The button's label. */
  action: string;
  /**
   * False disables the button. By the HTML rules a disabled submit button also stops Enter from
   * submitting the form.
   */
  canSubmit: boolean;
  onSubmit(): void;
}

/** A field with a submit button; Enter submits too. */
function Entry({ onType, action, canSubmit, onSubmit, disabled, ...field }: EntryProps) {
  function submit(event: FormEvent): void {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    onSubmit();
  }
  // `noValidate` turns off the browser's own email check, so that a bad address reaches `onSubmit`
  // and gets the section's message.
  return (
    <form noValidate className={classNames(styles.line, styles.wrapping)} onSubmit={submit}>
      <FieldInput
        {...field}
        disabled={disabled}
        containerClassName={styles.entry}
        onChange={({ target }) => onType(target.value)}
      />
      <Button disabled={disabled || !canSubmit}>{action}</Button>
    </form>
  );
}
