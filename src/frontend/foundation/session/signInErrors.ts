import { errorMessage, errorName } from '../../../shared/error-text';
import { SERVER_UNREACHABLE_TEXT } from '../../../shared/workspace-commands';
import { logFailure } from '../observability';

/** These messages tell the user what to do; reporting them as a wrong password would mislead. */
const PASSED_UNCHANGED =
  /^support_required$|^PasswordResetRequiredException$|password attempts exceeded|user is disabled|network|failed to fetch/i;
const ATTEMPTS_EXCEEDED = /password attempts exceeded/i;
/** The pool's messages for these are unhelpful, so only the error's name is passed on. */
const PASSED_BY_NAME = ['TooManyRequestsException', 'LimitExceededException'];

export const passwordAttemptsMessage =
  'After 5 failed password attempts, Zulvo temporarily pauses sign-in and waits up to 15 minutes before another try.';

/** Whether the pool is temporarily rejecting every password, even the right one. */
export const arePasswordsPaused = (error: unknown) => ATTEMPTS_EXCEEDED.test(errorMessage(error));

/** The page's own request, or one of the main process, got no answer. */
export function isServerUnreachable(error: unknown): boolean {
  return (
    /failed to fetch|network error/i.test(errorMessage(error)) ||
    errorName(error) === 'TimeoutError' ||
    errorMessage(error) === SERVER_UNREACHABLE_TEXT
  );
}

const sentencesByName: Readonly<Record<string, string>> = {
  EmptySignInUsername: 'Username is required. Please enter your phone number or email.',
  UserNotFoundException: 'User does not exist. Please check your phone number/email or sign up.',
  InitiateAuthException: 'Error initiating authentication. Please try again.',
  RespondToAuthChallengeException: 'Error responding to authentication challenge. Please try again.',
  AuthValidationError: 'Validation error. Please check your input.',
  AuthTokenConfigException: 'Token configuration error. Please contact support.',
  NotAuthorizedException: 'Incorrect username or password. Please try again.',
};

/** Converts a failed password sign-in to the error that is shown. */
export function toSignInError(error: unknown): unknown {
  const message = errorMessage(error);
  if (PASSED_UNCHANGED.test(message)) return error;
  if (PASSED_BY_NAME.includes(errorName(error))) return new Error(errorName(error));
  const sentence =
    sentencesByName[message.includes('EmptySignInUsername') ? 'EmptySignInUsername' : errorName(error)];
  if (!sentence) logFailure('Zulvo sign-in failed', error);
  return new Error(sentence ?? 'An unexpected error occurred. Please try again.');
}
