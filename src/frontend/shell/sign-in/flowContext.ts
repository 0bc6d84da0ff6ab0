import type * as Td from 'tdlib-types';
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Clock } from '../../../shared/concurrency';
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
import {
  initialSignInState,
  noMessages,
  type SignInStage,
  type SignInState,
  type SignInStep,
  type StageOf,
} from './flowState';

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
  auth: Pick<AuthActions, 'signIn' | 'signOutZulvoOnly' | 'setTelegramAuthenticated' | 'setVerified'> & {
    getState(): AuthState;
    subscribe(listener: (state: AuthState, previous: AuthState) => void): () => void;
  };
  identity: {
    readTokens(options: { forceRefresh: boolean }): Promise<IdentityTokens>;
    getIdToken(options: { forceRefresh: boolean }): Promise<string | null>;
    requestPasswordReset(username: string): Promise<ResetDelivery | null>;
    confirmPasswordReset(confirmation: PasswordResetConfirmation): Promise<void>;
  };
  /** Whether the device holds anything of an account. */
  holdsAccountData(): Promise<boolean>;
  /** Removes Telegram's authorisation and the account's data from the device, and restarts the program. */
  resetTelegram(): Promise<unknown>;
  authBotUsername: string;
  clock: Clock;
}

/** What the stages of one flow share. */
export interface FlowContext extends SignInServices {
  store: StoreApi<SignInState>;
  get(): SignInState;
  set(change: Partial<SignInState>): void;
  /** Goes to another stage, without the messages of the last. */
  show(stage: SignInStage): void;
  /** Changes what belongs to a step, if the flow still stands there, and takes the messages away. */
  edit<Step extends SignInStep>(step: Step, change: Partial<StageOf<Step>>): void;
  /**
   * Runs what the user has started, busy meanwhile, and hands its failure on; a second press is ignored. Work that
   * was superseded, as its test tells, changes nothing any more. Resolves with whether it has succeeded.
   */
  perform(
    work: (isCurrent: () => boolean) => Promise<void>,
    onFailure: (error: unknown) => void,
  ): Promise<boolean>;
  /** Supersedes what is being performed. */
  release(): void;
}

export function createFlow(services: SignInServices): FlowContext {
  const store = createStore<SignInState>(() => initialSignInState);
  const { getState: get, setState: set } = store;
  let current: object | null = null;
  return {
    ...services,
    store,
    get,
    set,
    show: (stage) => set({ stage, ...noMessages }),
    edit(step, change) {
      const { stage } = get();
      if (stage.step === step) set({ stage: { ...stage, ...change }, ...noMessages });
    },
    async perform(work, onFailure) {
      if (get().busy) return false;
      const own = {};
      const isCurrent = () => current === own;
      current = own;
      set({ busy: true, ...noMessages });
      let hasSucceeded = false;
      try {
        await work(isCurrent);
        hasSucceeded = isCurrent();
      } catch (error) {
        if (isCurrent()) onFailure(error);
      }
      if (isCurrent()) set({ busy: false });
      return hasSucceeded;
    },
    release() {
      current = null;
      set({ busy: false });
    },
  };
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
