import { LegalConsentCard, type LegalConsentCardProps } from './LegalConsentCard';
import { SignInForm, SubmitButton } from './SignInForm';

export interface AcceptTermsScreenProps extends LegalConsentCardProps {
  onAccept(): void;
}

/** For an existing account that the backend holds back until it has accepted the current terms. */
export function AcceptTermsScreen({ onAccept, ...terms }: AcceptTermsScreenProps) {
  return (
    <SignInForm title="Review the terms" subtitle="Your login has been preserved." onSubmit={onAccept}>
      <LegalConsentCard {...terms} />
      <SubmitButton disabled={!terms.legalDocuments}>Accept and continue</SubmitButton>
    </SignInForm>
  );
}
