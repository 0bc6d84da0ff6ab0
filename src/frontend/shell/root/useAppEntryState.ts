/*
 * Merges the session's sign-in flags and the account's lifecycle into one record, so that callers
 * need not combine the two sources themselves.
 */
import type { AccountLifecycleState } from '../../../shared/account-records';
import { isFullySignedIn, useAccountLifecycle, useAuth } from '../../foundation/session';

interface AppEntryState {
  authLoading: boolean;
  isAuthenticated: boolean;
  isVerified: boolean;
  isTelegramAuthenticated: boolean;
  /** Whether the user may use the app: fully signed in, with the account active. */
  canEnterApp: boolean;
  accountLifecycle: AccountLifecycleState;
}

export function useAppEntryState(): AppEntryState {
  const auth = useAuth();
  const { lifecycle, active } = useAccountLifecycle();
  // A new object on each call, so effects should depend on single fields such as `canEnterApp`,
  // not on the whole.
  return {
    authLoading: auth.isLoading,
    isAuthenticated: auth.isAuthenticated,
    isVerified: auth.isVerified,
    isTelegramAuthenticated: auth.isTelegramAuthenticated,
    canEnterApp: isFullySignedIn(auth) && active,
    accountLifecycle: lifecycle,
  };
}
