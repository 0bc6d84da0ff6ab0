// The account's state, and the results of resetting it.

export type LockReason = 'identity-pending' | 'session-draining';

export type AccountLifecycleState =
  | { state: 'locked'; reason: LockReason }
  | { state: 'active' | 'blocked-mismatch' | 'resetting' | 'shutting-down' };

/** Tells the page whether the user may enter; the state with the highest revision is the current one. */
export interface AccountStartupState {
  revision: number;
  lifecycle: AccountLifecycleState;
  /** The Telegram user of the open session, as Telegram describes it. */
  profile: Record<string, unknown> | null;
  ready: boolean;
}

export interface TelegramResetResult {
  telegramReset: 'logged_out' | 'locally_destroyed';
  nativeClosed: true;
}

export const resetIntents = [
  'confirmed-sign-out',
  'confirmed-telegram-reset',
  'confirmed-account-deletion',
] as const;
export type ResetIntent = (typeof resetIntents)[number];

export type AccountResetResult =
  | ({ ok: true; localPurgeCompleted: true } & TelegramResetResult)
  | {
      ok: false;
      code: 'LOCAL_PURGE_FAILED' | 'TDLIB_CLOSE_TIMEOUT' | 'TDLIB_DESTROY_FAILED';
      retryable: true;
      localPurgeCompleted: boolean;
      nativeClosed: false;
      message: string;
    };

/** Every key under which the identity library keeps a token begins with this. */
export const IDENTITY_KEY_PREFIX = 'CognitoIdentityServiceProvider.';
