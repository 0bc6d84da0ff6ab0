import { parseRecord } from './records';

/** The claims in the middle segment of an identity token; empty when it cannot be read. */
function readTokenClaims(token: string): Record<string, unknown> {
  try {
    const segment = atob((token.split('.')[1] ?? '').replaceAll('-', '+').replaceAll('_', '/'));
    const bytes = Uint8Array.from(segment, (letter) => letter.charCodeAt(0));
    return parseRecord(new TextDecoder().decode(bytes)) ?? {};
  } catch {
    return {};
  }
}

export function subjectFromToken(token: string): string | null {
  const { sub } = readTokenClaims(token);
  return typeof sub === 'string' ? sub.trim() || null : null;
}

export function telegramIdFromToken(token: string): string | null {
  const id = readTokenClaims(token)['custom:telegram_id'];
  return typeof id === 'string' ? id || null : null;
}

/**
 * When the token expires by this computer's clock, in milliseconds since the epoch; 0 when it does not say. The clock may
 * be hours off the issuer's, so the token's lifetime counts from `seenAtMs`, when it was first seen here.
 */
export function tokenExpiryMs(token: string, seenAtMs: number): number {
  const { exp, iat } = readTokenClaims(token);
  if (typeof exp !== 'number' || !Number.isFinite(exp) || exp === 0) return 0;
  return typeof iat === 'number' ? seenAtMs + (exp - iat) * 1_000 : exp * 1_000;
}
