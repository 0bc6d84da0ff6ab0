import type * as Td from 'tdlib-types';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { type Clock, Epoch } from '../../../shared/concurrency';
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

/** The access to Telegram that the flow has before an account is open. */
export interface TelegramPort {
  /** Returns a refusal as a value; throws only if the bridge fails. */
  invoke: typeof invokeRaw;
  /** Returns the unsubscribe function. */
  onUpdate(listener: (update: Td.Update) => void): () => void;
}

/** The external dependencies of the sign-in flow. */
export interface SignInServices {
  telegram: TelegramPort;
  functions: AuthVerificationClient;
  /** The page's sign-in state, which the flow updates. */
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
  /** Whether the device contains any data of an account. */
  holdsAccountData(): Promise<boolean>;
  /** Removes Telegram's authorisation and the account's data from the device, and restarts the program. */
  resetTelegram(): Promise<unknown>;
  authBotUsername: string;
  clock: Clock;
}

/** The context shared by the stages of a flow. */
export interface FlowContext extends SignInServices {
  store: StoreApi<SignInState>;
  get(): SignInState;
  set(change: Partial<SignInState>): void;
  /** Switches to another stage and clears the messages. */
  show(stage: SignInStage): void;
  /** Changes the data of a step, if the flow is still at that step, and clears the messages. */
  edit<Step extends SignInStep>(step: Step, change: Partial<StageOf<Step>>): void;
  /**
   * Runs an action of the user and shows the flow as busy meanwhile; failures go to `onFailure`, a second
   * click is ignored. Work that was superseded, as its test tells, has no further effect. Resolves to whether
   * it succeeded.
   */
  perform(
    work: (isCurrent: () => boolean) => Promise<void>,
    onFailure: (error: unknown) => void,
  ): Promise<boolean>;
  /** Supersedes the running action. */
  release(): void;
}

export function createFlow(services: SignInServices): FlowContext {
  const store = createStore<SignInState>(() => initialSignInState);
  const { getState: get, setState: set } = store;
  const actions = new Epoch();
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
      actions.raise();
      const isCurrent = actions.begin();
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
      actions.raise();
      set({ busy: false });
    },
  };
}

/** Sends a request to Telegram and throws its refusal unchanged. */
export async function askTelegram<Method extends TelegramMethod>(
  telegram: TelegramPort,
  method: Method,
  fields?: TelegramFields<Method>,
): Promise<TelegramResult<Method>> {
  const answer = await telegram.invoke(method, fields);
  if (isTdlibErrorLike(answer)) throw answer;
  return answer as TelegramResult<Method>;
}
