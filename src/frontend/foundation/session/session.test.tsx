/*
 * Runs the session code through its React providers with a real controller, and fakes only what
 * lies outside: the identity library's sign-in functions, the network and the bridge to the main
 * process. The fakes share one mutable object, which holds whether a session exists and how the
 * user pool behaves; a test changes it or scripts bridge answers, acts as the user would, and
 * polls the state until it settles. Mocks and module-level state outlive a test, so the set-up
 * before each one restores a signed-in device with nothing left to clean.
 */
import { act, renderHook } from '@testing-library/react';
import { cognitoUserPoolsTokenProvider } from 'aws-amplify/auth/cognito';
import { type ReactNode, useEffect, useState } from 'react';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { pageConfig } from '../config';
import { clearAccountSwitchBlock, useUserStore } from '../stores';
import { scriptBridge } from '../testing';
import {
  AccountSessionProvider,
  AuthProvider,
  clearIdTokenCache,
  createAuthController,
  getIdToken,
  resetRendererSession,
  useAccountLifecycle,
  useAuth,
  useOpenSessionsStore,
} from '.';
import type { AccountLifecycle } from './AccountSessionProvider';

/**
 * Vitest moves mock factories above the imports, so the state they share must be hoisted too.
 */
const pool = vi.hoisted(() => ({
  hasSession: false,
  hadTokensToRevoke: false,
  isReachable: true,
  refusal: null as Error | null,
}));

/**
 * Stands in for a parsed token: `toString` gives the text sent to the backend, and the claim in
 * the payload becomes `linkedTelegramId` "7".
 */
const idToken = { toString: () => 'id-token', payload: { 'custom:telegram_id': '7' } };

// The factory runs during the imports, before `idToken` and `bridge` are initialised. That works
// because they are read only inside functions, which are called later.
vi.mock('aws-amplify/auth', () => ({
  fetchAuthSession: async () => (pool.hasSession ? { tokens: { idToken } } : {}),
  async signIn() {
    // Refuses a second session, so a sign-in from a signed-in page succeeds only if the held
    // session was ended first.
    if (pool.hasSession) throw new Error('There is already a signed in user.');
    if (pool.refusal) throw pool.refusal;
    pool.hasSession = true;
    return { isSignedIn: true, nextStep: { signInStep: 'DONE' } };
  },
  async signOut() {
    // Records whether revocation was requested while the secure store had not yet been cleared;
    // once it is, no token is left to revoke.
    pool.hadTokensToRevoke = bridge.calls('secure-auth:clear').length === 0;
    pool.hasSession = false;
    const headers = { 'x-amz-target': 'AWSCognitoIdentityProviderService.RevokeToken' };
    // The request passes for the library's own revocation: its address and target header are what
    // the `fetch` wrapper looks for. The failure is swallowed here, so sign-out learns of it only
    // through the promise that the wrapper kept.
    await fetch(`https://cognito-idp.${pageConfig.region}.amazonaws.com/`, { headers }).catch(() => {});
  },
}));
// An empty `Response` has status 200, so a reachable pool confirms every revocation; an
// unreachable one rejects as a browser does.
vi.stubGlobal('fetch', async () => {
  if (!pool.isReachable) throw new TypeError('Failed to fetch');
  return new Response();
});

const bridge = scriptBridge();
const tokenStore = cognitoUserPoolsTokenProvider.authTokenStore;
const RESET_DONE = { ok: true } as const;

beforeEach(() => {
  Object.assign(pool, { hasSession: true, isReachable: true, refusal: null });
  vi.spyOn(tokenStore, 'clearTokens').mockResolvedValue();
  // Follows the same flag as `fetchAuthSession`, so the stored session and the library's answer
  // cannot disagree.
  vi.spyOn(tokenStore, 'loadTokens').mockImplementation(async () =>
    pool.hasSession ? { idToken, accessToken: idToken, clockDrift: 0, username: 'ada' } : null,
  );
  // The block and the cached token live outside the rendered page, so a new page alone would not
  // drop them.
  clearAccountSwitchBlock();
  clearIdTokenCache();
  bridge.answer('auth:consumeCompletedAccountReset', { resetCompleted: false, deletionPending: false });
  bridge.answer('account:getState', { state: 'locked', reason: 'identity-pending' });
  bridge.answer('account:completeReset', { ok: true, action: 'quit' });
  bridge.answer('secure-auth:clear', 'next');
  bridge.answerTelegram('getAuthorizationState', { _: 'authorizationStateReady' });
});

/**
 * The lazy initial state keeps one controller across re-renders, so the effect starts it once per
 * mount.
 */
function Providers({ children }: { children: ReactNode }) {
  const [controller] = useState(createAuthController);
  useEffect(() => controller.start(), [controller]);
  return (
    <AuthProvider controller={controller}>
      <AccountSessionProvider>{children}</AccountSessionProvider>
    </AuthProvider>
  );
}

/**
 * Merges both hooks into one object. `auth` is a function because each render replaces the result,
 * and a saved copy would go stale. `reaches` compares only the fields it is given.
 */
