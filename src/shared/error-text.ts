/** For the log, which never carries what Telegram or the database wrote into an error's text. */
export function errorName(error: unknown): string {
  return error instanceof Error ? error.name : 'UnknownError';
}

export function errorMessage(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** The error's own sentence, or the fallback where it has none. */
export function errorMessageOr(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback;
}

/** What the log keeps of an unhandled error. */
export function describeUnhandledError(error: unknown): Record<string, unknown> {
  if (error instanceof Error) return { name: error.name, message: error.message, stack: error.stack };
  return typeof error === 'string' ? { message: error } : { value: error };
}
