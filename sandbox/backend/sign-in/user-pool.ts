/*
 * Answers the requests of a user pool from state held in memory. Signing in by SRP takes two
 * calls: `InitiateAuth` stores a challenge under its secret block, and `RespondToAuthChallenge`
 * takes it out and checks the signature. Both this path and the plain password flow end in
 * `signIn`, which counts wrong passwords before it begins a session. Operations for a signed-in
 * user find the account by access token and change that object in place; the others find it by
 * user name. A refusal is thrown as a `SignInRefusal`.
 */
import { type Accounts, type PoolAccount, passwordComplaint } from './accounts';
import type { MailedCodes } from './mailed-codes';
import { notAuthorized, SignInRefusal } from './refusal';
import type { Sessions } from './sessions';
import { challenge, type SrpChallenge } from './srp';

/** All fields that the operations read. */
export interface PoolRequest {
  ClientId?: string;
  AuthFlow?: string;
  AuthParameters?: Record<string, string | undefined>;
  ChallengeResponses?: Record<string, string | undefined>;
  RefreshToken?: string;
  Token?: string;
  AccessToken?: string;
  Username?: string;
  Password?: string;
  PreviousPassword?: string;
  ProposedPassword?: string;
  ConfirmationCode?: string;
  Code?: string;
  UserAttributes?: { Name: string; Value: string }[];
  UserAttributeNames?: string[];
}

/**
 * By the name of the operation, such as `InitiateAuth`. A handler returns the body of the answer
 * or throws the refusal.
 */
export type PoolOperations = Record<string, (request: PoolRequest) => object>;

/** The configuration of a pool. */
export interface PoolSettings {
  /** Keeps the old address until the new one is confirmed by its code; else it changes at once, unverified. */
  keepsEmailUntilVerified: boolean;
}

interface Parts {
  userPoolId: string;
  accounts: Accounts;
  sessions: Sessions;
  codes: MailedCodes;
  /**
   * Read at each address change, so altering this object affects a running pool.
   */
  settings: PoolSettings;
  clock: () => number;
}

const WRONG_PASSWORDS_ALLOWED = 5;
const LOCK_OUT_MS = 15 * 60 * 1000;

const invalidParameter = (message: string) => new SignInRefusal('InvalidParameterException', message);

