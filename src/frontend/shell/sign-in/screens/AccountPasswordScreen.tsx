/*
 * Renders the password step for an account that already exists. It keeps no state: the typed
 * password arrives as `zulvoPassword`, each edit goes back through `setZulvoPassword`, and
 * submitting calls `onContinue`. The sign-up password rules are not applied here; any password
 * that is not empty enables the button.
 */
import { Alert } from '../../../foundation/ui';
import { PasswordField } from './PasswordField';
import {
  DifferentNumberButton,
  FormError,
  FormLinks,
  FormNote,
  PhoneNumber,
  SignInForm,
  SubmitButton,
  TextButton,
} from './SignInForm';

interface AccountPasswordScreenProps {
  resolvedPhoneNumber: string;
  zulvoPassword: string;
  /**
   * Independent of `successMessage`: when both are set, both alerts appear, the success above the
   * error.
   */
  error: string | null;
  successMessage: string | null;
  setZulvoPassword(password: string): void;
  onContinue(): void;
  onForgotPassword(): void;
  /**
   * Runs when "Use a different number" is clicked; it shares no path with the form's submit.
   */
  onResetLogin(): void;
}

export function AccountPasswordScreen(props: AccountPasswordScreenProps) {
  const { resolvedPhoneNumber, zulvoPassword, successMessage } = props;
  return (
    <SignInForm
      title="Welcome back"
      subtitle={
        <>
          Enter your Zulvo password for <PhoneNumber>{resolvedPhoneNumber}</PhoneNumber>.
        </>
      }
      onSubmit={props.onContinue}
    >
      <PasswordField
        autoFocus
        placeholder="Zulvo password"
        value={zulvoPassword}
        onChange={props.setZulvoPassword}
      />
      {successMessage && <Alert severity="success">{successMessage}</Alert>}
      <FormError>{props.error}</FormError>
      <FormNote>
        By continuing, Zulvo sends a verification code and, when linking your account, your Telegram contact
        to its authentication bot.
      </FormNote>
      <SubmitButton disabled={!zulvoPassword}>Sign in</SubmitButton>
      <FormLinks>
        <TextButton onClick={props.onForgotPassword}>Forgot password?</TextButton>
        <DifferentNumberButton onClick={props.onResetLogin} />
      </FormLinks>
    </SignInForm>
  );
}
