import type * as Td from 'tdlib-types';
import { Epoch } from '../../../shared/concurrency';
import type { TelegramFields, TelegramMethod } from '../../telegram/data';
import { authErrorMessage, noAnswerMessage, notRegisteredMessage, toAuthErrorCode } from './authErrors';
import {
  codeInfoOf,
  digitsOf,
  isClientClosed,
  resendDeadlineOf,
  telegramCodeLength,
  unsupportedStepMessage,
} from './authorizationStates';
import { askTelegram, type FlowContext } from './flowContext';
import { noMessages, noTelegramScreen, type SignInState } from './flowState';

/** Without a network Telegram answers nothing at all; after this long the user is told and may try again. */
const SLOW_ANSWER_MS = 15_000;

/** The console learns kinds and codes only, never a number, a login code or a password. */
const loggedStates = [
  'authorizationStateWaitPhoneNumber',
  'authorizationStateWaitCode',
  'authorizationStateWaitPassword',
  'authorizationStateWaitRegistration',
  'authorizationStateReady',
];
const loggedDeliveries = [
  'authenticationCodeTypeTelegramMessage',
  'authenticationCodeTypeSms',
  'authenticationCodeTypeCall',
];
const knownOrOther = (known: string[], type = '') => (known.includes(type) ? type : 'other');
const logRejection = (event: string, error: unknown) =>
  console.warn(event, { code: toAuthErrorCode(error) || 'unknown' });

/** What became of a request while it was under way. */
interface RequestStanding {
  /** It was neither cancelled nor superseded. */
  isCurrent(): boolean;
  /** Nor has Telegram announced a state since, which says more than the answer does. */
  isLatest(): boolean;
}

/** The first stage of signing in: follows Telegram's authorisation state and sends number, code and password. */
export class TelegramStage {
  /** Raised by every announced state, so that it wins over slower answers. */
  private readonly authStateEpoch = new Epoch();
  private lastAuthState: string | null = null;
  private submittedPhone: string | null = null;
  /** The number was edited: states that belong to the earlier one are not shown. */
  private awaitingPhoneState = false;
  private requestInFlight = false;
  private resendPending = false;

  constructor(
    private readonly flow: FlowContext,
    private readonly onTelegramReady: () => void,
  ) {}

  /** Follows the authorisation state from now on. Returns a function that stops following. */
  follow(): () => void {
    const { telegram, set } = this.flow;
    this.forgetSubmission();
    this.awaitingPhoneState = false;
    set(noTelegramScreen);
    const unsubscribe = telegram.onUpdate((update) => {
      if (update._ !== 'updateAuthorizationState' || !this.acceptsAuthState(update.authorization_state))
        return;
      this.authStateEpoch.raise();
      this.applyAuthorizationState(update.authorization_state);
    });
    const isLatest = this.authStateEpoch.begin();
    telegram.invoke('getAuthorizationState', {}).then(
      (state) => isLatest() && this.applyIfAccepted(state as Td.AuthorizationState),
      () => isLatest() && set({ flowError: 'Could not read Telegram auth state. Please restart Zulvo.' }),
    );
    return () => {
      unsubscribe();
      this.cancelPendingRequests();
    };
  }

  /** Makes the answers of all requests under way come too late. */
  cancelPendingRequests(): void {
    this.flow.requestEpoch.raise();
    this.authStateEpoch.raise();
    this.requestInFlight = false;
    this.resendPending = false;
  }

  /** The same, and the number that was sent no longer counts. */
  forgetSubmission(): void {
    this.cancelPendingRequests();
    this.submittedPhone = null;
  }

  editPhoneNumber = (phoneInput: string): void => {
    this.forgetSubmission();
    this.awaitingPhoneState = true;
    this.flow.set({ phoneInput, phoneError: '', busy: false, resending: false, ...noMessages });
  };

  editCode = (codeInput: string): void => this.flow.set({ codeInput, codeError: '', ...noMessages });

  editTelegramPassword = (telegramPasswordInput: string): void =>
    this.flow.set({ telegramPasswordInput, telegramPasswordError: '', ...noMessages });

  /** Takes the whole number, calling code included. */
  submitPhoneNumber = (phoneNumber: string): Promise<void> =>
    this.request({ phoneError: '' }, async (standing) => {
      this.submittedPhone = phoneNumber;
      this.awaitingPhoneState = false;
      console.info('telegram.auth.phone_submit');
      try {
        await this.ask('setAuthenticationPhoneNumber', { phone_number: phoneNumber, settings: null });
        await this.readState(standing);
      } catch (error) {
        const stillAsksForNumber = this.lastAuthState === 'authorizationStateWaitPhoneNumber';
        if (!standing.isLatest() && !(standing.isCurrent() && stillAsksForNumber)) return;
        logRejection('telegram.auth.phone_rejected', error);
        this.returnToPhoneScreen(authErrorMessage(error, 'Could not send your phone number to Telegram.'));
      }
    });

  resendCode = async (): Promise<void> => {
    const { resendDeadline } = this.flow.get();
    if (resendDeadline === null || this.flow.clock.now() < resendDeadline) return;
    await this.request({ resending: true, codeError: '' }, async (standing) => {
      this.resendPending = true;
      try {
        await this.ask('resendAuthenticationCode', { reason: null });
        await this.readState(standing);
      } catch (error) {
        if (!standing.isLatest()) return;
        logRejection('telegram.auth.resend_rejected', error);
        this.flow.set({
          codeError: authErrorMessage(error, 'Could not request another Telegram code. Try again.'),
        });
      }
    });
  };

