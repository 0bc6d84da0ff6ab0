import { parseRecord } from '../../shared/records';

/** The claims in the middle segment of an identity token; empty when it cannot be read. */
function readTokenClaims(token: string): Record<string, unknown> {
  return parseRecord(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString('utf8')) ?? {};
}

export function subjectFromToken(token: string): string | null {
  const { sub } = readTokenClaims(token);
  return typeof sub === 'string' ? sub.trim() || null : null;
}

export function telegramIdFromToken(token: string): string | null {
  const id = readTokenClaims(token)['custom:telegram_id'];
  return typeof id === 'string' ? id || null : null;
}

/** When the token expires, in milliseconds since the epoch; 0 when it does not say. */
export function tokenExpiryMs(token: string): number {
  const { exp } = readTokenClaims(token);
  return typeof exp === 'number' && Number.isFinite(exp) ? exp * 1_000 : 0;
}
