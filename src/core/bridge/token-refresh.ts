/** Why the page could not refresh its identity token; the main process decides by them what to do next. */
export const tokenRefreshFailureCodes = [
  'TOKEN_REFRESH_UNAUTHORIZED',
  'TOKEN_REFRESH_TIMEOUT',
  'TOKEN_REFRESH_NETWORK',
  'TOKEN_REFRESH_FAILED',
] as const;

export type TokenRefreshFailureCode = (typeof tokenRefreshFailureCodes)[number];

export function isTokenRefreshFailureCode(value: unknown): value is TokenRefreshFailureCode {
  return (tokenRefreshFailureCodes as readonly unknown[]).includes(value);
}

/** Tested in this order: a network failure that names a time-out is a time-out. */
const signsOfFailure: ReadonlyArray<[TokenRefreshFailureCode, RegExp]> = [
  [
    'TOKEN_REFRESH_UNAUTHORIZED',
    /notauthorized|unauthorized|forbidden|userdisabled|usernotfound|invalid refresh token|refresh token has expired|session expired|signed out/i,
  ],
  ['TOKEN_REFRESH_TIMEOUT', /timeout|timed out|abort(error|ed)/i],
  // The identity provider's ResourceNotFoundException holds "enotfound" too.
  ['TOKEN_REFRESH_NETWORK', /network|failed to fetch|econn|\benotfound|dns|socket/i],
];

/** Reads the kind of failure from the error of the identity provider's client. */
export function classifyTokenRefreshError(failure: unknown): TokenRefreshFailureCode {
  const { name, code, message } = (failure ?? {}) as Record<string, unknown>;
  const text = [name, code, message].map((part) => String(part ?? '')).join(' ');
  const match = signsOfFailure.find(([, signs]) => signs.test(text));
  return match?.[0] ?? 'TOKEN_REFRESH_FAILED';
}
