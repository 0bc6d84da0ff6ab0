/** Converts errors of Telegram, the user pool and the sign-in functions to messages for the user. */
import { errorName } from '../../../shared/error-text';
import type { TdlibFailure } from '../../../shared/telegram-gate';
import { passwordAttemptsMessage } from '../../foundation/session';

/**
 * Shared by `sign_in_required` and `UserUnAuthenticatedException`, so that both codes show the
 * same words.
 */
const SESSION_EXPIRED_MESSAGE = 'Your session has expired. Please sign in again.';

/** Searched in this order, so a code that is part of another must come after it. */
export const AUTH_ERROR_MESSAGES = {
  sign_in_required: SESSION_EXPIRED_MESSAGE,
  UserUnAuthenticatedException: SESSION_EXPIRED_MESSAGE,
  deletion_in_progress:
    'Your previous account is still being deleted. Please try again after deletion finishes.',
  support_required:
    'This account needs help from Zulvo support. Its password and existing link have not been changed.',
  phone_change_requires_support:
    'Your account phone number changed. Contact Zulvo support before continuing.',
  contact_mismatch:
    'Your Telegram contact does not match this Zulvo account. Check which accounts you signed into and try again.',
  telegram_mismatch: 'This Telegram account does not match your Zulvo account.',
  link_conflict: 'One of these accounts is already linked. Contact Zulvo support to resolve it.',
  update_required: 'Update Zulvo to create an account or finish Telegram verification.',
  telegram_delivery_failed: 'Telegram could not deliver verification. Please try again.',
  telegram_delivery_timeout: 'Telegram verification took too long. Please try again.',
  telegram_contact_unavailable:
    'Zulvo could not read your own Telegram contact. Please sign into Telegram again.',
  temporarily_unavailable: 'Verification is temporarily unavailable. Please try again shortly.',
  unknown_attempt: 'That verification attempt is no longer available. Please try again.',
  legal_acceptance_required: 'Please accept the Terms of Service and EULA to continue.',
  legal_verification_unavailable: 'Unable to verify access right now. Please try again.',
  internet_disconnected: 'You’re offline. Connect to the internet to continue.',
  legal_check_superseded: 'The acceptance check was refreshed. Please try again.',
  legal_version_outdated: 'Our terms were just updated. Please review the latest version and accept again.',
  invalid_legal_acceptance: 'Your acceptance could not be recorded. Please try again.',
  PHONE_NUMBER_UNOCCUPIED:
    'This phone number is not registered with Telegram. Create an account in the official Telegram app, then return to Zulvo and try again, or use a different number.',
  PHONE_NUMBER_APP_SIGNUP_FORBIDDEN:
    'Telegram does not allow account registration through Zulvo. Open the official Telegram app to register or check your account, then try again.',
  PHONE_NUMBER_BANNED:
    'Telegram has banned this phone number. Contact Telegram support or use a different number.',
  FLOOD_WAIT: 'Too many Telegram login attempts. Wait before trying again.',
  PHONE_NUMBER_FLOOD: 'Too many code requests for this number. Wait before trying again.',
  PHONE_PASSWORD_FLOOD: 'Too many Telegram password attempts. Wait before trying again.',
  PHONE_NUMBER_INVALID: 'That phone number does not look valid. Check it and try again.',
  PHONE_CODE_INVALID: 'That Telegram code is incorrect. Please try again.',
  PHONE_CODE_EXPIRED: 'That Telegram code expired. Reset login and request a new code.',
  PASSWORD_HASH_INVALID: 'Incorrect Telegram two-step verification password. Please try again.',
  NotAuthorizedException: 'Incorrect Zulvo password. Please try again.',
  CodeMismatchException: 'That reset code is incorrect. Please try again.',
  ExpiredCodeException: 'That reset code expired. Request a new code and try again.',
  LimitExceededException: 'Attempt limit exceeded. Wait a few minutes and try again.',
  TooManyFailedAttemptsException: 'Too many failed attempts. Wait a few minutes and try again.',
  TooManyRequestsException: 'Too many requests. Wait a few minutes and try again.',
  PasswordResetRequiredException:
    'Your Zulvo password has to be reset. Choose "Forgot password?" to set a new one.',
  InvalidPasswordException: 'Password does not meet the policy requirements.',
  account_not_linked:
    'This Zulvo account exists but is not linked to Telegram yet. Sign in with your Zulvo password to finish linking it.',
  unknown_nonce: 'That verification link is no longer valid. Restart sign in and try again.',
  expired: 'That verification link expired. Restart sign in and try again.',
  mismatch:
    'Telegram account mismatch. Please sign in again with the correct Zulvo account and Telegram account.',
} as const;

/**
 * Derived from the table, so a new entry there is a valid code at once, and a misspelt one in the
 * list below fails to compile.
 */
type AuthErrorCode = keyof typeof AUTH_ERROR_MESSAGES;

export const notRegisteredMessage = AUTH_ERROR_MESSAGES.PHONE_NUMBER_UNOCCUPIED;
/**
 * Stands outside the table, so no error code leads to it; callers have to choose it themselves.
 */
export const noAnswerMessage = 'Telegram does not answer. Check your internet connection and try again.';

/**
 * `Object.keys` keeps the order in which the table is written, and the search for codes within a
 * text relies on it.
 */
