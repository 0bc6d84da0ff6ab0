import { errorName } from '../../../shared/error-text';

/** A server has taken the request, if anything, and said nothing. */
export class NoAnswerError extends Error {
  override readonly name = 'NoAnswerError';

  constructor() {
    super('Network error: the server does not answer.');
  }
}

/** Fetches, and gives up when no answer has begun after so many milliseconds: a browser waits for minutes. */
export async function fetchWithin(
  ms: number,
  input: RequestInfo | URL,
  init?: RequestInit,
  send: typeof fetch = fetch,
): Promise<Response> {
  try {
    return await send(input, { ...init, signal: AbortSignal.timeout(ms) });
  } catch (error) {
    throw errorName(error) === 'TimeoutError' ? new NoAnswerError() : error;
  }
}