function openPage() {
  const { result } = renderHook(() => ({ ...useAuth(), ...useAccountLifecycle() }), { wrapper: Providers });
  const reaches = (state: object) => expect.poll(() => result.current).toMatchObject(state);
  return { auth: () => result.current, reaches };
}

/**
 * Waits for the start-up checks, then confirms the account link; with Telegram reported as ready,
 * nothing more is needed before the account's session is opened.
 */
async function openVerifiedPage() {
  const page = openPage();
  await page.reaches({ isStarting: false });
  act(() => page.auth().setVerified(true));
  return page;
}

describe('signing in', () => {
  it('replaces a held session, is unverified again, and does not count as a start', async () => {
    const { auth, reaches } = await openVerifiedPage();
    await act(() => auth().signIn('+1555', 'secret'));
    await reaches({
      isAuthenticated: true,
      isVerified: false,
      linkedTelegramId: '7',
      isStarting: false,
      isLoading: false,
    });
  });

  // The columns are the error's name, its message and the text shown. The name alone does not
  // decide: `NotAuthorizedException` has one message extended and two passed through, while
  // `TooManyRequestsException` is reported by its name.
  it.each([
    [
      'NotAuthorizedException',
      'Incorrect username or password.',
      'Incorrect username or password. Please try again.',
    ],
    ['NotAuthorizedException', 'Password attempts exceeded', 'Password attempts exceeded'],
    ['NotAuthorizedException', 'User is disabled.', 'User is disabled.'],
    ['TooManyRequestsException', 'Rate exceeded', 'TooManyRequestsException'],
    ['NetworkError', 'A network error has occurred.', 'A network error has occurred.'],
    ['InternalErrorException', 'Oops', 'An unexpected error occurred. Please try again.'],
  ])('reports %s "%s" as "%s"', async (name, message, reported) => {
    pool.refusal = Object.assign(new Error(message), { name });
    const { auth, reaches } = openPage();
    await reaches({ isStarting: false });
    await expect(auth().signIn('+1555', 'secret')).rejects.toMatchObject({ message: reported });
    await reaches({ isAuthenticated: false });
  });
});

describe('opening the account’s session', () => {
  it.each([
    ['the network returns', () => window.dispatchEvent(new Event('online'))],
    ['the user asks for it', ({ retryOpening }: AccountLifecycle) => retryOpening?.()],
  ])('tries again after a failure when %s', async (_case, callForRetry) => {
    bridge.fail('account:establish', 'backend away');
    const logged = vi.spyOn(console, 'error');
    const { auth, reaches } = await openVerifiedPage();
    await expect.poll(() => logged.mock.calls.length).toBeGreaterThan(0);
    await reaches({ retryOpening: expect.any(Function) });
    // Attempts are counted rather than assumed: after one failure the count is 1, and index 1 is
    // the first attempt made with the new answer.
    const failures = bridge.calls('account:establish').length;
    bridge.answer('account:establish', { state: 'active' });
    act(() => void callForRetry(auth()));
    await expect.poll(() => bridge.calls('account:establish')[failures]).toEqual({ idToken: 'id-token' });
  });

  it('closes the account when its session has ended, as soon as a refresh brings no token', async () => {
    bridge.answer('account:establish', { state: 'active' });
    bridge.answer('auth:clearSession', { ok: true });
    const { reaches } = await openVerifiedPage();
    // The account must be open before the session disappears. The forced refresh then bypasses the
    // cached token, gets null, and passes it to the listeners.
    await expect.poll(() => bridge.calls('account:establish')).toHaveLength(1);
    pool.hasSession = false;
    await act(() => getIdToken({ forceRefresh: true }));
    await reaches({ isAuthenticated: false, hasSessionEnded: true, isVerified: false, isLoading: false });
    expect(bridge.calls('auth:clearSession')).toHaveLength(1);
  });

  it('blocks the page and leaves the account when the device holds another', async () => {
    bridge.fail('account:establish', 'ACCOUNT_SWITCH_REQUIRES_LOGOUT');
    const { reaches } = await openVerifiedPage();
    await reaches({
      isAuthenticated: false,
      accountSwitchBlockedMessage: expect.stringContaining('Another account'),
    });
    // Polled separately, since the pool's sign-out may finish after the page shows the block.
    await expect.poll(() => pool.hasSession).toBe(false);
  });
});