  submitCode = (): Promise<void> =>
    this.request({ codeError: '' }, async ({ isLatest }) => {
      try {
        await this.ask('checkAuthenticationCode', { code: this.flow.get().codeInput });
      } catch (error) {
        if (!isLatest()) return;
        logRejection('telegram.auth.code_rejected', error);
        if (toAuthErrorCode(error) === 'PHONE_NUMBER_UNOCCUPIED')
          return this.returnToPhoneScreen(notRegisteredMessage);
        this.flow.set({
          codeError: authErrorMessage(error, 'Could not verify the Telegram code.'),
          codeInput: '',
        });
      }
    });

  submitTelegramPassword = (): Promise<void> =>
    this.request({}, async ({ isLatest }) => {
      try {
        await this.ask('checkAuthenticationPassword', { password: this.flow.get().telegramPasswordInput });
      } catch (error) {
        if (!isLatest()) return;
        logRejection('telegram.auth.password_rejected', error);
        this.flow.set({
          telegramPasswordError: authErrorMessage(error, 'Could not verify your Telegram password.'),
        });
      }
    });

  /** Runs one request at a time; a second press is ignored, not queued. */
  private async request(start: Partial<SignInState>, work: (standing: RequestStanding) => Promise<void>) {
    const { auth, clock, requestEpoch, set } = this.flow;
    if (this.requestInFlight || auth.getState().accountSwitchBlockedMessage) return;
    this.cancelPendingRequests();
    const isCurrent = requestEpoch.begin();
    const isUnannounced = this.authStateEpoch.begin();
    this.requestInFlight = true;
    set({ ...start, ...noMessages, busy: true });
    const answered = clock.after(SLOW_ANSWER_MS, () => {
      if (!isCurrent()) return;
      this.requestInFlight = false;
      set({ busy: false, resending: false, flowError: noAnswerMessage });
    });
    await work({ isCurrent, isLatest: () => isCurrent() && isUnannounced() });
    answered();
    if (!isCurrent()) return;
    if (this.flow.get().flowError === noAnswerMessage) set(noMessages);
    this.requestInFlight = false;
    this.resendPending = false;
    set({ busy: false, resending: false });
  }

  private ask<Method extends TelegramMethod>(method: Method, fields?: TelegramFields<Method>) {
    return askTelegram(this.flow.telegram, method, fields);
  }

  /** Telegram announces no state that is the same as the last, so an accepted request may need this read. */
  private async readState({ isLatest }: RequestStanding): Promise<void> {
    if (!isLatest()) return;
    const state = await this.ask('getAuthorizationState');
    if (isLatest()) this.applyIfAccepted(state);
  }

  private applyIfAccepted(state: Td.AuthorizationState): void {
    if (this.acceptsAuthState(state)) this.applyAuthorizationState(state);
  }

  private acceptsAuthState(state: Td.AuthorizationState): boolean {
    if (this.awaitingPhoneState) return state._ === 'authorizationStateWaitPhoneNumber';
    const named = codeInfoOf(state).phone_number;
    return !named || !this.submittedPhone || digitsOf(named) === digitsOf(this.submittedPhone);
  }

  private applyAuthorizationState(state: Td.AuthorizationState): void {
    const { clock, set } = this.flow;
    console.info('telegram.auth.state', { state: knownOrOther(loggedStates, state._) });
    this.lastAuthState = state._;
    const wasResent = this.resendPending;
    this.resendPending = false;
    set({ resendDeadline: resendDeadlineOf(state, clock.now()), hasTelegramClosed: isClientClosed(state) });

    const unsupported = unsupportedStepMessage(state);
    if (unsupported) {
      this.returnToPhoneScreen(unsupported);
      return;
    }
    const isReady = state._ === 'authorizationStateReady';
    set({
      showPhoneScreen: state._ === 'authorizationStateWaitPhoneNumber',
      showCodeScreen: state._ === 'authorizationStateWaitCode',
      showPasswordScreen: state._ === 'authorizationStateWaitPassword',
      passwordHint: (state._ === 'authorizationStateWaitPassword' && state.password_hint) || '',
      ...(state._ === 'authorizationStateWaitCode' && this.codeScreenOf(state, wasResent)),
      ...(isReady ? { codeInput: '', telegramPasswordInput: '' } : { step: 'telegram_auth' }),
    });
    if (isReady) this.onTelegramReady();
  }

  private codeScreenOf(state: Td.AuthorizationState, wasResent: boolean): Partial<SignInState> {
    const { phone_number, type } = codeInfoOf(state);
    console.info('telegram.auth.code_delivery', { type: knownOrOther(loggedDeliveries, type?._) });
    const codeLength = telegramCodeLength(state);
    return {
      codePhoneNumber: phone_number || this.submittedPhone || '',
      deliveryType: type?._ ?? null,
      codeLength,
      ...(wasResent && { codeError: '' }),
      ...((wasResent || codeLength !== this.flow.get().codeLength) && { codeInput: '' }),
    };
  }

  private returnToPhoneScreen(phoneError: string): void {
    this.flow.set({
      ...noTelegramScreen,
      showPhoneScreen: true,
      step: 'telegram_auth',
      phoneError,
      codeInput: '',
      codeError: '',
      telegramPasswordInput: '',
      telegramPasswordError: '',
    });
  }
}
