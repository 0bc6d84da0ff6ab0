import { legalDocumentLinks, pageConfig } from '../../../foundation/config';
import { type LegalDocuments, SIGNUP_CONSENT_METHOD } from '../authVerificationClient';
import { isPasswordValid } from '../passwordRules';
import { PasswordField } from './PasswordField';
import { PasswordMismatch, PasswordRequirementList } from './PasswordRequirementList';
import styles from './panels.module.css';
import {
  DifferentNumberButton,
  ExternalLink,
  FormError,
  FormLinks,
  FormNote,
  PhoneNumber,
  SignInForm,
  SubmitButton,
  TextButton,
} from './SignInForm';

export interface CreateAccountScreenProps {
  busy: boolean;
  resolvedPhoneNumber: string;
  zulvoPassword: string;
  zulvoPasswordConfirm: string;
  error: string | null;
  /** Null until they have loaded. */
  legalDocuments: LegalDocuments | null;
  setZulvoPassword(password: string): void;
  setZulvoPasswordConfirm(password: string): void;
  /** Pressing the button is what accepts the terms. */
  onContinue(): void;
  onResetLogin(): void;
  /** Given only after loading has failed. */
  onRetryLegalDocuments?(): void;
}

export function CreateAccountScreen(props: CreateAccountScreenProps) {
  const {
    busy,
    zulvoPassword: password,
    zulvoPasswordConfirm: confirmation,
    legalDocuments,
    onRetryLegalDocuments,
  } = props;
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
      <div className={styles.consent}>
        {legalDocuments ? (
          <LegalConsentText legal={legalDocuments} method={SIGNUP_CONSENT_METHOD} />
        ) : (
          <p role="status">
            {onRetryLegalDocuments ? (
              <>
                Couldn't load the Terms of Service.{' '}
                <TextButton onClick={onRetryLegalDocuments}>Try again</TextButton>
              </>
            ) : (
              'Loading the Terms of Service…'
            )}
          </p>
        )}
      </div>
      <SubmitButton disabled={!canCreate}>{busy ? 'Creating account…' : 'Create account'}</SubmitButton>
      <FormLinks>
        <DifferentNumberButton disabled={busy} onClick={props.onResetLogin} />
      </FormLinks>
    </SignInForm>
  );
}

/** The server's sentence of consent, with its documents as links. */
function LegalConsentText({ legal, method }: { legal: LegalDocuments; method: string }) {
  return (
    <p>
      {legal.consents[method]?.segments.map((segment) =>
        'text' in segment ? (
          segment.text
        ) : (
          <ExternalLink key={segment.document} href={legalDocumentLinks[segment.document]}>
            {legal.documents[segment.document]?.title}
          </ExternalLink>
        ),
      )}
    </p>
  );
}
