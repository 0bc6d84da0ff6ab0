/*
 * Drives sign-in, address changes, password resets and sign-up through the public API of
 * aws-amplify, which talks over HTTP to a backend started for each test. The library keeps its
 * tokens in the `stored` map, so a test can read them or put a session there itself. Confirmation
 * codes come from the backend's list of mails instead of a mailbox. One test also posts to the
 * pool directly, for a flow in which the password itself is sent.
 */
import { Amplify } from 'aws-amplify';
import * as auth from 'aws-amplify/auth';
import { cognitoUserPoolsTokenProvider } from 'aws-amplify/auth/cognito';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { generateWorld } from '../../world';
import { type Backend, createBackend } from '..';
import { ask } from '../client';

// The real identity library against the sandbox's pool.

const MINUTE_MS = 60_000;
const world = generateWorld({ workspaceSizes: [10] });
const user = world.accounts[0]!;
const username = user.phoneNumber!;
/**
 * The library's storage, emptied before each test so that no session carries over to the next.
 */
const stored = new Map<string, string>();
let backend: Backend;

beforeEach(async () => {
  stored.clear();
  backend = await createBackend({ world });
  const pool = { userPoolId: 'eu-central-1_sandbox', userPoolClientId: 'sandbox-client' };
  // The endpoint is set only after the backend has started, because its URL is not known earlier.
  Amplify.configure({ Auth: { Cognito: { ...pool, userPoolEndpoint: new URL('/', backend.url).href } } });
  cognitoUserPoolsTokenProvider.setKeyValueStorage({
    getItem: async (key) => stored.get(key) ?? null,
    setItem: async (key, value) => void stored.set(key, value),
    removeItem: async (key) => void stored.delete(key),
    clear: async () => stored.clear(),
  });
});
afterEach(() => backend.close());

const signIn = (password = user.password) => auth.signIn({ username, password });
/**
 * The forced refresh makes the library present its refresh token to the pool. Without it, a cached
 * token could hide that the session has been revoked.
 */
const idToken = async () => (await auth.fetchAuthSession({ forceRefresh: true })).tokens?.idToken;
/**
 * Takes the newest mail, so call it after the step that sends the code and before another mail
 * goes out.
 */
const lastCode = () => backend.signIn.mails.at(-1)!.code;
const refusedAs = (work: Promise<unknown>, name: string) => expect(work).rejects.toMatchObject({ name });

it('lets in whoever proves the password, until the session is given up', async () => {
  await refusedAs(auth.signIn({ username: '+12015550199', password: 'x' }), 'UserNotFoundException');
  await expect(signIn('Wrong-Pass-1')).rejects.toThrow('Incorrect username or password.');
  expect(await signIn()).toMatchObject({ isSignedIn: true });
  expect((await idToken())?.payload).toMatchObject({ sub: user.subject, 'custom:telegram_id': world.userId });
  // Read before signing out, since the library then removes its tokens from the storage.
  const refreshToken = stored.get(backend.signIn.refreshTokenKey(user))!;
  expect(backend.signIn.honours(refreshToken)).toBe(true);
  await auth.signOut();
  expect(backend.signIn.honours(refreshToken)).toBe(false);
});

it('stores a session as the library does, and can end it from afar', async () => {
  for (const [key, value] of Object.entries(backend.signIn.storedSession(user))) stored.set(key, value);
  expect(await auth.getCurrentUser()).toMatchObject({ username: user.subject });
  // A forced refresh succeeds here, so the stored refresh token belongs to a session that the pool
  // knows.
  expect(await idToken()).toBeDefined();
  backend.signIn.revokeSessions();
  expect(await idToken()).toBeUndefined();
});

