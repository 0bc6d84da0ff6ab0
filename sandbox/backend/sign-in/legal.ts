/*
 * Builds the consent text and the document titles for a release number. The result depends on that
 * number alone, so repeated calls agree and nothing needs storing.
 */
import { createHash } from 'node:crypto';

const segments = [
  { text: 'By creating an account I confirm that I am at least 16 years old, agree to the ' },
  { document: 'terms' },
  { text: ' and the ' },
  { document: 'eula' },
  { text: ', and have read the ' },
  { document: 'privacy' },
  { text: '.' },
];

/** The legal documents in their `edition`th release, as the check endpoint sends them. */
export function legalRelease(edition: number) {
  // The edition is hashed too, so release 2 gets another hash than release 1 although the wording
  // is the same.
  const sha256 = createHash('sha256').update(JSON.stringify({ edition, segments })).digest('hex');
  return {
    releaseId: `release-${edition}`,
    consents: { signup_checkbox: { version: String(edition), sha256, segments } },
    documents: {
      terms: { title: 'Terms of Service' },
      eula: { title: 'EULA' },
      privacy: { title: 'Privacy Policy' },
    },
  };
}

export type LegalRelease = ReturnType<typeof legalRelease>;
