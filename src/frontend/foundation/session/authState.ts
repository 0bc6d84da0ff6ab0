import { paths } from '../routes';

/** A device clean-up that runs or has failed. */
export type AccountCleanup = { busy: true; error: null } | { busy: false; error: string };

/** How the user stands with Zulvo and Telegram. */
export interface AuthState {
  /** The device holds a session of a Zulvo account. */
  isAuthenticated: boolean;
  /** The session ended by itself while it was in use, and nobody has signed in since. */
  hasSessionEnded: boolean;
  /** The link between the Zulvo account and the Telegram account has been confirmed in this run. */
  isVerified: boolean;
  /** Telegram is authorised on this device. */
  isTelegramAuthenticated: boolean;
  /** The standing is being checked, at the start or after a sign-in. */
  isLoading: boolean;
  /** The first round of those checks has not ended. */
  isStarting: boolean;
  /** The route at which an unverified account is verified. */
  verificationPath: string;
  /** The Telegram user that the ID token names as linked to the account. */
  linkedTelegramId: string | null;
  /** Why nobody can sign in before the device is cleared: another account's data, or a failed sign-out. */
  accountSwitchBlockedMessage: string | null;
  accountCleanup: AccountCleanup | null;
}

export interface AuthActions {
  /** Signs in to the Zulvo account; fails with a sentence for the user. */
  signIn(username: string, password: string): Promise<void>;
  /** Removes the account from the device; the program then quits. */
  signOut(): Promise<void>;
  /** Leaves the Zulvo account and keeps Telegram signed in. */
  signOutZulvoOnly(): Promise<void>;
  /** Cleans the device after the account was deleted; concurrent calls join one run. */
  signOutDeletedAccount(): Promise<void>;
  /** Runs the clean-up that has failed again. */
  retryAccountCleanup(): Promise<void>;
  /** Looks anew whether the device holds a session. */
  recheckIdentity(): Promise<void>;
  setTelegramAuthenticated(isTelegramAuthenticated: boolean): void;
  setVerified(isVerified: boolean): void;
}

export type AuthContextValue = AuthState & AuthActions;

export const signedOut = { isAuthenticated: false, isVerified: false, isTelegramAuthenticated: false };

export const initialAuthState: AuthState = {
  ...signedOut,
  hasSessionEnded: false,
  isLoading: true,
  isStarting: true,
  verificationPath: paths.telegramSignIn,
  linkedTelegramId: null,
  accountSwitchBlockedMessage: null,
  accountCleanup: null,
};

/** Signed in to Zulvo and to Telegram, and the two are known to belong together. */
export function isFullySignedIn(state: AuthState): boolean {
  return !state.isLoading && state.isAuthenticated && state.isVerified && state.isTelegramAuthenticated;
}
