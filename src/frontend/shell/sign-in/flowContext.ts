import type * as Td from 'tdlib-types';
import type { Clock, Epoch } from '../../../shared/concurrency';
import type {
  AuthActions,
  AuthState,
  IdentityTokens,
  PasswordResetConfirmation,
  ResetDelivery,
} from '../../foundation/session';
import type { invokeRaw, TelegramFields, TelegramMethod, TelegramResult } from '../../telegram/data';
import { isTdlibErrorLike } from './authErrors';
import type { AuthVerificationClient } from './authVerificationClient';
import type { SignInState } from './flowState';

/** Telegram as the flow may use it before an account is open. */
export interface TelegramPort {
  /** Returns a refusal as a value; fails only when the bridge does. */
  invoke: typeof invokeRaw;
  /** Returns the unsubscribe function. */
  onUpdate(listener: (update: Td.Update) => void): () => void;
}

/** The outside world of the sign-in flow. */
export interface SignInServices {
  telegram: TelegramPort;
  functions: AuthVerificationClient;
  /** The page's sign-in state, which the flow drives. */
  auth: Pick<
    AuthActions,
    'signIn' | 'signOutZulvoOnly' | 'recheckIdentity' | 'setTelegramAuthenticated' | 'setVerified'
  > & {
    getState(): AuthState;
    subscribe(listener: (state: AuthState, previous: AuthState) => void): () => void;
  };
  identity: {
    readTokens(options: { forceRefresh: boolean }): Promise<IdentityTokens>;
    getIdToken(options: { forceRefresh: boolean }): Promise<string | null>;
    requestPasswordReset(username: string): Promise<ResetDelivery | null>;
    confirmPasswordReset(confirmation: PasswordResetConfirmation): Promise<void>;
  };
  /** Removes Telegram's authorisation and the account's data from the device, and restarts the program. */
  resetTelegram(): Promise<unknown>;
  authBotUsername: string;
  clock: Clock;
}

/** What the stages of one flow share. */
export interface FlowContext extends SignInServices {
  get(): SignInState;
  set(change: Partial<SignInState>): void;
  /** Raised when requests are cancelled or superseded: their answers then change nothing. */
  requestEpoch: Epoch;
}

/** Sends a request to Telegram and throws its refusal, in the shape in which it came. */
export async function askTelegram<Method extends TelegramMethod>(
  telegram: TelegramPort,
  method: Method,
  fields?: TelegramFields<Method>,
): Promise<TelegramResult<Method>> {
  const answer = await telegram.invoke(method, fields);
  if (isTdlibErrorLike(answer)) throw answer;
  return answer as TelegramResult<Method>;
}
