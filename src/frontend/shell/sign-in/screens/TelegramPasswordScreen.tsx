/*
 * Asks for the password of Telegram's two-step verification. The text lives with the caller: each
 * change goes out through setPassword and returns as the password prop, and submitting passes no
 * argument, so the caller must already hold the latest text.
 */
import { Lock } from '../../../foundation/icons';
import { Text } from '../../../foundation/ui';
import { PasswordField } from './PasswordField';
import {
  DifferentNumberButton,
  FormError,
  FormLinks,
  FormNote,
  SignInForm,
  SubmitButton,
} from './SignInForm';

/**
 * There is no busy flag because SignInPage replaces this screen with a spinner while the flow is
 * busy.
 */
interface TelegramPasswordScreenProps {
  password: string;
  /**
   * An empty hint leaves its line out. It is user-written text, so it is isolated in a bdi element
   * to keep a right-to-left hint from reordering the label.
   */
  passwordHint: string;
  errorMessage: string;
  setPassword(password: string): void;
  sendPassword(): void;
  onResetLogin(): void;
}

export function TelegramPasswordScreen({
  password,
  passwordHint,
  errorMessage,
  setPassword,
  sendPassword,
  onResetLogin,
}: TelegramPasswordScreenProps) {
  return (
    <SignInForm
      title="Enter your Telegram password"
      subtitle="Your Telegram account has two-step verification turned on."
      onSubmit={sendPassword}
    >
      <PasswordField autoFocus placeholder="Telegram password" value={password} onChange={setPassword} />
      {passwordHint && (
        <Text as="p" variant="details" color="secondary">
          Hint: <bdi>{passwordHint}</bdi>
        </Text>
      )}
      <FormError>{errorMessage}</FormError>
      <FormNote icon={<Lock size={15} />}>
        Your Telegram password goes directly to Telegram. It never passes through Zulvo's servers.
      </FormNote>
      <SubmitButton disabled={!password}>Continue</SubmitButton>
      <FormLinks>
        <DifferentNumberButton onClick={onResetLogin} />
      </FormLinks>
    </SignInForm>
  );
}
