import { createHash, createHmac, randomBytes, randomUUID, timingSafeEqual } from 'node:crypto';
import type { World } from '../world/types';

/** The sender of a request, according to the token. */
export interface Viewer {
  /** The identity provider's id of the account. */
  subject: string;
  /** Null while the account is not linked to a Telegram account. */
  telegramUserId: string | null;
  /** When the password was last entered, in ms. */
  authenticatedAtMs: number;
}

export interface TokenOptions {
  /** Default one hour; negative for a token that has expired already. */
  lifetimeMs?: number;
  /** When the password was entered; default now. */
  authenticatedAtMs?: number;
  /** Additional or replaced claims; undefined omits a claim. */
  claims?: Record<string, unknown>;
}

/** Thrown for a token that is not accepted, with the backend's error message. */
export class TokenRefusal extends Error {}

/**
 * Issues and checks identity tokens with the claims of an Amazon Cognito user pool, among them `sub`,
 * `custom:telegram_id`, `auth_time` and `exp`. They are signed with a secret instead of a key pair: only this
 * provider checks them, and generating a key pair takes long.
 */
export interface IdentityProvider {
  /** An identity token of the person with that Telegram id; null for an account without Telegram. */
  token(telegramUserId: string | null, options?: TokenOptions): string;
  /** Returns the token's owner; throws a `TokenRefusal` unless it is this provider's and still valid. */
  verify(token: string): Viewer;
  /** Makes every token issued so far count as expired. */
  expireTokens(): void;
}

export interface IdentityOptions {
  world: World;
  clock: () => number;
  userPoolId: string;
  clientId: string;
  region: string;
}

const DEFAULT_LIFETIME_MS = 60 * 60 * 1000;
const notAuthorized = 'You are not authorized to make this call.';

export function createIdentityProvider(options: IdentityOptions): IdentityProvider {
  const { world, clock } = options;
  const secret = randomBytes(32);
  const signatureOf = (text: string) => createHmac('sha256', secret).update(text).digest();
  const issuer = `https://cognito-idp.${options.region}.amazonaws.com/${options.userPoolId}`;
  const liveTokens = new Set<string>();

  function subjectOf(telegramUserId: string | null): string {
    const account = world.accounts.find((candidate) => candidate.telegramUserId === telegramUserId);
    return account?.subject ?? uuidFrom(`account of ${telegramUserId}`);
  }

  return {
    token(telegramUserId, tokenOptions = {}) {
      const nowMs = clock();
      const subject = subjectOf(telegramUserId);
      const id = randomUUID();
      liveTokens.add(id);
      const claims = {
        sub: subject,
        iss: issuer,
        aud: options.clientId,
        token_use: 'id',
        'cognito:username': subject,
        ...(telegramUserId === null ? {} : { 'custom:telegram_id': telegramUserId }),
        auth_time: seconds(tokenOptions.authenticatedAtMs ?? nowMs),
        iat: seconds(nowMs),
        exp: seconds(nowMs + (tokenOptions.lifetimeMs ?? DEFAULT_LIFETIME_MS)),
        jti: id,
        ...tokenOptions.claims,
      };
      const signed = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(claims)}`;
      return `${signed}.${signatureOf(signed).toString('base64url')}`;
    },

    verify(token) {
      const [header = '', payload = '', signature = '', ...rest] = token.split('.');
      const claims = decode(payload);
      const given = Buffer.from(signature, 'base64url');
      const expected = signatureOf(`${header}.${payload}`);
      const genuine =
        rest.length === 0 &&
        decode(header).alg === 'HS256' &&
        given.length === expected.length &&
        timingSafeEqual(given, expected);
      if (!genuine || typeof claims.sub !== 'string' || claims.token_use === 'access')
        throw new TokenRefusal(notAuthorized);
      const expired = typeof claims.exp !== 'number' || claims.exp * 1000 <= clock();
      if (expired || !liveTokens.has(String(claims.jti))) throw new TokenRefusal('Token has expired.');
      const telegramId = claims['custom:telegram_id'];
      return {
        subject: claims.sub,
        telegramUserId: typeof telegramId === 'string' && telegramId !== '' ? telegramId : null,
        authenticatedAtMs: Number(claims.auth_time ?? 0) * 1000,
      };
    },

    expireTokens: () => liveTokens.clear(),
  };
}

function encode(value: unknown): string {
  return Buffer.from(JSON.stringify(value)).toString('base64url');
}

function decode(segment: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(Buffer.from(segment, 'base64url').toString());
    return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {};
  } catch {
    return {}; // not a token: the following checks refuse it
  }
}

function seconds(atMs: number): number {
  return Math.floor(atMs / 1000);
}

/** An id in the format of a UUID, always the same for the same text. */
function uuidFrom(text: string): string {
  const hex = createHash('sha256').update(text).digest('hex');
  return [hex.slice(0, 8), hex.slice(8, 12), hex.slice(12, 16), hex.slice(16, 20), hex.slice(20, 32)].join(
    '-',
  );
}
