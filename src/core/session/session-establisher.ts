import { hasCode } from '../../shared/coded-error';
import { type Clock, delay } from '../../shared/concurrency';
import { tokenExpiryMs } from '../../shared/token-claims';

const FIRST_BACKOFF_MS = 250;
const MAX_BACKOFF_MS = 5_000;
const RENEWAL_CHECK_MS = 60_000;
/** A token that expires sooner than this is renewed. */
const RENEW_BEFORE_MS = 300_000;

export interface SessionEstablisherOptions<Result> {
  /** One attempt to open the session; `isCurrent` turns false when the attempt has been overtaken. */
  establishOnce(token: string, isCurrent: () => boolean): Promise<Result>;
  /** Gets a new identity token, or null. */
  refreshToken?: () => Promise<string | null>;
  /** Whether the account's session is open. */
  isActive(): boolean;
  clock: Clock;
}

interface Session<Result> {
  token: string;
  /** When the token expires, in ms since the epoch. */
  expiresAtMs: number;
  result: Result;
}

/** Opens the account's session for an identity token, trying until Telegram is ready, and renews the token in time. */
export class SessionEstablisher<Result> {
  private generation = 0;
  private token: string | null = null;
  private flight: Promise<Result> | null = null;
  /** The attempt that still runs, even when its flight has been cancelled: attempts never overlap. */
  private attempt: Promise<unknown> = Promise.resolve();
  private established: Session<Result> | null = null;
  /** The open session while other tokens are tried for it, however many overtake each other. */
  private beingRenewed: Session<Result> | null = null;
  private cancelWait: AbortController | null = null;
  private cancelRenewal: (() => void) | null = null;
  private refreshing = false;

  constructor(private readonly options: SessionEstablisherOptions<Result>) {}

  /**
   * Resolves once the session is open for this token; the same token joins the attempt or gets its result
   * again.
   */
  establish(token: string): Promise<Result> {
    if (token === this.token) {
      if (this.flight) return this.flight;
      // a result from before the account was locked no longer counts
      if (this.established && this.options.isActive()) return Promise.resolve(this.established.result);
    }
    const earlier = this.options.isActive() ? (this.established ?? this.beingRenewed) : null;
    this.cancel();
    this.beingRenewed = earlier;
    this.token = token;
    const expiresAtMs = tokenExpiryMs(token, this.options.clock.now());
    const generation = this.generation;
    const isCurrent = () => this.generation === generation;
    const flight: Promise<Result> = this.fly(token, isCurrent).then(
      (result) => {
        this.flight = null;
        this.keep({ token, expiresAtMs, result });
        return result;
      },
      (error) => {
        if (isCurrent()) {
          this.flight = null;
          // a renewal that failed leaves the open session as it was
          if (earlier && this.options.isActive()) this.keep(earlier);
        }
        throw error;
      },
    );
    this.flight = flight;
    return flight;
  }

  /** Renews the token when it is about to expire. */
  async maintain(): Promise<void> {
    const { refreshToken, clock } = this.options;
    const session = this.established;
    if (this.refreshing || !session || !refreshToken) return;
    if (session.expiresAtMs - clock.now() > RENEW_BEFORE_MS) return;
    this.refreshing = true;
    const generation = this.generation;
    try {
      const token = await refreshToken();
      if (this.generation === generation && token && token !== session.token) await this.establish(token);
    } catch {
      // the session keeps its token until the next check
    } finally {
      this.refreshing = false;
    }
  }

  /** Ends the flight in progress and forgets the session. */
  cancel(): void {
    this.generation += 1;
    this.cancelWait?.abort();
    this.cancelWait = null;
    this.cancelRenewal?.();
    this.cancelRenewal = null;
    this.token = null;
    this.flight = null;
    this.established = null;
    this.beingRenewed = null;
  }

  private keep(session: Session<Result>): void {
    this.token = session.token;
    this.established = session;
    this.beingRenewed = null;
    this.scheduleRenewalCheck();
  }

  private scheduleRenewalCheck(): void {
    this.cancelRenewal?.();
    this.cancelRenewal = this.options.clock.after(RENEWAL_CHECK_MS, () => {
      this.scheduleRenewalCheck();
      void this.maintain();
    });
  }

  private async fly(token: string, isCurrent: () => boolean): Promise<Result> {
    for (let backoffMs = FIRST_BACKOFF_MS; ; backoffMs = Math.min(backoffMs * 2, MAX_BACKOFF_MS)) {
      await this.attempt.catch(() => {}); // its own caller handles the outcome
      if (!isCurrent()) break;
      const attempt = this.options.establishOnce(token, isCurrent);
      this.attempt = attempt;
      try {
        const result = await attempt;
        if (isCurrent()) return result;
        break;
      } catch (error) {
        if (hasCode(error, 'ACCOUNT_SWITCH_REQUIRES_LOGOUT')) throw error;
        if (!isCurrent()) break;
        if (!hasCode(error, 'ACCOUNT_IDENTITY_PENDING')) throw error;
      }
      this.cancelWait = new AbortController();
      await delay(this.options.clock, backoffMs, this.cancelWait.signal);
    }
    throw new Error('SESSION_ESTABLISHMENT_CANCELLED');
  }
}
