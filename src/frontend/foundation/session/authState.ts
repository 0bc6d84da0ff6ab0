import { paths } from '../routes';

/** A device clean-up that is running or has failed. */
export type AccountCleanup = { busy: true; error: null } | { busy: false; error: string };

/** The user's sign-in state with Zulvo and Telegram. */
export interface AuthState {
  /** The device holds a session of a Zulvo account. */
  isAuthenticated: boolean;
  /** The session ended on its own while in use, and nobody has signed in since. */
  hasSessionEnded: boolean;
  /** The link between the Zulvo account and the Telegram account has been confirmed in this run. */
  isVerified: boolean;
  /** Telegram is authorised on this device. */
  isTelegramAuthenticated: boolean;
  /** The sign-in state is being checked, at start-up or after a sign-in. */
  isLoading: boolean;
  /** The start-up checks have not finished. */
  isStarting: boolean;
  /** The route at which an unverified account is verified. */
  verificationPath: string;
  /** The Telegram user that the ID token names as linked to the account. */
  linkedTelegramId: string | null;
  /** Why nobody can sign in until the device is cleared: another account's data, or a failed sign-out. */
  accountSwitchBlockedMessage: string | null;
  accountCleanup: AccountCleanup | null;
}

export interface AuthActions {
  /** Signs in to the Zulvo account; fails with a message for the user. */
  signIn(username: string, password: string): Promise<void>;
  /** Removes the account from the device; the program then quits. */
  signOut(): Promise<void>;
  /** Signs out of the Zulvo account and keeps Telegram signed in. */
  signOutZulvoOnly(): Promise<void>;
  /** Cleans the device after the account was deleted; concurrent calls join one run. */
  signOutDeletedAccount(): Promise<void>;
  /** Repeats a failed clean-up. */
  retryAccountCleanup(): Promise<void>;
  /** Checks again whether the device holds a session. */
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

/** Signed in to Zulvo and to Telegram, with the link between the two accounts confirmed. */
export function isFullySignedIn(state: AuthState): boolean {
  return !state.isLoading && state.isAuthenticated && state.isVerified && state.isTelegramAuthenticated;
}
