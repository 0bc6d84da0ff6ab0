import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import type { AccountLifecycleState } from '../../../shared/account-records';
import { follow, retryWithBackoff } from '../kit';
import { logFailure, logFailureAs } from '../observability';
import { ACCOUNT_SWITCH_BLOCKED_MESSAGE, setAccountSwitchBlock } from '../stores';
import { useAuth } from './AuthProvider';
import { establishAccountSession } from './accountSession';
import { isFullySignedIn } from './authState';
import { getIdToken, onIdTokenChanged } from './idToken';

export interface AccountLifecycle {
  lifecycle: AccountLifecycleState;
  /** Whether requests for the account may be sent. */
  active: boolean;
  /** Set after a failed attempt to open the account: tries again at once, which it otherwise does after a pause. */
  retryOpening?(): void;
}

const LOCKED: AccountLifecycleState = { state: 'locked', reason: 'identity-pending' };

export const AccountLifecycleContext = createContext<AccountLifecycle>({ lifecycle: LOCKED, active: false });

/**
 * Follows the main process's account lifecycle, and opens the session there once the user is fully signed in.
 */
export function AccountSessionProvider({ children }: { children: ReactNode }) {
  const auth = useAuth();
  const { recheckIdentity } = auth;
  const [lifecycle, setLifecycle] = useState(LOCKED);
  const [retry, setRetry] = useState<{ now(): void } | null>(null);
  const isClosing = lifecycle.state === 'resetting' || lifecycle.state === 'shutting-down';
  const ready = isFullySignedIn(auth) && !isClosing;

  useEffect(() => followLifecycle(setLifecycle), []);
  useEffect(
    () => (ready ? keepSessionEstablished(recheckIdentity, setRetry) : undefined),
    [ready, recheckIdentity],
  );

  const value = useMemo(
    () => ({ lifecycle, active: lifecycle.state === 'active', retryOpening: retry?.now }),
    [lifecycle, retry],
  );
  return <AccountLifecycleContext value={value}>{children}</AccountLifecycleContext>;
}

export function useAccountLifecycle(): AccountLifecycle {
  return useContext(AccountLifecycleContext);
}

/** Shows its children only while the account is active. */
export function ActiveLifecycleGate({ children }: { children: ReactNode }) {
  return useAccountLifecycle().active ? children : null;
}

function followLifecycle(onState: (lifecycle: AccountLifecycleState) => void): () => void {
  const { account } = window.zulvo;
  return follow<AccountLifecycleState>(
    { subscribe: ({ push }) => account.onStateChanged(push), read: account.getState },
    (lifecycle) => {
      onState(lifecycle);
      if (lifecycle.state === 'blocked-mismatch') setAccountSwitchBlock(ACCOUNT_SWITCH_BLOCKED_MESSAGE);
    },
    logFailureAs('[account-session] failed to read lifecycle'),
  ).dispose;
}

/**
 * Opens the session with the current token and again with every new one, and detects when it has ended. Reports a way
 * to try again at once after each failure, and null when an attempt was called for. Returns a function that stops that.
 */
function keepSessionEstablished(
  recheckIdentity: () => Promise<void>,
  onRetryChanged: (retry: { now(): void } | null) => void,
): () => void {
  const establish = () => {
    onRetryChanged(null);
    return retryWithBackoff(async (signal) => {
      const token = await getIdToken();
      if (signal.aborted) return;
      if (token) return establishAccountSession(token);
      // A revoked session yields no token and no error: return to the sign-in screen.
      await recheckIdentity();
      throw new Error('There is no ID token');
    }, onFailure);
  };
  const onFailure = (error: unknown) => {
    logFailure('[account-session] establishment failed', error);
    onRetryChanged({ now: restart });
  };
  const restart = () => {
    stop();
    stop = establish();
  };

  let stop = establish();
  const unsubscribe = onIdTokenChanged((token) => (token ? restart() : void recheckIdentity()));
  return () => {
    unsubscribe();
    stop();
  };
}