const codes = Object.keys(AUTH_ERROR_MESSAGES) as AuthErrorCode[];
/**
 * The type admits an empty string only so that `includes` accepts the result of `toAuthErrorCode`.
 * The list itself holds none, so an error without a known code never counts as one that requires
 * signing in.
 */
const signInRequiredCodes: ReadonlyArray<AuthErrorCode | ''> = [
  'sign_in_required',
  'NotAuthorizedException',
  'UserUnAuthenticatedException',
  'mismatch',
];
/**
 * This wording contains none of the table's codes, so it needs a test of its own. The number of
 * seconds is required but not passed on to the user.
 */
const FLOOD_TEXT = /\bToo Many Requests: retry after \d+\b/i;

/** Errors without a code are recognised by their wording; the first match wins. */
const messagesByWording: ReadonlyArray<[wording: RegExp, message: string]> = [
  [
    /verified email|registered email|email address is not verified|cannot reset password/i,
    'Password recovery requires a verified recovery email. Sign in and add one in Settings.',
  ],
  [/incorrect username or password|incorrect zulvo password/i, AUTH_ERROR_MESSAGES.NotAuthorizedException],
  [/password attempts exceeded/i, passwordAttemptsMessage],
  [/user is disabled/i, 'This Zulvo account is disabled. Contact Zulvo support.'],
  [/code mismatch|invalid verification code/i, AUTH_ERROR_MESSAGES.CodeMismatchException],
  [/network|failed to fetch/i, 'Network error. Check your connection and try again.'],
];

/**
 * Case-sensitive, and the first code in table order wins: `telegram_mismatch` also contains
 * `mismatch`, but is found first because it stands earlier.
 */
const codeWithin = (text: string) => codes.find((code) => text.includes(code));

/** The text of an error of any type, to search for codes. */
export function authErrorText(error: unknown): string {
  if (typeof error === 'string') return error;
  // The name of an `Error` is not searched here; `authErrorMessage` falls back on it separately,
  // after the wording.
  if (error instanceof Error) return error.message;
  if (typeof error !== 'object' || error === null) return '';
  const fields = error as Record<string, unknown>;
  // The order matters when no field holds a known code: the first text is then used. Fields of
  // other types, such as a numeric `code`, are left out.
  const texts = [fields.refusal, fields.error, fields.message, fields.code, fields.name].filter(
    (field) => typeof field === 'string',
  );
  // A field with a known code beats an earlier one without: `{ message: 'Request failed', code:
  // 'link_conflict' }` gives `link_conflict`, whereas without that code it gives `Request failed`.
  return texts.find(codeWithin) ?? texts[0] ?? '';
}

/** The known code of an error, or an empty string. */
export function toAuthErrorCode(error: unknown): AuthErrorCode | '' {
  const text = authErrorText(error);
  if (FLOOD_TEXT.test(text)) return 'FLOOD_WAIT';
  // An exact match is tried first, so it does not depend on the table's order. After that a code
  // may be embedded: `link_conflict (409)` still gives `link_conflict`.
  return codes.find((code) => code === text) ?? codeWithin(text) ?? '';
}

export function authErrorMessage(
  error: unknown,
  fallback = 'Something went wrong. Please try again.',
): string {
  // The empty object lets null and undefined through to the fallback instead of throwing. Both
  // fields must be filled; an `error` text alone goes through the search for codes below.
  const { error: explanation, refusal } = (error ?? {}) as Partial<TdlibFailure>;
  if (explanation && refusal) return explanation; // written by Telegram for the user
  const code = toAuthErrorCode(error);
  if (code) return AUTH_ERROR_MESSAGES[code];
  const text = authErrorText(error);
  // Reached only without a known code. An `Error` saying `Incorrect username or password.` gets
  // the message of `NotAuthorizedException` here.
  const message = messagesByWording.find(([wording]) => wording.test(text))?.[1];
  // The wording goes before the name because it is more specific: a `NotAuthorizedException`
  // saying `User is disabled.` must not be shown as a wrong password.
  return message ?? messageOfException(errorName(error)) ?? fallback;
}

/** The user pool describes its exceptions differently each time, but always names them. */
function messageOfException(name: string): string | undefined {
  if (name === 'NotAuthorizedException') return; // names several refusals, which only the wording tells apart
  // Names outside the table, such as `TypeError`, give undefined, so that the caller's fallback is
  // shown.
  return codes.includes(name as AuthErrorCode) ? AUTH_ERROR_MESSAGES[name as AuthErrorCode] : undefined;
}

export function isIncorrectPassword(error: unknown): boolean {
  // Compares messages rather than codes, because a wrong password may be recognised by its wording
  // alone, which yields no code. This holds only while no other entry of the table has the same
  // text.
  return authErrorMessage(error) === AUTH_ERROR_MESSAGES.NotAuthorizedException;
}

/** Whether the user must enter the Zulvo password to resolve this error. */
export function isSignInRequiredError(error: unknown): boolean {
  // Considers the code alone: an error recognised only by its wording or its name gives false
  // here, even if `isIncorrectPassword` accepts it.
  return signInRequiredCodes.includes(toAuthErrorCode(error));
}

/** Distinguishes Telegram's errors, which are returned as values, from its results. */
export function isTdlibErrorLike(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  const { _, error, message } = value as Record<string, unknown>;
  // Any one of the three signs suffices, so an `Error` instance counts as well. The type tests
  // matter: a result whose `message` is an object is not taken for an error.
  return _ === 'error' || typeof error === 'string' || typeof message === 'string';
}
