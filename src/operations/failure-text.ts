import { errorMessage } from '../shared/error-text';
import { GraphqlRequestError } from '../sync';

/** What the user reads of a failure. The backend's own words stay; what the connection says of itself is for the log. */
export function failureText(error: unknown): string {
  if (!(error instanceof GraphqlRequestError) || error.graphqlErrors) return errorMessage(error);
  return error.status === undefined
    ? 'The Zulvo server could not be reached. Check your connection and try again.'
    : 'The Zulvo server did not answer properly. Try again in a moment.';
}
