import { SingleFlight } from '../../../shared/concurrency';

const PROTOCOL_VERSION = 2;
const ACCOUNT_STATUSES = ['verified', 'unlinked', 'legal_required'];

/** The consent given by creating an account. */
export const SIGNUP_CONSENT_METHOD = 'signup_checkbox';

type LegalDocumentKey = 'terms' | 'eula' | 'privacy';

interface LegalConsent {
  version: string;
  /** The server's hash of the sentence, sent back unchanged. */
  sha256: string;
  /** The sentence: plain text and links to documents. */
  segments: Array<{ text: string } | { document: LegalDocumentKey }>;
}

/** A version of the terms, with the sentences by which the user accepts it. */
export interface LegalDocuments {
  releaseId: string;
  /** By consent method. */
  consents: Record<string, LegalConsent>;
  documents: Partial<Record<LegalDocumentKey, { title: string }>>;
  /** Only in the response about an account, as is `accepted`. */
  acceptanceRequired?: boolean | null;
  accepted?: boolean;
}

interface LinkStartAnswer {
  status?: string;
  /** Why the status is "failed". */
  error?: string;
  /** "committing" when the server needs nothing more from Telegram. */
  phase?: string;
  /** Identifies the attempt. */
  nonce: string;
  /** Whether the user's contact card must be sent after the proof. */
  requiresContact?: boolean;
}

export interface LinkStatusAnswer {
  status: 'pending' | 'verified' | 'failed' | 'expired' | 'mismatch';
  error?: string;
}

interface AccountStatusAnswer {
  status?: string;
  telegramUserId?: string;
  legal?: LegalDocuments;
}

type AccountWithLegal = LegalDocuments & { account: Omit<AccountStatusAnswer, 'legal'> };

/** The two sign-in functions of the backend. A refusal is thrown as an error whose message is a code. */
export interface AuthVerificationClient {
  /** Registers a Zulvo account for a phone number. */
  requestSignup(account: { phoneNumber: string; zulvoPassword: string }): Promise<void>;
  /** The status is "missing" when the number has no account. */
  detectAccount(account: { phoneNumber: string }): Promise<{ status?: string }>;
  /** Starts an attempt to link the signed-in account to Telegram. */
  startLinking(): Promise<LinkStartAnswer>;
  fetchLinkStatus(nonce: string): Promise<LinkStatusAnswer>;
  /** Tells the server that the page knows that the link is verified. */
  acknowledgeLink(nonce: string): Promise<void>;
  /** Works without being signed in. */
  fetchLegalDocuments(): Promise<LegalDocuments>;
  /** The Telegram user of a verified link; fails if there is none. */
  fetchAccountStatus(): Promise<{ telegramUserId: string }>;
  fetchAccountWithLegal(accessToken: string): Promise<AccountWithLegal>;
  /** Like `fetchAccountWithLegal`, with the current token; concurrent calls share one request. */
  fetchAccountWithLegalShared(): Promise<AccountWithLegal>;
  /** Records that the user has accepted one consent of a release. */
  acceptLegal(acceptance: { legal: LegalDocuments; method: string }): Promise<void>;
}

interface AuthVerificationOptions {
  authInitUrl: string;
  authCheckUrl: string;
  fetch(url: string, init: RequestInit): Promise<Response>;
  /** The current access token; null when nobody is signed in. */
  readAccessToken(): Promise<string | null>;
  /** Information about the program, recorded when terms are accepted. */
  readDebugInfo(): Promise<{ appVersion?: string; platform?: string }>;
}

export function createAuthVerificationClient(options: AuthVerificationOptions): AuthVerificationClient {
  const accountReads = new SingleFlight<string, AccountWithLegal>();
  const bearer = (token: string) => ({ Authorization: `Bearer ${token}` });

  async function accessToken(): Promise<string> {
    const token = await options.readAccessToken();
    if (!token) throw new Error('sign_in_required');
    return token;
  }

  async function postAuthInit<Answer>(members: object, authenticated = true): Promise<Answer> {
    const response = await options.fetch(options.authInitUrl, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...(authenticated && bearer(await accessToken())) },
      body: JSON.stringify({ version: PROTOCOL_VERSION, ...members }),
    });
    return parseAuthResponse(response);
  }

  async function getAuthCheck<Answer>(operation: string, token?: string): Promise<Answer> {
    const url = `${options.authCheckUrl}?version=${PROTOCOL_VERSION}&operation=${operation}`;
    return parseAuthResponse(
      await options.fetch(url, { cache: 'no-store', ...(token && { headers: bearer(token) }) }),
    );
  }

  async function fetchAccountWithLegal(token: string): Promise<AccountWithLegal> {
    const { legal, status, telegramUserId } = await getAuthCheck<AccountStatusAnswer>(
      'account&includeLegal=true',
      token,
    );
    if (!legal || !ACCOUNT_STATUSES.includes(status ?? '')) throw new Error('update_required');
    return { ...legal, account: { status, telegramUserId } };
  }

  return {
    async requestSignup({ phoneNumber, zulvoPassword }) {
      await postAuthInit({ operation: 'signup', phoneNumber: withPlus(phoneNumber), zulvoPassword }, false);
    },
    detectAccount: ({ phoneNumber }) =>
      postAuthInit({ flowType: 'detect', phoneNumber: withPlus(phoneNumber) }, false),
    startLinking: () => postAuthInit({ operation: 'start' }),
    fetchLinkStatus: async (nonce) =>
      getAuthCheck(`status&nonce=${encodeURIComponent(nonce)}`, await accessToken()),
    async acknowledgeLink(nonce) {
      await postAuthInit({ operation: 'acknowledge', nonce });
    },
    fetchLegalDocuments: () => getAuthCheck('legal'),
    async fetchAccountStatus() {
      const { status, telegramUserId } = await getAuthCheck<AccountStatusAnswer>(
        'account',
        await accessToken(),
      );
      if (status === 'unlinked') throw new Error('link_required');
      if (status === 'legal_required') throw new Error('legal_acceptance_required');
      if ((status && status !== 'verified') || typeof telegramUserId !== 'string' || !telegramUserId) {
        throw new Error('update_required');
      }
      return { telegramUserId };
    },
    fetchAccountWithLegal,
    async fetchAccountWithLegalShared() {
      const token = await accessToken();
      return accountReads.run(token, () => fetchAccountWithLegal(token));
    },
    async acceptLegal({ legal, method }) {
      const info = await options.readDebugInfo().catch(() => null); // the acceptance is valid without it
      const consent = legal.consents[method];
      if (!consent) throw new Error('invalid_legal_acceptance');
      await postAuthInit({
        operation: 'acceptLegal',
        releaseId: legal.releaseId,
        consentVersion: consent.version,
        consentHash: consent.sha256,
        method,
        ageConfirmed: true,
        appVersion: info?.appVersion,
        platform: info?.platform,
      });
    },
  };
}

async function parseAuthResponse<Answer>(response: Response): Promise<Answer> {
  if (response.status === 401) throw new Error('sign_in_required');
  const body = await response.json();
  if (!response.ok) throw new Error(body?.error || 'temporarily_unavailable');
  return body;
}

/** A phone number in international form. */
export function withPlus(phoneNumber: string): string {
  return phoneNumber.startsWith('+') ? phoneNumber : `+${phoneNumber}`;
}

export function isLegalAcceptanceRequired({ acceptanceRequired, accepted }: LegalDocuments): boolean {
  return acceptanceRequired ?? !accepted;
}
