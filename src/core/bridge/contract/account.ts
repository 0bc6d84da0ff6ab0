import type {
  AccountLifecycleState,
  AccountResetResult,
  AccountStartupState,
  ResetIntent,
} from '../../../shared/account-records';
import type { TokenRefreshFailureCode } from '../token-refresh';
import type { Channel, NoPayload } from './kinds';

/** The main process asks one window for an identity token. */
export interface IdTokenRequest {
  reqId: string;
  forceRefresh: boolean;
}

/** The page's answer; with an `error` it could not get a token. */
export interface IdTokenResult {
  /** That of the request. */
  reqId: string | undefined;
  /** Null when nobody is signed in. */
  token: string | null;
  errorCode?: TokenRefreshFailureCode;
  error?: string;
}

/** One stored value of the identity provider's client, in the generation of the store that it belongs to. */
export interface SecureAuthItem {
  key: string;
  generation: string;
}

/** What the channels of the account session, reset and secure storage carry. */
export interface AccountInvokes {
  'account:getStartup': Channel<void, AccountStartupState>;
  'account:establish': Channel<{ idToken: string }, AccountLifecycleState>;
  'account:getState': Channel<void, AccountLifecycleState>;
  /** Whether a reset would remove anything of an account. */
  'account:holdsData': Channel<void, boolean>;
  'account:reset': Channel<{ intent: ResetIntent }, AccountResetResult>;
  'account:completeReset': Channel<void, { ok: true; action: 'relaunch' | 'quit' }>;
  'auth:consumeCompletedAccountReset': Channel<
    { acknowledge: boolean },
    { resetCompleted: boolean; deletionPending: boolean }
  >;
  'auth:finalizeDeletedAccount': Channel<void, AccountResetResult>;
  'secure-auth:available': Channel<void, { available: boolean; generation: string }>;
  'secure-auth:get': Channel<SecureAuthItem, string | null>;
  'secure-auth:set': Channel<SecureAuthItem & { value: string }, void>;
  'secure-auth:remove': Channel<SecureAuthItem, void>;
  'secure-auth:clear': Channel<void, string>;
  'auth:clearSession': Channel<void, { ok: true }>;
}

export interface AccountSends {
  'auth:idTokenResult': IdTokenResult;
  'auth:tokenProviderReady': NoPayload;
  'auth:tokenProviderUnavailable': NoPayload;
}

export interface AccountEvents {
  'account:startupChanged': AccountStartupState;
  'account:lifecycleChanged': AccountLifecycleState;
  'auth:requestIdToken': IdTokenRequest;
}
