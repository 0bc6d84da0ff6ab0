/** Interprets Telegram's authorisation states for the sign-in flow. */
import type * as Td from 'tdlib-types';
import { withPlainDigits } from '../../../shared/fold';
import { authErrorText, notRegisteredMessage } from './authErrors';

const DEFAULT_CODE_LENGTH = 5;
const MAX_CODE_LENGTH = 7;

const unsupported = (what: string) =>
  `Telegram ${what}, which Zulvo does not support. Sign in with the official Telegram app first, then try again, or use a different number.`;
const EMAIL_MESSAGE = unsupported('asks to verify an email address');
const WORDS_MESSAGE = unsupported('sent a code made of words');

/** States and code types without a screen. */
const unsupportedSteps: Partial<Record<Td.AuthorizationState['_'] | Td.AuthenticationCodeType['_'], string>> =
  {
    authorizationStateWaitRegistration: notRegisteredMessage,
    authorizationStateWaitEmailAddress: EMAIL_MESSAGE,
    authorizationStateWaitEmailCode: EMAIL_MESSAGE,
    authorizationStateWaitPremiumPurchase: unsupported('asks for a purchase before it sends a code'),
    authorizationStateWaitOtherDeviceConfirmation: unsupported('asks for a confirmation on another device'),
    authenticationCodeTypeSmsWord: WORDS_MESSAGE,
    authenticationCodeTypeSmsPhrase: WORDS_MESSAGE,
  };

export function codeInfoOf(state: Td.AuthorizationState): Partial<Td.authenticationCodeInfo> {
  return (state._ === 'authorizationStateWaitCode' && state.code_info) || {};
}

/** Why this state sends the user back to the phone screen; undefined if the flow can continue. */
export function unsupportedStepMessage(state: Td.AuthorizationState): string | undefined {
  return unsupportedSteps[codeInfoOf(state).type?._ ?? state._];
}

/** Whether the client has closed, as after the session was ended elsewhere. A refusal may report this too. */
export function isClientClosed(state: Td.AuthorizationState): boolean {
  return state._ === 'authorizationStateLoggingOut' || /closed/i.test(state._ ?? authErrorText(state));
}

/** How many digits the login code has. */
export function telegramCodeLength(state: Td.AuthorizationState): number {
  const { type } = codeInfoOf(state);
  const length = type && 'length' in type ? type.length : 0;
  const isUsable = Number.isInteger(length) && length >= DEFAULT_CODE_LENGTH && length <= MAX_CODE_LENGTH;
  return isUsable ? length : DEFAULT_CODE_LENGTH;
}

/** When another code may be requested, in ms since the epoch; null if Telegram offers none. */
export function resendDeadlineOf(state: Td.AuthorizationState, now: number): number | null {
  const { next_type, timeout = -1 } = codeInfoOf(state);
  return next_type && Number.isFinite(timeout) && timeout >= 0 ? now + timeout * 1000 : null;
}

export const digitsOf = (text: string): string => withPlainDigits(text).replace(/\D/g, '');