/** The operations of an Amazon Cognito user pool that the identity library and the password check use. */
export function userPoolOperations(parts: Parts): PoolOperations {
  const { userPoolId, accounts, sessions, codes, settings, clock } = parts;
  // 'eu-central-1_sandbox' gives 'sandbox'. Without an underscore, `indexOf` returns -1 and the
  // whole id remains.
  const poolName = userPoolId.slice(userPoolId.indexOf('_') + 1);
  /** By their secret block. */
  const challenges = new Map<string, SrpChallenge & { account: PoolAccount }>();
  // Keyed by the account object and not by the name typed, so attempts under its different names
  // share one count.
  const wrongPasswords = new Map<PoolAccount, { count: number; lastAtMs: number }>();
  /**
   * Accounts from the pool's own sign-up whose code was not entered yet, by the e-mail address
   * that is their user name.
   */
  const unconfirmed = new Map<string, PoolAccount>();

  function named(username = ''): PoolAccount {
    const account = unconfirmed.get(username) ?? accounts.named(username);
    if (!account) throw new SignInRefusal('UserNotFoundException', 'User does not exist.');
    return account;
  }

  // Throws unless the password is right and the account is not locked. Sign-in and
  // `ChangePassword` share this count, so guesses in one also use up those of the other.
  function judgePassword(account: PoolAccount, isRight: boolean): void {
    const earlier = wrongPasswords.get(account);
    // The time runs from the latest wrong password: after one at minute 0 and one at minute 14,
    // the count of 2 holds until minute 29. At exactly 15 minutes it starts again from 0.
    const count = earlier && clock() - earlier.lastAtMs < LOCK_OUT_MS ? earlier.count : 0;
    // Comes before the look at `isRight`, so a locked account gives the same answer to right and
    // wrong passwords. Nothing is written here, so attempts during the lock don't prolong it.
    if (count >= WRONG_PASSWORDS_ALLOWED) throw notAuthorized('Password attempts exceeded');
    if (!isRight) {
      wrongPasswords.set(account, { count: count + 1, lastAtMs: clock() });
      throw notAuthorized('Incorrect username or password.');
    }
    wrongPasswords.delete(account);
  }

  function signIn(account: PoolAccount, isPasswordRight: boolean) {
    judgePassword(account, isPasswordRight);
    // Checked after the password, so only somebody who knows it learns that the account awaits its
    // code. The comparison is by object, since another account could hold the same address.
    if (unconfirmed.get(account.email ?? '') === account) {
      throw new SignInRefusal('UserNotConfirmedException', 'User is not confirmed.');
    }
    return { AuthenticationResult: sessions.begin(account), ChallengeParameters: {} };
  }

  // Returns the password so that it can stand inside an assignment or a call, which then doesn't
  // happen if this throws. A missing password is judged as an empty one.
  function goodPassword(password = ''): string {
    const complaint = passwordComplaint(password);
    if (!complaint) return password;
    throw new SignInRefusal('InvalidPasswordException', `Password does not conform to policy: ${complaint}`);
  }

  function goodEmail(email = ''): string {
    if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) throw invalidParameter('Invalid email address format.');
    return email;
  }

  return {
    InitiateAuth({ AuthFlow, AuthParameters: { USERNAME, PASSWORD, SRP_A = '', REFRESH_TOKEN = '' } = {} }) {
      // Must precede the look-up of the account, because a refresh needs no user name.
      if (AuthFlow === 'REFRESH_TOKEN_AUTH') return { AuthenticationResult: sessions.refresh(REFRESH_TOKEN) };
      const account = named(USERNAME);
      if (AuthFlow === 'USER_PASSWORD_AUTH') return signIn(account, PASSWORD === account.password);
      if (AuthFlow !== 'USER_SRP_AUTH')
        throw invalidParameter(`${AuthFlow} flow not enabled for this client`);
      // The hash of the exchange uses the subject, whatever name was typed. The answer therefore
      // sends it as `USER_ID_FOR_SRP`, and a client that hashes another id fails the proof.
      const { subject, password } = account;
      const exchange = challenge({ poolName, userId: subject, password, srpA: SRP_A });
      // A missing `SRP_A` arrives as an empty string, which is not hexadecimal and ends here too.
      if (!exchange) throw invalidParameter('SRP_A is not valid');
      // The account is kept with the challenge, so the second request needs no user name to find
      // it.
      challenges.set(exchange.parameters.SECRET_BLOCK, { ...exchange, account });
      return {
        ChallengeName: 'PASSWORD_VERIFIER',
        ChallengeParameters: { ...exchange.parameters, USER_ID_FOR_SRP: subject, USERNAME: subject },
      };
    },

    RespondToAuthChallenge({ ChallengeResponses: responses = {} }) {
      const { PASSWORD_CLAIM_SECRET_BLOCK = '', PASSWORD_CLAIM_SIGNATURE = '', TIMESTAMP = '' } = responses;
      const exchange = challenges.get(PASSWORD_CLAIM_SECRET_BLOCK);
      if (!exchange) throw notAuthorized('Invalid session for the user.');
      // Removed before the signature is judged: a challenge takes one answer, and after a wrong
      // one the client must start again with `InitiateAuth`.
      challenges.delete(PASSWORD_CLAIM_SECRET_BLOCK);
      return signIn(exchange.account, exchange.isProvenBy(PASSWORD_CLAIM_SIGNATURE, TIMESTAMP));
    },

    GetTokensFromRefreshToken: ({ RefreshToken = '' }) => ({
      AuthenticationResult: sessions.refresh(RefreshToken),
    }),

    RevokeToken({ Token = '' }) {
      // An unknown token is ignored, and the answer is the same.
      sessions.revoke(Token);
      return {};
    },

    GlobalSignOut({ AccessToken = '' }) {
      // `revokeAll` without an account would end everybody's sessions. `bearerOf` throws instead
      // of returning undefined, so that can't happen here.
      sessions.revokeAll(sessions.bearerOf(AccessToken));
      return {};
    },

    GetUser({ AccessToken = '' }) {
      const { subject, phoneNumber, email, isEmailVerified, telegramUserId } = sessions.bearerOf(AccessToken);
      const attributes = {
        sub: subject,
        phone_number: phoneNumber,
        email,
        email_verified: email && String(isEmailVerified),
        'custom:telegram_id': telegramUserId,
      };
      // Leaves out attributes without a value. An unverified address still shows its flag, because
      // the string 'false' is not empty; without an address the flag is null and goes too.
      const UserAttributes = Object.entries(attributes).flatMap(([Name, Value]) =>
        Value ? [{ Name, Value }] : [],
      );
      return { Username: subject, UserAttributes };
    },

    UpdateUserAttributes({ AccessToken = '', UserAttributes = [] }) {
      const account = sessions.bearerOf(AccessToken);
      requireOnlyEmail(UserAttributes.map(({ Name }) => Name));
      // An empty list passes the check of the names but fails here, as its address counts as
      // empty.
      const email = goodEmail(UserAttributes[0]?.Value);
      if (account.isEmailVerified && account.email === email) return {};
      if (accounts.named(email)) {
        throw new SignInRefusal('AliasExistsException', 'An account with the given email already exists.');
      }
      // While the new address is only awaited, the old one stays verified and can still receive a
      // reset code. In the other case, `ForgotPassword` refuses until the new address is
      // confirmed.
      if (settings.keepsEmailUntilVerified) account.awaitedEmail = email;
      else Object.assign(account, { email, isEmailVerified: false });
      return { CodeDeliveryDetailsList: [codes.send(account, email, 'verify-email')] };
    },

    VerifyUserAttribute({ AccessToken = '', Code = '' }) {
      const account = sessions.bearerOf(AccessToken);
      // An awaited address goes first, since the latest code went there; otherwise the current one
      // is confirmed.
      const email = account.awaitedEmail ?? account.email;
      if (email === null) throw invalidParameter('The user has no email address.');
      codes.redeem(account, 'verify-email', Code);
      Object.assign(account, { email, isEmailVerified: true, awaitedEmail: null });
      return {};
    },

    DeleteUserAttributes({ AccessToken = '', UserAttributeNames = [] }) {
      const account = sessions.bearerOf(AccessToken);
      requireOnlyEmail(UserAttributeNames);
      // The awaited address goes as well, or a later confirmation could bring it back.
      Object.assign(account, { email: null, isEmailVerified: false, awaitedEmail: null });
      return {};
    },

    ChangePassword({ AccessToken = '', PreviousPassword, ProposedPassword }) {
      const account = sessions.bearerOf(AccessToken);
      judgePassword(account, PreviousPassword === account.password);
      // A weak password throws before the assignment, so the old one stays valid.
      account.password = goodPassword(ProposedPassword);
      return {};
    },

    ForgotPassword({ Username }) {
      const account = named(Username);
      if (account.email === null || !account.isEmailVerified) {
        throw invalidParameter(
          'Cannot reset password for the user as there is no registered/verified email or phone_number',
        );
      }
      return { CodeDeliveryDetails: codes.send(account, account.email, 'reset-password') };
    },

    ConfirmForgotPassword({ Username, ConfirmationCode = '', Password }) {
      const account = named(Username);
      const password = goodPassword(Password); // first, so that a weak password does not consume the code
      codes.redeem(account, 'reset-password', ConfirmationCode);
      account.password = password;
      // Lifts a lock-out, so the new password works at once.
      wrongPasswords.delete(account);
      return {};
    },

    SignUp({ Username, Password }) {
      const email = goodEmail(Username);
      if (unconfirmed.has(email) || accounts.named(email)) {
        throw new SignInRefusal('UsernameExistsException', 'An account with the given email already exists.');
      }
      // The password is judged before `create` runs, so a weak one leaves no account behind.
      const account = accounts.create(null, goodPassword(Password), email);
      unconfirmed.set(email, account);
      const CodeDeliveryDetails = codes.send(account, email, 'confirm-sign-up');
      return { UserConfirmed: false, UserSub: account.subject, CodeDeliveryDetails };
    },

    ConfirmSignUp({ Username = '', ConfirmationCode = '' }) {
      const account = named(Username);
      // A confirmed account is still found by `named`, but no longer waits in this map.
      if (!unconfirmed.has(Username))
        throw notAuthorized('User cannot be confirmed. Current status is CONFIRMED');
      codes.redeem(account, 'confirm-sign-up', ConfirmationCode);
      // Only after the code was accepted, so that a wrong one leaves the sign-up waiting.
      unconfirmed.delete(Username);
      account.isEmailVerified = true;
      return {};
    },
  };
}

/** Only the backend may write the phone number and the link to Telegram. */
function requireOnlyEmail(attributeNames: string[]): void {
  // One foreign name refuses the whole request, before anything is written.
  if (attributeNames.some((name) => name !== 'email')) {
    throw notAuthorized('A client attempted to write unauthorized attribute');
  }
}
