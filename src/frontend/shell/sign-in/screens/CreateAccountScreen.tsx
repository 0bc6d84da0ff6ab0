/*
 * Renders the sign-up form: a new password with its confirmation, live feedback on both, and the
 * terms. All values and setters come from the parent, so the form only decides whether it may be
 * submitted. Submitting calls `onContinue`, which also stands for accepting the terms shown above
 * the button.
 */
import { pageConfig } from '../../../foundation/config';
import { isPasswordValid } from '../passwordRules';
import { LegalConsentCard, type LegalConsentCardProps } from './LegalConsentCard';
import { PasswordField } from './PasswordField';
import { PasswordMismatch, PasswordRequirementList } from './PasswordRequirementList';
import {
  DifferentNumberButton,
  FormError,
  FormLinks,
  FormNote,
  PhoneNumber,
  SignInForm,
  SubmitButton,
} from './SignInForm';

interface CreateAccountScreenProps extends LegalConsentCardProps {
  /**
   * While true, both password fields are read-only and both the submit button and the way back to
   * another number are disabled, so the values cannot change under a running request.
   */
  busy: boolean;
  resolvedPhoneNumber: string;
  zulvoPassword: string;
  zulvoPasswordConfirm: string;
  error: string | null;
  setZulvoPassword(password: string): void;
  setZulvoPasswordConfirm(password: string): void;
  /** Clicking the button accepts the terms. */
  onContinue(): void;
  /**
   * Leaves this form for another phone number; not available while `busy`.
   */
  onResetLogin(): void;
}

export function CreateAccountScreen(props: CreateAccountScreenProps) {
  const {
    busy,
    zulvoPassword: password,
    zulvoPasswordConfirm: confirmation,
    legalDocuments,
    onRetryLegalDocuments,
  } = props;
  // The terms must have loaded, because the click accepts them. "Abcdef1!" typed twice passes the
  // password checks; "abcdef1!" fails for want of an uppercase letter, even if the confirmation
  // matches.
  const canCreate =
    isPasswordValid(password) && password === confirmation && legalDocuments !== null && !busy;
  return (
    <SignInForm
      title="Create your Zulvo account"
      subtitle={
        <>
          Your Zulvo password is separate from Telegram and protects your workspace data. You'll sign in with{' '}
          <PhoneNumber>{props.resolvedPhoneNumber}</PhoneNumber>.
        </>
      }
      onSubmit={props.onContinue}
    >
      <PasswordField
        autoFocus
        readOnly={busy}
        placeholder="Zulvo password"
        value={password}
        onChange={props.setZulvoPassword}
      />
      <PasswordField
        readOnly={busy}
        placeholder="Confirm Zulvo password"
        toggleName="confirmation password"
        value={confirmation}
        onChange={props.setZulvoPasswordConfirm}
      />
      <PasswordRequirementList password={password} />
      <PasswordMismatch password={password} confirmation={confirmation} />
      <FormError>{props.error}</FormError>
      <FormNote>
        To link your accounts, Zulvo sends a one-time verification message and your Telegram contact card to{' '}
        <strong>@{pageConfig.authBotUsername}</strong>.
      </FormNote>
      <LegalConsentCard legalDocuments={legalDocuments} onRetryLegalDocuments={onRetryLegalDocuments} />
      <SubmitButton disabled={!canCreate}>{busy ? 'Creating account…' : 'Create account'}</SubmitButton>
      <FormLinks>
        <DifferentNumberButton disabled={busy} onClick={props.onResetLogin} />
      </FormLinks>
    </SignInForm>
  );
}
