import { errorMessage } from '../shared/error-text';
import { SERVER_UNREACHABLE_TEXT } from '../shared/workspace-commands';
import { GraphqlRequestError } from '../sync';

/** The sentence that the user reads; the technical text of a connection error is only logged. */
export function failureText(error: unknown): string {
  if (!(error instanceof GraphqlRequestError) || error.graphqlErrors) return errorMessage(error);
  return error.status === undefined
    ? SERVER_UNREACHABLE_TEXT
    : 'The Zulvo server did not answer properly. Try again in a moment.';
}
