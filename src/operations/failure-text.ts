import { errorMessage } from '../shared/error-text';
import { GraphqlRequestError } from '../sync';

/**
 * The message that the user sees for a failure. The backend's own messages are
 * kept; those of connection errors are only logged.
 */
export function failureText(error: unknown): string {
  if (!(error instanceof GraphqlRequestError) || error.graphqlErrors) return errorMessage(error);
  return error.status === undefined
    ? 'The Zulvo server could not be reached. Check your connection and try again.'
    : 'The Zulvo server did not answer properly. Try again in a moment.';
}
