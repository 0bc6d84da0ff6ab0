import { createStore, type StoreApi } from 'zustand/vanilla';
import { Epoch, SingleFlight } from '../../../shared/concurrency';
import { errorMessage } from '../../../shared/error-text';
import { logFailure, logFailureAs } from '../observability';
import { clearAccountSwitchBlock, setAccountSwitchBlock, useAccountSwitchBlockStore } from '../stores';
import {
  type AccountCleanup,
  type AuthActions,
  type AuthState,
  initialAuthState,
  signedOut,
} from './authState';
import {
  configureIdentityProvider,
  readHeldSession,
  signInWithPassword,
  signOutOfIdentityProvider,
} from './identityProvider';
import { clearIdTokenCache, getIdToken } from './idToken';
import { reportOpenSessions } from './openSessions';
import { clearSecureAuthStorage } from './secureAuthStorage';
import { forgetAccount, resetRendererSession, runDeviceCleanup } from './sessionReset';
import { toSignInError } from './signInErrors';

const CLEANUP_BUSY: AccountCleanup = { busy: true, error: null };
const cleanupFailures = {
  startup: 'Device cleanup needs retry before you can sign in.',
  deletion: 'Account deletion requested; device cleanup needs retry',
};

/** Owns the page's sign-in state. */
export interface AuthController {
  store: StoreApi<AuthState>;
  actions: AuthActions;
  /**
   * Runs the start-up checks and follows the account-switch block. Returns a function that stops following.
   */
  start(): () => void;
}

export function createAuthController(): AuthController {
  const store = createStore<AuthState>(() => initialAuthState);
  const { getState: get, setState: set } = store;
  const runs = new SingleFlight<'reset-check' | 'deletion', void>();
  /** Increased whenever the signed-in account changes: data read for the earlier one is dropped. */
  const identityEpoch = new Epoch();
  let cleanupPhase: keyof typeof cleanupFailures = 'startup';

  const failCleanup = () => set({ accountCleanup: { busy: false, error: cleanupFailures[cleanupPhase] } });

  /** Completes the page's part of a reset that an earlier run began, then finds out who is signed in. */
  async function checkReset(): Promise<void> {
    const { consumeCompletedAccountReset } = window.zulvo.auth;
    if (get().accountCleanup) set({ accountCleanup: CLEANUP_BUSY });
    try {
      const { resetCompleted, deletionPending } = await consumeCompletedAccountReset({ acknowledge: false });
      if (deletionPending) return await actions.signOutDeletedAccount();
      if (resetCompleted) {
        set({ accountCleanup: CLEANUP_BUSY });
        const isSessionEnded = await forgetAccount();
        await consumeCompletedAccountReset({ acknowledge: true });
        await reportOpenSessions({ zulvo: !isSessionEnded, telegram: false });
        dropIdentity(signedOut);
      }
    } catch (error) {
      logFailure('Device cleanup failed:', error);
      return failCleanup();
    }
    cleanupPhase = 'deletion';
    set({ accountCleanup: null });
    await actions.recheckIdentity();
    set({ isLoading: false, isStarting: false });
  }

  /** Takes over a session found on the device. The sign-in flow checks whether the Telegram link is valid. */
  async function adoptIdentity(linkedTelegramId: string | null): Promise<void> {
    identityEpoch.raise();
    const isCurrent = identityEpoch.begin();
    set({ isAuthenticated: true, isVerified: false, isLoading: true });
    const isTelegramAuthenticated = await isTelegramReady();
    if (isCurrent()) set({ linkedTelegramId, isTelegramAuthenticated, isLoading: false });
  }

  function dropIdentity(more: Partial<AuthState> = {}): void {
    identityEpoch.raise();
    set({
      isAuthenticated: false,
      hasSessionEnded: false,
      isVerified: false,
      linkedTelegramId: null,
      isLoading: get().isStarting,
      ...more,
    });
  }

  async function cleanUpDeletedAccount(): Promise<void> {
    cleanupPhase = 'deletion';
    // Stays busy after success: the program quits.
    set({ accountCleanup: CLEANUP_BUSY });
    try {
      await runDeviceCleanup('confirmed-account-deletion');
    } catch (error) {
      failCleanup();
      throw error;
    }
    dropIdentity(signedOut);
  }

  const actions: AuthActions = {
    async signIn(username, password) {
      clearIdTokenCache();
      clearAccountSwitchBlock();
      try {
        // The identity library refuses to sign in while it holds a session, even a revoked one.
        if (await readHeldSession()) await signOutOfIdentityProvider();
        dropIdentity();
        if (!(await signInWithPassword(username, password))) throw new Error('support_required');
      } catch (error) {
        throw toSignInError(error);
      }
      await getIdToken({ forceRefresh: true });
      await actions.recheckIdentity();
    },

    async signOut() {
      try {
        await runDeviceCleanup('confirmed-sign-out');
      } catch (error) {
        const message = `Sign out could not finish safely: ${errorMessage(error)}`;
        setAccountSwitchBlock(message);
        throw new Error(message, { cause: error });
      }
      dropIdentity(signedOut);
    },

    async signOutZulvoOnly() {
      clearIdTokenCache();
      try {
        await window.zulvo.sync.clearSession();
        resetRendererSession({ preserveTelegram: true, preservePersistentAccountCache: true });
      } finally {
        await signOutOfIdentityProvider();
        await clearSecureAuthStorage();
        dropIdentity();
      }
    },

    signOutDeletedAccount: () => runs.run('deletion', cleanUpDeletedAccount),

    retryAccountCleanup: () =>
      cleanupPhase === 'startup' ? runs.run('reset-check', checkReset) : actions.signOutDeletedAccount(),

    async recheckIdentity() {
      const isCurrent = identityEpoch.begin();
      const held = await readHeldSession();
      const { accountSwitchBlockedMessage, isAuthenticated } = get();
      if (!isCurrent() || accountSwitchBlockedMessage || Boolean(held) === isAuthenticated) return;
      if (!held) {
        dropIdentity({ hasSessionEnded: true });
        // Whoever ended the session elsewhere may do so because this device was stolen.
        await window.zulvo.sync.clearSession().catch(logFailureAs('The account could not be closed:'));
        return;
      }
      // The session is opened with a new token, which the user pool issues while the sign-in flow confirms the link.
      getIdToken().catch(() => {}); // whoever opens the session asks again
      await adoptIdentity(held.linkedTelegramId);
    },

    setTelegramAuthenticated: (isTelegramAuthenticated) => set({ isTelegramAuthenticated }),
    setVerified: (isVerified) => set({ isVerified }),
  };

  function start(): () => void {
    configureIdentityProvider();
    const followBlock = ({ blockedMessage }: { blockedMessage: string | null }) => {
      if (blockedMessage) dropIdentity({ ...signedOut, accountSwitchBlockedMessage: blockedMessage });
      else set({ accountSwitchBlockedMessage: null });
    };
    followBlock(useAccountSwitchBlockStore.getState());
    void runs.run('reset-check', checkReset);
    return useAccountSwitchBlockStore.subscribe(followBlock);
  }

  return { store, actions, start };
}

async function isTelegramReady(): Promise<boolean> {
  try {
    const state = await window.zulvo.chats.legacy.invoke('getAuthorizationState', {});
    return '_' in state && state._ === 'authorizationStateReady';
  } catch {
    return false; // the sign-in flow retries, and tells the user if that fails too
  }
}
