import type * as Td from 'tdlib-types';
import { follow } from '../../foundation/kit';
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
import { asksForTelegram, type CodeStage, type SignInStage } from './flowState';

/** Without a network Telegram does not respond at all; after this long the user is told and may try again. */
const SLOW_ANSWER_MS = 15_000;

/**
 * The steps of a login are told only to the console, which is not stored, and there only by types and codes:
 * never a phone number, a login code or a password.
 */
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

/**
 * Which of Telegram's states are accepted: all, only the request for a number while one is being typed, or
 * those that belong to the number that was sent. States of an earlier number may still arrive.
 */
type Expected = 'any state' | 'question for a number' | { phoneNumber: string };

/**
 * The first stage of signing in: follows Telegram's authorisation state and sends number, code and password.
 */
export class TelegramStage {
  private expected: Expected = 'any state';

  constructor(
    private readonly flow: FlowContext,
    private readonly onTelegramReady: () => void,
  ) {}

  /** Starts following the authorisation state. Returns a function that stops following. */
  follow(): () => void {
    const { telegram, get, set, show } = this.flow;
    this.forgetSubmission();
    if (asksForTelegram(get().stage)) show({ step: 'telegram_auth' });
    const { dispose } = follow<Td.AuthorizationState>(
      {
        subscribe: ({ push }) =>
          telegram.onUpdate((update) => {
            if (update._ === 'updateAuthorizationState' && this.accepts(update.authorization_state))
              push(update.authorization_state);
          }),
        read: async () => (await telegram.invoke('getAuthorizationState', {})) as Td.AuthorizationState,
      },
      (state) => this.applyIfAccepted(state),
      () => set({ flowError: 'Could not read Telegram auth state. Please restart Zulvo.' }),
    );
    return () => {
      dispose();
      this.forgetSubmission();
    };
  }

  /** Discards the results of requests in flight, and accepts any state of Telegram again. */
  forgetSubmission(): void {
    if (asksForTelegram(this.flow.get().stage)) this.flow.release();
    this.expected = 'any state';
  }

  editPhoneNumber = (phoneInput: string): void => {
    this.forgetSubmission();
    this.expected = 'question for a number';
    this.flow.set({ phoneInput });
    this.flow.edit('phone', { phoneError: '' });
  };

  editCode = (codeInput: string): void => this.flow.edit('code', { codeInput, codeError: '' });

  editTelegramPassword = (passwordInput: string): void =>
    this.flow.edit('telegram_password', { passwordInput, passwordError: '' });

  /** Expects the complete number, including the calling code. */
  submitPhoneNumber = (phoneNumber: string): Promise<void> => {
    const { edit, telegram } = this.flow;
    return this.request(
      async (isCurrent) => {
        this.expected = { phoneNumber };
        edit('phone', { phoneError: '' });
        console.info('telegram.auth.phone_submit');
        await askTelegram(telegram, 'setAuthenticationPhoneNumber', {
          phone_number: phoneNumber,
          settings: null,
        });
        await this.readState(isCurrent);
      },
      (error) => {
        logRejection('telegram.auth.phone_rejected', error);
        this.returnToPhoneScreen(authErrorMessage(error, 'Could not send your phone number to Telegram.'));
      },
    );
  };

  resendCode = async (): Promise<void> => {
    const { clock, edit, get, telegram } = this.flow;
    const { stage } = get();
    if (stage.step !== 'code' || stage.resendDeadline === null || clock.now() < stage.resendDeadline) return;
    await this.request(
      async (isCurrent) => {
        edit('code', { resending: true, codeError: '' });
        await askTelegram(telegram, 'resendAuthenticationCode', { reason: null });
        await this.readState(isCurrent);
      },
      (error) => {
        logRejection('telegram.auth.resend_rejected', error);
        const codeError = authErrorMessage(error, 'Could not request another Telegram code. Try again.');
        edit('code', { resending: false, codeError });
      },
    );
  };

  submitCode = (): Promise<void> => {
    const { edit, get, telegram } = this.flow;
    return this.request(
      async () => {
        const { stage } = get();
        if (stage.step !== 'code') return;
        edit('code', { codeError: '' });
        await askTelegram(telegram, 'checkAuthenticationCode', { code: stage.codeInput });
      },
      (error) => {
        logRejection('telegram.auth.code_rejected', error);
        if (toAuthErrorCode(error) === 'PHONE_NUMBER_UNOCCUPIED')
          return this.returnToPhoneScreen(notRegisteredMessage);
        const codeError = authErrorMessage(error, 'Could not verify the Telegram code.');
        edit('code', { codeInput: '', codeError });
      },
    );
  };

