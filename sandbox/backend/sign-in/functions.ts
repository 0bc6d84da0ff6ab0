/*
 * Implements the operations of the two sign-in functions as tables that the endpoint searches by
 * name. They share the accounts and the link attempts, so a change made by a command shows in the
 * next read. Linking runs from `start` through a message to the bot, which settles the attempt, to
 * `status` and finally `acknowledge`. Refusals are thrown, and the endpoint turns them into error
 * codes.
 */
import { type Accounts, type PoolAccount, passwordComplaint } from './accounts';
import type { LegalRelease } from './legal';
import type { LinkAttempts } from './link-attempts';
import { SignInRefusal } from './refusal';

/** The body or the query of a request, and the way to its sender. */
export interface FunctionRequest {
  input: Record<string, unknown>;
  /** The account behind the bearer token; refuses without one. */
  bearer(): PoolAccount;
}

export type FunctionOperations = Record<string, (request: FunctionRequest) => object>;

interface Parts {
  accounts: Accounts;
  attempts: LinkAttempts;
  currentLegal(): LegalRelease;
}

const refusal = (code: string, status = 400) => new SignInRefusal(code, code, status);

function phoneNumberOf({ phoneNumber }: Record<string, unknown>): string {
  // `+1234567` passes with its 7 digits, `+123456` doesn't, and spaces or dashes are refused
  // rather than removed.
  if (typeof phoneNumber === 'string' && /^\+\d{7,15}$/.test(phoneNumber)) return phoneNumber;
  throw refusal('invalid_phone_number');
}

/** The commands of the start endpoint. */
export function startOperations({ accounts, attempts, currentLegal }: Parts): FunctionOperations {
  return {
    detect: ({ input }) => ({ status: accounts.named(phoneNumberOf(input)) ? 'exists' : 'missing' }),

    signup({ input }) {
      const phoneNumber = phoneNumberOf(input);
      const password = String(input.zulvoPassword ?? '');
      // The account is created after both checks, so a refused sign-up leaves nothing behind.
      if (accounts.named(phoneNumber)) throw refusal('phone_account_exists', 409);
      if (passwordComplaint(password)) throw refusal('InvalidPasswordException');
      accounts.create(phoneNumber, password);
      return { status: 'created' };
    },

    start({ bearer }) {
      const account = bearer();
      // A first link compares the contact's number with the account's, which could never match
      // null.
      if (account.phoneNumber === null) return { status: 'failed', error: 'support_required' };
      const { nonce, requiresContact, outcome } = attempts.start(account);
      // A new attempt has no outcome yet. One with an outcome was verified but not acknowledged,
      // and its old nonce lets the client resume.
      return { status: 'pending', phase: outcome ? 'committing' : 'awaiting_proof', nonce, requiresContact };
    },

    acknowledge({ input, bearer }) {
      const attempt = attempts.find(bearer(), String(input.nonce));
      // An unknown nonce, another account's attempt and an unverified one get the same answer.
      // Repeating an acknowledgement succeeds.
      if (attempt?.outcome?.status !== 'verified') throw refusal('unknown_attempt', 404);
      attempt.isAcknowledged = true;
      return { status: 'acknowledged' };
    },

    acceptLegal({ input, bearer }) {
      const account = bearer();
      const { releaseId, consents } = currentLegal();
      if (input.releaseId !== releaseId) throw refusal('legal_version_outdated', 409);
      const { version, sha256 } = consents.signup_checkbox;
      // Nothing is converted: a `consentVersion` of 1 instead of "1", or an `ageConfirmed` of
      // "true", is refused.
      const isWhole =
        input.method === 'signup_checkbox' &&
        input.consentVersion === version &&
        input.consentHash === sha256 &&
        input.ageConfirmed === true;
      if (!isWhole) throw refusal('invalid_legal_acceptance');
      Object.assign(account, { acceptedReleaseId: releaseId, mustAcceptLegal: false });
      return { status: 'accepted' };
    },
  };
}

/** The reads of the check endpoint. */
export function checkOperations({ attempts, currentLegal }: Parts): FunctionOperations {
  return {
    legal: currentLegal,

    status({ input, bearer }) {
      const attempt = attempts.find(bearer(), String(input.nonce));
      if (!attempt) throw refusal('unknown_attempt', 404);
      return attempts.statusOf(attempt);
    },

    account({ input, bearer }) {
      const { telegramUserId, acceptedReleaseId, mustAcceptLegal } = bearer();
      const release = currentLegal();
      // Once release-2 follows an accepted release-1, `accepted` is false, but
      // `acceptanceRequired` stays false until `mustAcceptLegal` is set.
      const legal = {
        ...release,
        accepted: acceptedReleaseId === release.releaseId,
        acceptanceRequired: acceptedReleaseId === null || mustAcceptLegal,
      };
      return {
        status: telegramUserId === null ? 'unlinked' : mustAcceptLegal ? 'legal_required' : 'verified',
        telegramUserId: telegramUserId ?? undefined,
        legal: input.includeLegal === 'true' ? legal : undefined,
      };
    },
  };
}
