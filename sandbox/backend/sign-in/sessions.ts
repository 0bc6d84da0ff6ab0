import { randomBytes } from 'node:crypto';
import type { IdentityProvider } from '../identity';
import type { Accounts, PoolAccount } from './accounts';
import { notAuthorized } from './refusal';

/** The tokens of a session, as the pool sends them. */
export interface AuthenticationResult {
  AccessToken: string;
  IdToken: string;
  /** Only at the beginning of a session. */
  RefreshToken?: string;
  /** In seconds. */
  ExpiresIn: number;
  TokenType: 'Bearer';
}

interface Session {
  id: string;
  subject: string;
  /**
   * When the password was entered. A refresh doesn't change it, which is why a privileged
   * session requires the password.
   */
  authenticatedAtMs: number;
  isRevoked: boolean;
}

const TOKEN_LIFETIME_MS = 60 * 60 * 1000;

/** The pool's sessions and their tokens. */
export class Sessions {
  private readonly byRefreshToken = new Map<string, Session>();
  private readonly byAccessToken = new Map<string, { session: Session; expiresAtMs: number }>();

  constructor(
    private readonly accounts: Accounts,
    private readonly identity: IdentityProvider,
    private readonly clock: () => number,
  ) {}

  begin({ subject }: PoolAccount): Required<AuthenticationResult> {
    const RefreshToken = randomBytes(48).toString('base64url');
    const id = randomBytes(16).toString('hex');
    this.byRefreshToken.set(RefreshToken, { id, subject, authenticatedAtMs: this.clock(), isRevoked: false });
    return { ...this.refresh(RefreshToken), RefreshToken };
  }

  /** Returns new tokens with the account's current data. */
  refresh(refreshToken: string): AuthenticationResult {
    const session = this.byRefreshToken.get(refreshToken);
    if (!session) throw notAuthorized('Invalid Refresh Token');
    const account = this.ownerOf(refreshToken);
    if (!account) throw notAuthorized('Refresh Token has been revoked');
    const { subject, telegramUserId, phoneNumber, email, isEmailVerified } = account;
    const token = (linkedId: string | null, claims: Record<string, unknown>) =>
      this.identity.token(linkedId, {
        lifetimeMs: TOKEN_LIFETIME_MS,
        authenticatedAtMs: session.authenticatedAtMs,
        claims: { sub: subject, origin_jti: session.id, ...claims },
      });
    const AccessToken = token(null, {
      token_use: 'access',
      scope: 'aws.cognito.signin.user.admin',
      username: subject,
      'cognito:username': undefined,
    });
    this.byAccessToken.set(AccessToken, { session, expiresAtMs: this.clock() + TOKEN_LIFETIME_MS });
    const IdToken = token(telegramUserId, {
      'cognito:username': subject,
      phone_number: phoneNumber ?? undefined,
      ...(email !== null && { email, email_verified: isEmailVerified }),
    });
    return { AccessToken, IdToken, ExpiresIn: TOKEN_LIFETIME_MS / 1000, TokenType: 'Bearer' };
  }

  /** The account of the refresh token's session; undefined for an invalid one. */
  ownerOf(refreshToken: string): PoolAccount | undefined {
    const session = this.byRefreshToken.get(refreshToken);
    return session && !session.isRevoked ? this.accounts.named(session.subject) : undefined;
  }

  /** The account of the access token; refuses an invalid one. */
  bearerOf(accessToken: string): PoolAccount {
    const entry = this.byAccessToken.get(accessToken);
    if (!entry) throw notAuthorized('Invalid Access Token');
    if (entry.expiresAtMs <= this.clock()) throw notAuthorized('Access Token has expired');
    const account = this.accounts.named(entry.session.subject);
    if (!account || entry.session.isRevoked) throw notAuthorized('Access Token has been revoked');
    return account;
  }

  revoke(refreshToken: string): void {
    const session = this.byRefreshToken.get(refreshToken);
    if (session) session.isRevoked = true;
  }

  /** Ends the sessions of one account, or of all. */
  revokeAll(account?: PoolAccount): void {
    for (const session of this.byRefreshToken.values()) {
      if (!account || session.subject === account.subject) session.isRevoked = true;
    }
  }
}
