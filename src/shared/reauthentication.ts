interface Refusal {
  message?: unknown;
  extensions?: { details?: { reason?: unknown } };
  errorInfo?: { reason?: unknown };
  errorType?: unknown;
}

export function lowerCaseMessage(error: unknown): string {
  return String((error as Refusal | null)?.message ?? error).toLowerCase();
}

/** The backend wants the password again; no new token helps. */
export function isReauthRequired(error: unknown): boolean {
  const { extensions, errorInfo, errorType } = (error ?? {}) as Refusal;
  return (
    [extensions?.details?.reason, errorInfo?.reason, errorType].includes('REAUTH_REQUIRED') ||
    /reauth|auth_time/.test(lowerCaseMessage(error))
  );
}
