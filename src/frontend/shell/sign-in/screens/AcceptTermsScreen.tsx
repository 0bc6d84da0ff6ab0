import { LegalConsentCard, type LegalConsentCardProps } from './LegalConsentCard';
import { SignInForm, SubmitButton } from './SignInForm';

interface AcceptTermsScreenProps extends LegalConsentCardProps {
  onAccept(): void;
}

/** For an existing account that must accept the current terms before it can be used. */
export function AcceptTermsScreen({ onAccept, ...terms }: AcceptTermsScreenProps) {
  return (
    <SignInForm title="Review the terms" subtitle="Your login has been preserved." onSubmit={onAccept}>
      <LegalConsentCard {...terms} />
      <SubmitButton disabled={!terms.legalDocuments}>Accept and continue</SubmitButton>
    </SignInForm>
  );
}