describe('cleaning the device', () => {
  it('finishes the reset of an earlier run before anybody can sign in, after a retry if need be', async () => {
    bridge.answer('auth:consumeCompletedAccountReset', { resetCompleted: true, deletionPending: false });
    bridge.fail('secure-auth:clear', 'keyring locked');
    const { auth, reaches } = openPage();
    await reaches({
      isLoading: true,
      accountCleanup: { error: 'Device cleanup needs retry before you can sign in.' },
    });
    // The reset must stay unacknowledged while the secure store is uncleared; only the successful
    // retry may end with the acknowledgement.
    expect(bridge.calls('auth:consumeCompletedAccountReset')).not.toContainEqual({ acknowledge: true });
    bridge.answer('secure-auth:clear', 'next');
    await act(() => auth().retryAccountCleanup());
    await reaches({ isLoading: false, isAuthenticated: false, accountCleanup: null });
    expect(bridge.calls('auth:consumeCompletedAccountReset').at(-1)).toEqual({ acknowledge: true });
  });

  it('takes up a pending deletion, and runs one retry for two presses', async () => {
    bridge.answer('auth:consumeCompletedAccountReset', { resetCompleted: false, deletionPending: true });
    bridge.answer('auth:finalizeDeletedAccount', { ok: false, message: 'Disk full' });
    const { auth, reaches } = openPage();
    await reaches({ accountCleanup: { error: 'Account deletion requested; device cleanup needs retry' } });
    bridge.answer('auth:finalizeDeletedAccount', RESET_DONE);
    await act(() => Promise.all([auth().retryAccountCleanup(), auth().retryAccountCleanup()]));
    expect(bridge.calls('account:completeReset')).toHaveLength(1);
    // Success leaves the clean-up busy instead of null, because the main process answered that the
    // program quits; nobody should sign in meanwhile.
    expect(auth().accountCleanup).toEqual({ busy: true, error: null });
  });

  it('lets the program quit only when the identity library has removed its tokens', async () => {
    let finishRemoval = () => {};
    const removal = new Promise<void>((resolve) => {
      finishRemoval = resolve;
    });
    vi.mocked(tokenStore.clearTokens).mockReturnValue(removal);
    bridge.answer('account:reset', RESET_DONE);
    const { auth, reaches } = openPage();
    await reaches({ isStarting: false });
    // Not awaited: sign-out cannot finish until `finishRemoval` is called, so awaiting it here
    // would hang.
    const signingOut = auth().signOut();
    await expect.poll(() => tokenStore.clearTokens).toHaveBeenCalled();
    expect(bridge.calls('account:completeReset')).toEqual([]);
    finishRemoval();
    await act(() => signingOut);
    expect(bridge.calls('account:completeReset')).toHaveLength(1);
    expect(pool.hadTokensToRevoke).toBe(true);
  });

  // Each row leaves one side unconfirmed. With `locally_destroyed`, Telegram's session may still
  // be open; with an unreachable pool, the revocation fails and Zulvo's may be.
  it.each<[string, 'locally_destroyed' | 'logged_out', boolean, object]>([
    ['Telegram', 'locally_destroyed', true, { telegram: true, zulvo: false }],
    ['the user pool', 'logged_out', false, { telegram: false, zulvo: true }],
  ])(
    'says before the program quits that %s did not hear of the sign-out',
    async (...[, telegramReset, isReachable, left]) => {
      bridge.answer('account:reset', { ok: true, telegramReset });
      pool.isReachable = isReachable;
      const { auth, reaches } = openPage();
      await reaches({ isStarting: false });
      const signingOut = auth().signOut();
      const notice = () => useOpenSessionsStore.getState().notice;
      await expect.poll(notice).toMatchObject(left);
      expect(bridge.calls('account:completeReset')).toEqual([]);
      // Sign-out waits for this call: it resolves the promise in `reportOpenSessions`, which then
      // removes the notice and lets the reset complete.
      notice()?.onRead();
      await act(() => signingOut);
      expect(bridge.calls('account:completeReset')).toHaveLength(1);
      expect(notice()).toBeNull();
    },
  );

  it('clears nothing and blocks the page when the main process cannot reset', async () => {
    bridge.answer('account:reset', { ok: false, message: 'Disk full' });
    const { auth, reaches } = openPage();
    await reaches({ isStarting: false });
    const message = 'Sign out could not finish safely: Disk full. Please retry the device cleanup.';
    await expect(auth().signOut()).rejects.toThrow(message);
    await reaches({ accountSwitchBlockedMessage: message, isAuthenticated: false });
    // The pool's sign-out would have set this to false, so the session was left alone even though
    // the page no longer counts as signed in.
    expect(pool.hasSession).toBe(true);
  });

  it('keeps Telegram’s user and the workspace keys only when asked to', () => {
    useUserStore.getState().setUserId('7');
    for (const key of ['selectedOrganization', 'zulvo.orgChats.expanded.w', 'composer.recentEmoji'])
      localStorage.setItem(key, '1');
    for (const key of ['orgChats:sortMode', 'other']) sessionStorage.setItem(key, '1');
    // Filtering by the value "1" ignores keys that other code may have written to web storage.
    const left = () => [
      useUserStore.getState().user_id,
      ...[localStorage, sessionStorage].flatMap((area) =>
        Object.keys(area).filter((key) => area.getItem(key) === '1'),
      ),
    ];
    resetRendererSession({ preserveTelegram: true, preservePersistentAccountCache: true });
    expect(left()).toEqual([
      '7',
      'selectedOrganization',
      'zulvo.orgChats.expanded.w',
      'composer.recentEmoji',
      'orgChats:sortMode',
      'other',
    ]);
    // Without options the user and the workspace keys go, from both storage areas; keys unrelated
    // to a workspace stay.
    resetRendererSession();
    expect(left()).toEqual([null, 'composer.recentEmoji', 'other']);
  });
});
