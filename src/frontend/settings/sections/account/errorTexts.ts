/*
 * Turns errors from the account settings into sentences for the user. Recovery email errors are
 * looked up in an ordered table of patterns; deletion errors first go through shared predicates
 * and only then through a pattern on the message. Both functions end in a general text, so a
 * caller gets something to show for an unknown error too.
 */
import { errorMessage, errorName } from '../../../../shared/error-text';
import { isReauthRequired } from '../../../../shared/reauthentication';
import { SERVER_UNREACHABLE_TEXT } from '../../../../shared/workspace-commands';
import {
  arePasswordsPaused,
  isServerUnreachable,
  passwordAttemptsMessage,
} from '../../../foundation/session';

export const INVALID_EMAIL = 'Enter a valid email address.';

/** The first match wins. */
const RECOVERY_EMAIL_ERRORS: readonly [RegExp, string][] = [
  [/network|failed to fetch/i, 'Network error. Check your connection and try again.'],
  [
    /CodeMismatchException|code mismatch|invalid verification code/i,
    'That verification code is incorrect. Please try again.',
  ],
  [/expired/i, 'That verification code expired. Request a new code and try again.'],
  [
    /LimitExceededException|TooManyRequestsException/,
    'Attempt limit exceeded. Wait a few minutes and try again.',
  ],
  [/AliasExistsException/, 'That email is already used by another Zulvo account.'],
  [/InvalidParameterException/, INVALID_EMAIL],
];

export function recoveryEmailErrorText(
  error: unknown,
  fallback = 'Recovery email update failed. Try again.',
): string {
  // The identity library reports the kind of error in its name.
  const text = `${errorName(error)} ${errorMessage(error)}`;
  // An error named CodeMismatchException whose message also says "expired" is told as an incorrect
  // code, since that pattern stands earlier.
  return RECOVERY_EMAIL_ERRORS.find(([pattern]) => pattern.test(text))?.[1] ?? fallback;
}

export function deleteAccountErrorText(error: unknown): string {
  if (isReauthRequired(error)) return 'Your password confirmation expired. Please enter your password again.';
  if (arePasswordsPaused(error)) return passwordAttemptsMessage;
  if (isServerUnreachable(error)) return SERVER_UNREACHABLE_TEXT;
  // Tested last because it is the broadest: an expired confirmation or a pause may mention the
  // password too, and would be told as an incorrect one.
  return /incorrect|notauthorized|password/i.test(errorMessage(error))
    ? 'Incorrect password. Please try again.'
    : 'Could not delete your account. Please try again.';
}
