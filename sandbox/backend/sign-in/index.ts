/**
 * Everything that a sign-in talks to: the user pool, the two sign-in functions, and the backend's side of the sign-in bot.
 *
 *     backend.signIn.mails.at(-1).code;                                 // what was sent by e-mail
 *     backend.signIn.fail('signup', 'answer-lost');                     // by the name of an operation, "*" for any
 *     backend.signIn.fail('InitiateAuth', { code: 'TooManyRequestsException' });
 *     const release = backend.signIn.hold('status');
 *     backend.signIn.accounts.linkedTo(userId).mustAcceptLegal = true;
 *     backend.signIn.settings.keepsEmailUntilVerified = false;
 */
import { RequestScript } from '../../script';
import type { ZulvoAccount } from '../../world/types';
import type { IdentityOptions, IdentityProvider } from '../identity';
import type { ListenerHandlers } from '../listener';
import { Accounts } from './accounts';
import {
  functionEndpoint,
  type SignInFailure,
  type SignInRequest,
  type SignInScript,
  userPoolEndpoint,
} from './endpoints';
import { checkOperations, startOperations } from './functions';
import { legalRelease } from './legal';
import { type BotMessage, LinkAttempts, type LinkStatus } from './link-attempts';
import { type Mail, MailedCodes } from './mailed-codes';
import { Sessions } from './sessions';
import { type PoolSettings, userPoolOperations } from './user-pool';

export interface SignInService {
  /** The current accounts. */
  accounts: Accounts;
  /** May be changed at any time. */
  settings: PoolSettings;
  /** Every e-mail sent so far, oldest first. */
  mails: readonly Mail[];
  /** Calls the listener for every further e-mail, until the returned function is called. */
  onMail(listener: (mail: Mail) => void): () => void;
  /**
   * Handles a message to the sign-in bot; returns the outcome of the link attempt that it completes, if any.
   */
  hearBot(message: BotMessage): LinkStatus | null;
  /** Begins a session without a password; returns what the identity library would have stored for it. */
  storedSession(account: ZulvoAccount): Record<string, string>;
  /** The key under which the identity library stores the account's refresh token. */
  refreshTokenKey(account: ZulvoAccount): string;
  /** Whether the refresh token is still valid. */
  honours(refreshToken: string): boolean;
  /** Ends every session, as a sign-out on all devices does. */
  revokeSessions(): void;
  /** Publishes another release of the legal documents. */
  reviseLegal(): void;
  /** The requests received so far, of one operation or of all. */
  requests(name?: string): SignInRequest[];
  /** Waits until the operation has been requested `count` times in total; once by default. */
  arrived(name: string, count?: number): Promise<void>;
  /** Keeps the operation's requests waiting until the returned function is called. */
  hold(name: string): () => void;
  /** Fails the next request, or the next `times`, until the returned function is called. */
  fail(name: string, failure: SignInFailure, times?: number): () => void;
}

type Endpoints = Record<'userPool' | 'start' | 'check', ListenerHandlers['request']>;

export function createSignIn(
  identity: IdentityProvider,
  { world, clock, userPoolId, clientId }: IdentityOptions,
): { service: SignInService; endpoints: Endpoints; close(): void } {
  let edition = 1;
  const currentLegal = () => legalRelease(edition);
  const accounts = new Accounts();
  const restore = (account: ZulvoAccount) => accounts.restore(account, currentLegal().releaseId);
  for (const account of world.accounts) restore(account);
  const sessions = new Sessions(accounts, identity, clock);
  const codes = new MailedCodes(clock);
  const attempts = new LinkAttempts(accounts, clock);
  const script: SignInScript = new RequestScript((request) => request.name);
  const settings: PoolSettings = { keepsEmailUntilVerified: true };
  const parts = { userPoolId, accounts, sessions, codes, settings, attempts, currentLegal, clock };
  const keyOf = (...names: string[]) => ['CognitoIdentityServiceProvider', clientId, ...names].join('.');

  const service: SignInService = {
    accounts,
    settings,
    mails: codes.mails,
    onMail(listener) {
      codes.readers.add(listener);
      return () => codes.readers.delete(listener);
    },
    hearBot: (message) => attempts.hear(message),
    storedSession(account) {
      const { subject } = account;
      // a deleted account is restored, so that one world can be used by many tests
      const tokens = sessions.begin(accounts.named(subject) ?? restore(account));
      return {
        [keyOf(subject, 'accessToken')]: tokens.AccessToken,
        [keyOf(subject, 'idToken')]: tokens.IdToken,
        [keyOf(subject, 'refreshToken')]: tokens.RefreshToken,
        [keyOf('LastAuthUser')]: subject,
      };
    },
    refreshTokenKey: ({ subject }) => keyOf(subject, 'refreshToken'),
    honours: (refreshToken) => sessions.ownerOf(refreshToken) !== undefined,
    revokeSessions: () => sessions.revokeAll(),
    reviseLegal() {
      edition += 1;
    },
    requests: (name) => script.named(name),
    arrived: (name, count = 1) => script.arrived(name, count),
    hold: (name) => script.hold(name),
    fail: (name, failure, times = 1) => script.add(name, times, failure),
  };
  return {
    service,
    endpoints: {
      userPool: userPoolEndpoint(script, clientId, userPoolOperations(parts)),
      start: functionEndpoint(script, sessions, startOperations(parts)),
      check: functionEndpoint(script, sessions, checkOperations(parts)),
    },
    close: () => script.releaseAll(),
  };
}
