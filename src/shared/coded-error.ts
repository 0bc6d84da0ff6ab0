/** An error whose message and `code` are the same upper-case code, so that it can be told from its text alone. */
export class CodedError extends Error {
  readonly code: string;

  constructor(code: string) {
    super(code);
    this.name = 'CodedError';
    this.code = code;
  }
}

export function codedError(code: string): CodedError {
  return new CodedError(code);
}

/** True when the error carries the code, or names it in its message (as it does after crossing to the page). */
export function hasCode(error: unknown, code: string): boolean {
  if (typeof error !== 'object' || error === null) return false;
  const { code: own, message } = error as { code?: unknown; message?: unknown };
  return own === code || (typeof message === 'string' && message.includes(code));
}
