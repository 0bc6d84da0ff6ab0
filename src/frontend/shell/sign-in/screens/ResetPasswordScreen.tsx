/*
 * Renders both stages of a password reset in one form. In the `request` stage it only offers to
 * send a code; in the `confirm` stage it asks for that code and a new password with its
 * confirmation. The parent owns the stage and all values, and the stage decides which callback a
 * submit reaches. Moving from one stage to the other is therefore up to the parent, after
 * `onRequestCode`.
 */
import { supportEmail } from '../../../foundation/config';
import { FieldInput } from '../../../foundation/ui';
import { isPasswordValid } from '../passwordRules';
import styles from './fields.module.css';
import { PasswordField } from './PasswordField';
import { PasswordMismatch, PasswordRequirementList } from './PasswordRequirementList';
import {
  DifferentNumberButton,
  FormError,
  FormLink,
  FormLinks,
  FormNote,
  PhoneNumber,
  SignInForm,
  SubmitButton,
  TextButton,
} from './SignInForm';

interface ResetPasswordScreenProps {
  stage: 'request' | 'confirm';
  resolvedPhoneNumber: string;
  /** The masked address that the code was sent to. */
  deliveryDestination?: string;
  /**
   * Kept as typed, including spaces around it; this screen trims it only to see whether it is
   * empty.
   */
  resetCode: string;
  newPassword: string;
  newPasswordConfirm: string;
  error: string | null;
  setResetCode(code: string): void;
  setNewPassword(password: string): void;
  setNewPasswordConfirm(password: string): void;
  /**
   * Reached by submitting in the `request` stage, where the button is always enabled because there
   * is nothing to fill in.
   */
  onRequestCode(): void;
  /**
   * Reached by submitting in the `confirm` stage, and only once `canReset` holds. It takes no
   * arguments, so the parent uses the values that it holds.
   */
  onSubmitNewPassword(): void;
  onBackToSignIn(): void;
  onResetLogin(): void;
}

export function ResetPasswordScreen(props: ResetPasswordScreenProps) {
  const { resetCode, newPassword, newPasswordConfirm, deliveryDestination } = props;
  const isConfirming = props.stage === 'confirm';
  // Checks the form only, not whether the code is right. A code of "   " counts as empty.
  // "Abcdef1!" in both password fields passes, while "Abcdefg1" fails because it has no symbol.
  const canReset =
    resetCode.trim() !== '' && isPasswordValid(newPassword) && newPassword === newPasswordConfirm;
  // The leading space belongs to the optional part, so without a destination the sentence has no
  // double space.
  const destination = deliveryDestination ? ` (${deliveryDestination})` : '';
  return (
    <SignInForm
      title="Reset your Zulvo password"
      subtitle={
        isConfirming ? (
          `Enter the code sent to your recovery email${destination} and choose a new password.`
        ) : (
          <>
            We'll send a reset code to the recovery email for{' '}
            <PhoneNumber>{props.resolvedPhoneNumber}</PhoneNumber>.
          </>
        )
      }
      onSubmit={isConfirming ? props.onSubmitNewPassword : props.onRequestCode}
    >
      {isConfirming && (
        <>
          <FieldInput
            autoFocus
            fullWidth
            className={styles.input}
            inputMode="numeric"
            autoComplete="off"
            aria-label="Reset code"
            placeholder="Reset code"
            value={resetCode}
            onChange={(event) => props.setResetCode(event.target.value)}
          />
          <PasswordField
            placeholder="New Zulvo password"
            toggleName="new Zulvo password"
            value={newPassword}
            onChange={props.setNewPassword}
          />
          <PasswordField
            placeholder="Confirm new Zulvo password"
            toggleName="new password confirmation"
            value={newPasswordConfirm}
            onChange={props.setNewPasswordConfirm}
          />
          <PasswordRequirementList password={newPassword} />
          <PasswordMismatch password={newPassword} confirmation={newPasswordConfirm} />
        </>
      )}
      <FormError>{props.error}</FormError>
      <SubmitButton disabled={isConfirming && !canReset}>
        {isConfirming ? 'Reset password' : 'Send reset code'}
      </SubmitButton>
      {isConfirming && <FormNote>If more than one code has arrived, use the newest.</FormNote>}
      <FormNote>
        Lost access to that email? Contact <FormLink href={`mailto:${supportEmail}`}>{supportEmail}</FormLink>
      </FormNote>
      <FormLinks>
        <TextButton onClick={props.onBackToSignIn}>Back to sign in</TextButton>
        <DifferentNumberButton onClick={props.onResetLogin} />
      </FormLinks>
    </SignInForm>
  );
}
