import type { AccountLifecycleState } from '../../account/lifecycle';
import type { Channel } from './kinds';

/** What the channels of the account session, reset and secure storage carry. */
export interface AccountInvokes {
  'account:getStartup': Channel<unknown, unknown>;
  'account:establish': Channel<unknown, unknown>;
  'account:getState': Channel<unknown, unknown>;
  'account:reset': Channel<unknown, unknown>;
  'account:completeReset': Channel<unknown, unknown>;
  'auth:consumeCompletedAccountReset': Channel<unknown, unknown>;
  'auth:finalizeDeletedAccount': Channel<unknown, unknown>;
  'secure-auth:available': Channel<unknown, unknown>;
  'secure-auth:get': Channel<unknown, unknown>;
  'secure-auth:set': Channel<unknown, unknown>;
  'secure-auth:remove': Channel<unknown, unknown>;
  'secure-auth:clear': Channel<unknown, unknown>;
  'auth:clearSession': Channel<unknown, unknown>;
}

export interface AccountSends {
  'auth:idTokenResult': unknown;
  'auth:tokenProviderReady': unknown;
  'auth:tokenProviderUnavailable': unknown;
}

export interface AccountEvents {
  'account:startupChanged': unknown;
  'account:lifecycleChanged': AccountLifecycleState;
  'auth:requestIdToken': unknown;
}
