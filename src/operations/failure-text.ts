import { errorMessage } from '../shared/error-text';
import { SERVER_UNREACHABLE_TEXT } from '../shared/workspace-commands';
import { GraphqlRequestError } from '../sync';

/**
 * The message that the user sees for a failure. The backend's own messages are
 * kept; those of connection errors are only logged.
 */
export function failureText(error: unknown): string {
  if (!(error instanceof GraphqlRequestError) || error.graphqlErrors) return errorMessage(error);
  return error.status === undefined
    ? SERVER_UNREACHABLE_TEXT
    : 'The Zulvo server did not answer properly. Try again in a moment.';
}
