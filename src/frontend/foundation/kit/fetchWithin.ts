import { errorName } from '../../../shared/error-text';

/** The server sent no response in time; it may or may not have received the request. */
export class NoAnswerError extends Error {
  override readonly name = 'NoAnswerError';

  constructor() {
    super('Network error: the server does not answer.');
  }
}

/** Fetches, and fails if no response has begun after this many milliseconds: browsers wait for minutes. */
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
