/** The page's calls to the identity provider's user pool. */
import { Amplify } from 'aws-amplify';
import {
  type AuthTokens,
  confirmResetPassword,
  confirmSignUp,
  fetchAuthSession,
  getCurrentUser,
  resetPassword,
  type SignUpOutput,
  signIn,
  signOut,
  signUp,
} from 'aws-amplify/auth';
import { cognitoUserPoolsTokenProvider } from 'aws-amplify/auth/cognito';
import { pageConfig } from '../config';
import { fetchWithin } from '../kit';
import { logged, withoutTracing } from '../observability';
import { createSecureAuthStorage } from './secureAuthStorage';

const { userPoolId, userPoolClientId, region } = pageConfig;

/** The user pool of the release channel. */
const authConfig = { Auth: { Cognito: { userPoolId, userPoolClientId, region } } };

/** The tokens of the session that this device holds. */
export interface IdentityTokens {
  idToken: string | null;
  /** Authorises calls to the sign-in functions. */
  accessToken: string | null;
  /** The Telegram user that the ID token names as linked to the account. */
  linkedTelegramId: string | null;
}

/** Where a password reset code was sent. */
export interface ResetDelivery {
  /** The recovery address, partly masked. */
  destination?: string;
}

export interface PasswordResetConfirmation {
  username: string;
  confirmationCode: string;
  newPassword: string;
}

const PASSWORD_CHECK_TIMEOUT_MS = 30_000;
const ANSWER_TIMEOUT_MS = 15_000;
/** Signing out should not have to wait for an unreachable pool. */
const REVOCATION_TIMEOUT_MS = 5_000;

const poolUrl = `https://cognito-idp.${region}.amazonaws.com/`;

let isConfigured = false;
/** The latest request to end a session on the server; the library keeps its failure to itself. */
let revocation: Promise<Response> | null = null;

/**
 * Points the identity library at the pool and at the secure storage. Only the first call does anything:
 * configuring the library again would silently move every token into web storage.
 */
export function configureIdentityProvider(): void {
  if (isConfigured) return;
  isConfigured = true;
  limitLibraryRequests();
  Amplify.configure(authConfig);
  cognitoUserPoolsTokenProvider.setKeyValueStorage(
    createSecureAuthStorage(window.zulvo?.secureAuthStorage, window.localStorage),
  );
}

/** The library waits forever for an unresponsive pool, and accepts neither a timeout nor a custom `fetch`. */
function limitLibraryRequests(): void {
  const send = window.fetch;
  window.fetch = (input, init) => {
    if (init?.signal || !String(input).startsWith(poolUrl)) return send(input, init);
    const isRevocation = new Headers(init?.headers).get('x-amz-target')?.endsWith('.RevokeToken');
    if (!isRevocation) return fetchWithin(ANSWER_TIMEOUT_MS, input, init, send);
    revocation = fetchWithin(REVOCATION_TIMEOUT_MS, input, init, send);
    return revocation;
  };
}

/** The stored session of this device. No request is made, so it may have ended or expired. */
export async function readHeldSession(): Promise<Pick<IdentityTokens, 'linkedTelegramId'> | null> {
  const tokens = await cognitoUserPoolsTokenProvider.authTokenStore.loadTokens();
  return tokens && { linkedTelegramId: linkedTelegramIdOf(tokens.idToken) };
}

/** Reads the stored tokens, which the library refreshes when they have expired or with `forceRefresh`. */
export async function readTokens({ forceRefresh = false } = {}): Promise<IdentityTokens> {
  const { tokens } = await fetchAuthSession({ forceRefresh });
  return {
    idToken: tokens?.idToken?.toString() ?? null,
    accessToken: tokens?.accessToken?.toString() ?? null,
    linkedTelegramId: linkedTelegramIdOf(tokens?.idToken),
  };
}

function linkedTelegramIdOf(idToken: AuthTokens['idToken']): string | null {
  const claim = idToken?.payload['custom:telegram_id'];
  return typeof claim === 'string' && claim !== '' ? claim : null;
}

/** Signs in with a password. Returns false when the pool requires a further step, which is unsupported. */
export async function signInWithPassword(username: string, password: string): Promise<boolean> {
  const { isSignedIn, nextStep } = await signIn({ username, password });
  if (nextStep.signInStep === 'RESET_PASSWORD') throw new Error('PasswordResetRequiredException');
  return isSignedIn || nextStep.signInStep === 'DONE';
}

/** The pool rejected a password. */
export class PasswordRefusedError extends Error {
  override readonly name = 'PasswordRefusedError';
}

/**
 * Verifies the signed-in user's password again and returns a new ID token. The library is bypassed, since it
 * would replace the stored session; the access and refresh tokens of the response are discarded.
 */
export async function requestIdTokenWithPassword(password: string): Promise<string> {
  if (!region || !userPoolClientId)
    throw new Error('Reauth failed: missing Cognito config (region or client ID).');
  const { username } = await getCurrentUser();
  const response = await withoutTracing(() =>
    fetch(`https://cognito-idp.${region}.amazonaws.com/`, {
      method: 'POST',
      cache: 'no-store',
      signal: AbortSignal.timeout(PASSWORD_CHECK_TIMEOUT_MS),
      headers: {
        'content-type': 'application/x-amz-json-1.1',
        'x-amz-target': 'AWSCognitoIdentityProviderService.InitiateAuth',
      },
      body: JSON.stringify({
        AuthFlow: 'USER_PASSWORD_AUTH',
        ClientId: userPoolClientId,
        AuthParameters: { USERNAME: username, PASSWORD: password },
      }),
    }),
  );
  const answer: { __type?: string; message?: string; AuthenticationResult?: { IdToken?: string } } =
    await response.json();
  if (answer.__type?.endsWith('NotAuthorizedException')) throw new PasswordRefusedError(answer.message);
  if (!response.ok) throw new Error(answer.message || `The identity provider answered ${response.status}`);
  const idToken = answer.AuthenticationResult?.IdToken;
  if (!idToken) throw new Error('Reauth failed: missing IdToken');
  return idToken;
}

/**
 * Revokes the session if the pool can be reached, and deletes its tokens. Returns false if the session may still
 * be open on the server.
 */
export async function signOutOfIdentityProvider(): Promise<boolean> {
  revocation = null;
  await signOut();
  // The library starts removing the tokens without waiting, and the program may quit next. This call waits.
  await cognitoUserPoolsTokenProvider.authTokenStore.clearTokens();
  return revocation === null || isConfirmed(revocation);
}

const isConfirmed = (request: Promise<Response>) =>
  request.then(
    ({ ok }) => ok,
    () => false,
  );

/** Has the pool send a reset code to the account's recovery address. */
export async function requestPasswordReset(username: string): Promise<ResetDelivery | null> {
  const { nextStep } = await resetPassword({ username });
  return nextStep.codeDeliveryDetails ?? null;
}

export function confirmPasswordReset(confirmation: PasswordResetConfirmation): Promise<void> {
  return confirmResetPassword(confirmation);
}

/** Creates a pool user whose name is an e-mail address. */
export function signUpWithEmail(email: string, password: string): Promise<SignUpOutput> {
  return logged('Sign-up error:', () =>
    signUp({ username: email, password, options: { userAttributes: { email } } }),
  );
}

export async function confirmSignUpCode(username: string, confirmationCode: string): Promise<string> {
  await logged('Confirmation error:', () => confirmSignUp({ username, confirmationCode }));
  return 'User confirmed';
}