  submitTelegramPassword = (): Promise<void> => {
    const { edit, get, telegram } = this.flow;
    return this.request(
      async () => {
        const { stage } = get();
        if (stage.step !== 'telegram_password') return;
        await askTelegram(telegram, 'checkAuthenticationPassword', { password: stage.passwordInput });
      },
      (error) => {
        logRejection('telegram.auth.password_rejected', error);
        const passwordError = authErrorMessage(error, 'Could not verify your Telegram password.');
        edit('telegram_password', { passwordError });
      },
    );
  };

  /**
   * After a while without a response the user may try again; a late response still counts if they have not.
   */
  private async request(
    work: (isCurrent: () => boolean) => Promise<void>,
    onFailure: (error: unknown) => void,
  ): Promise<void> {
    const { clock, edit, perform, set } = this.flow;
    let endWait = () => {};
    await perform(async (isCurrent) => {
      endWait = clock.after(SLOW_ANSWER_MS, () => {
        if (!isCurrent()) return;
        edit('code', { resending: false });
        set({ busy: false, flowError: noAnswerMessage });
      });
      await work(isCurrent);
    }, onFailure);
    endWait();
  }

  /** Telegram sends no update if its state is unchanged, so an accepted request may need this read. */
  private async readState(isCurrent: () => boolean): Promise<void> {
    if (!isCurrent()) return;
    const state = await askTelegram(this.flow.telegram, 'getAuthorizationState');
    if (isCurrent()) this.applyIfAccepted(state);
  }

  private applyIfAccepted(state: Td.AuthorizationState): void {
    if (this.accepts(state)) this.apply(state);
  }

  private accepts(state: Td.AuthorizationState): boolean {
    const { expected } = this;
    if (expected === 'any state') return true;
    if (expected === 'question for a number') return state._ === 'authorizationStateWaitPhoneNumber';
    const named = codeInfoOf(state).phone_number;
    return !named || digitsOf(named) === digitsOf(expected.phoneNumber);
  }

  private apply(state: Td.AuthorizationState): void {
    const { get, release, show } = this.flow;
    console.info('telegram.auth.state', { state: knownOrOther(loggedStates, state._) });
    const isReady = state._ === 'authorizationStateReady';
    const next = isReady ? { step: 'telegram_auth' as const } : this.stageOf(state);
    // A repeated request for a number says nothing about the one being sent; other states complete a request.
    if (next.step !== 'phone' && asksForTelegram(get().stage)) release();
    if (!isReady || asksForTelegram(get().stage)) show(next);
    if (isReady) this.onTelegramReady();
  }

  private stageOf(state: Td.AuthorizationState): SignInStage {
    const unsupported = unsupportedStepMessage(state);
    if (unsupported) return { step: 'phone', phoneError: unsupported };
    const { stage } = this.flow.get();
    switch (state._) {
      case 'authorizationStateWaitPhoneNumber':
        return stage.step === 'phone' ? stage : { step: 'phone', phoneError: '' };
      case 'authorizationStateWaitCode':
        return this.codeStageOf(state);
      case 'authorizationStateWaitPassword':
        return {
          step: 'telegram_password',
          passwordHint: state.password_hint || '',
          passwordInput: '',
          passwordError: '',
        };
      default:
        return { step: isClientClosed(state) ? 'telegram_closed' : 'telegram_auth' };
    }
  }

  private codeStageOf(state: Td.authorizationStateWaitCode): CodeStage {
    const { clock, get } = this.flow;
    const { phone_number, type } = codeInfoOf(state);
    console.info('telegram.auth.code_delivery', { type: knownOrOther(loggedDeliveries, type?._) });
    const { stage } = get();
    const codeLength = telegramCodeLength(state);
    const isSameCode = stage.step === 'code' && !stage.resending && stage.codeLength === codeLength;
    return {
      step: 'code',
      phoneNumber: phone_number || (typeof this.expected === 'object' ? this.expected.phoneNumber : ''),
      codeLength,
      deliveryType: type?._ ?? null,
      resendDeadline: resendDeadlineOf(state, clock.now()),
      resending: false,
      codeInput: isSameCode ? stage.codeInput : '',
      codeError: isSameCode ? stage.codeError : '',
    };
  }

  private returnToPhoneScreen(phoneError: string): void {
    this.flow.show({ step: 'phone', phoneError });
  }
}
