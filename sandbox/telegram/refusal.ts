/** Telegram's refusal of a request, as the library reports it. */
export class Refusal extends Error {
  override readonly name = 'TDLibError';

  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message);
  }
}

export const invalid = (message: string) => new Refusal(400, message);
export const notFound = () => new Refusal(404, 'Not Found');
export const tooManyRequests = (seconds: number) =>
  new Refusal(429, `Too Many Requests: retry after ${Math.max(1, Math.ceil(seconds))}`);
