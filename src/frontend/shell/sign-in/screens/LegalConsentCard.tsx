/*
 * Shows the terms that a form's submit button accepts, or the state of loading them.
 * `LegalConsentCard` picks between the two, and `LegalConsentText` builds the sentence from the
 * server's segments. The forms keep their button disabled until the documents are there.
 */
import { legalDocumentLinks } from '../../../foundation/config';
import { type LegalDocuments, SIGNUP_CONSENT_METHOD } from '../authVerificationClient';
import styles from './panels.module.css';
import { FormLink, TextButton } from './SignInForm';

export interface LegalConsentCardProps {
  /** Null until they have loaded. */
  legalDocuments: LegalDocuments | null;
  /** Set only if loading has failed. */
  onRetryLegalDocuments?(): void;
}

/** The terms that the button below accepts. */
export function LegalConsentCard({ legalDocuments, onRetryLegalDocuments }: LegalConsentCardProps) {
  // Loaded documents win over everything else. Without them, the presence of
  // `onRetryLegalDocuments` alone tells a failure from loading, so a parent must leave it out
  // while a new attempt runs.
  return (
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
  );
}

/** The server's sentence of consent, with its documents as links. */
function LegalConsentText({ legal, method }: { legal: LegalDocuments; method: string }) {
  // A segment is either plain text or a reference to a document. For a reference, the title comes
  // from the server's data but the address from the app's own configuration.
  return (
    <p>
      {legal.consents[method]?.segments.map((segment) =>
        'text' in segment ? (
          segment.text
        ) : (
          <FormLink key={segment.document} href={legalDocumentLinks[segment.document]}>
            {legal.documents[segment.document]?.title}
          </FormLink>
        ),
      )}
    </p>
  );
}