it('pauses after five wrong passwords, and asks for a fresh one before what cannot be undone', async () => {
  // Sends the password itself, so an attempt is one request instead of the two of the SRP
  // exchange.
  const check = async (PASSWORD: string) => {
    const response = await fetch(new URL('/', backend.url), {
      method: 'POST',
      headers: { 'x-amz-target': 'AWSCognitoIdentityProviderService.InitiateAuth' },
      body: JSON.stringify({
        AuthFlow: 'USER_PASSWORD_AUTH',
        AuthParameters: { USERNAME: user.subject, PASSWORD },
      }),
    });
    return (await response.json()) as { message?: string; AuthenticationResult: { IdToken: string } };
  };
  const begin = (token: string) =>
    ask(
      backend,
      { token },
      'mutation Begin { startPrivilegedSession(input: { scope: "ACCOUNT_DELETE" }) { id } }',
    );
  await signIn();
  for (let tries = 0; tries < 5; tries++) await check('wrong');
  // The five wrong attempts bring the count to 5, and the pool looks at the count before the
  // password, so even the right one is refused.
  expect((await check(user.password)).message).toBe('Password attempts exceeded');
  // Sixteen minutes exceed the lock-out of fifteen, and they also make the password entry of the
  // first session old.
  backend.setClockAhead(16 * MINUTE_MS);
  // A refreshed token keeps the time at which the password was entered, so refreshing does not
  // make the session fresh enough.
  expect((await begin(String(await idToken()))).errors[0]?.errorInfo).toEqual({ reason: 'REAUTH_REQUIRED' });
  // The right password begins a new session, whose token carries the present time.
  expect((await begin((await check(user.password)).AuthenticationResult.IdToken)).errors).toEqual([]);
});

it('resets a password only by the code sent to a verified address', async () => {
  // The address then changes at once and counts as unverified, which the refused reset below
  // depends on.
  backend.signIn.settings.keepsEmailUntilVerified = false;
  await signIn();
  await auth.updateUserAttributes({ userAttributes: { email: 'new@example.org' } });
  expect(await auth.fetchUserAttributes()).toMatchObject({
    email: 'new@example.org',
    email_verified: 'false',
  });
  await expect(auth.resetPassword({ username })).rejects.toThrow('Cannot reset password');
  // The latest mail is still the one for the new address, because the refused reset sent none.
  await auth.confirmUserAttribute({ userAttributeKey: 'email', confirmationCode: lastCode() });
  const { nextStep } = await auth.resetPassword({ username });
  expect(nextStep.codeDeliveryDetails.destination).toBe('n***@e***');
  const confirm = (confirmationCode: string, newPassword: string) =>
    auth.confirmResetPassword({ username, confirmationCode, newPassword });
  await refusedAs(confirm('0', 'Another-Pass-2'), 'CodeMismatchException');
  // Neither the wrong code nor the weak password uses up the mailed code: the next line succeeds
  // with it.
  await refusedAs(confirm(lastCode(), 'weak'), 'InvalidPasswordException');
  await confirm(lastCode(), 'Another-Pass-2');
  // No new mail has come, so this is the same code again, now spent.
  await refusedAs(confirm(lastCode(), 'Another-Pass-3'), 'ExpiredCodeException');
  await auth.updatePassword({ oldPassword: 'Another-Pass-2', newPassword: 'Third-Pass-3' });
  await auth.deleteUserAttributes({ userAttributeKeys: ['email'] });
  expect(await auth.fetchUserAttributes()).not.toHaveProperty('email');
  await auth.signOut();
  // Proves that the change made with the old password took effect, not just the reset before it.
  expect(await signIn('Third-Pass-3')).toMatchObject({ isSignedIn: true });
});

it('keeps the verified address until the code for its successor has come', async () => {
  await signIn();
  await auth.updateUserAttributes({ userAttributes: { email: 'new@example.org' } });
  // The new address is only awaited at this point; reading the attributes still gives the old one,
  // verified.
  expect(await auth.fetchUserAttributes()).toMatchObject({ email: user.email, email_verified: 'true' });
  await auth.confirmUserAttribute({ userAttributeKey: 'email', confirmationCode: lastCode() });
  expect(await auth.fetchUserAttributes()).toMatchObject({
    email: 'new@example.org',
    email_verified: 'true',
  });
});

it('lets nobody write their own link to Telegram', async () => {
  await signIn();
  const userAttributes = { 'custom:telegram_id': '1' };
  await refusedAs(auth.updateUserAttributes({ userAttributes }), 'NotAuthorizedException');
});

it('signs up by e-mail once the address is confirmed', async () => {
  const newcomer = { username: 'ada@example.org', password: 'Newcomer-Pass-1' };
  await auth.signUp(newcomer);
  // The pool refuses with `UserNotConfirmedException`, which the library turns into a next step
  // instead of an error.
  expect((await auth.signIn(newcomer)).nextStep.signInStep).toBe('CONFIRM_SIGN_UP');
  await auth.confirmSignUp({ username: newcomer.username, confirmationCode: lastCode() });
  await auth.signIn(newcomer);
  // An account from the pool's own sign-up is created without a Telegram user, so the claim is
  // missing.
  expect((await idToken())?.payload).not.toHaveProperty('custom:telegram_id');
});
