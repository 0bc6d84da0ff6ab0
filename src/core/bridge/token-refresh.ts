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
const signsOfFailure: ReadonlyArray<[TokenRefreshFailureCode, string[]]> = [
  [
    'TOKEN_REFRESH_UNAUTHORIZED',
    [
      'notauthorized',
      'unauthorized',
      'forbidden',
      'userdisabled',
      'usernotfound',
      'invalid refresh token',
      'refresh token has expired',
      'session expired',
      'signed out',
    ],
  ],
  ['TOKEN_REFRESH_TIMEOUT', ['timeout', 'timed out', 'aborterror', 'aborted']],
  ['TOKEN_REFRESH_NETWORK', ['network', 'failed to fetch', 'econn', 'enotfound', 'dns', 'socket']],
];

/** Reads the kind of failure from the error of the identity provider's client. */
export function classifyTokenRefreshError(failure: unknown): TokenRefreshFailureCode {
  const { name, code, message } = (failure ?? {}) as Record<string, unknown>;
  const text = [name, code, message]
    .map((part) => String(part ?? ''))
    .join(' ')
    .toLowerCase();
  const match = signsOfFailure.find(([, signs]) => signs.some((sign) => text.includes(sign)));
  return match?.[0] ?? 'TOKEN_REFRESH_FAILED';
}
