import type { Clock } from '../../shared/concurrency';
import { logEvent } from '../../shared/log-record';
import { isAuthFailure } from '../graphql/request-error';
import { retryDelayMs } from '../retry-delay';
import { RealtimeConnection } from './connection';
import { type SubscriptionRequest, statusDetail } from './status';

/** The silence that is allowed until a server names its own. */
const DEFAULT_KEEP_ALIVE_TIMEOUT_MS = 300_000;

export interface SubscriptionClientOptions {
  /** The backend's GraphQL endpoint. */
  appsyncHttpUrl: string;
  /** The session's identity token, asked for at every connection; a new one after the last was refused. */
  getIdToken(forceRefresh: boolean): Promise<string>;
  clock: Clock;
}

/**
 * Keeps one stream open: always the one that was asked for last. When the stream ends by itself, there is a
 * new attempt, with growing pauses, until `stop`.
 */
export class SubscriptionClient {
  /** The latest request; null after `stop`. */
  private wanted: SubscriptionRequest | null = null;
  /** The request that the loop has not taken up yet. */
  private pending: SubscriptionRequest | null = null;
  private connection: RealtimeConnection | null = null;
  private loop: Promise<void> | null = null;
  private cancelReconnect: (() => void) | null = null;
  private reconnectAttempt = 0;
  private tokenWasRefused = false;
  private readonly keepAlive = { timeoutMs: DEFAULT_KEEP_ALIVE_TIMEOUT_MS };
  /** Made here, since a function made in `serve` would keep the connection before alive, and so all earlier ones. */
  private readonly reconnect = () => this.scheduleReconnect();

  constructor(private readonly options: SubscriptionClientOptions) {}

  /**
   * Asks for a stream in place of the present one. Resolves when the latest request's stream is open, or when
   * the client was stopped; fails when the first attempt fails, and goes on trying then.
   */
  async setSubscription<Batch>(request: SubscriptionRequest<Batch>): Promise<void> {
    this.wanted = request;
    this.pending = request;
    this.clearReconnectTimer();
    if (this.connection && !this.connection.isStreaming) this.connection.close();
    this.loop ??= this.runLatestLoop();
    try {
      await this.loop;
    } catch (error) {
      if (this.wanted === request) this.scheduleReconnect();
      throw error;
    }
  }

  stop(): void {
    this.wanted = null;
    this.pending = null;
    this.reconnectAttempt = 0;
    this.tokenWasRefused = false;
    this.clearReconnectTimer();
    this.disconnect();
  }

  /** Serves one request after another until none is left; of several quick ones only the last is connected. */
  private async runLatestLoop(): Promise<void> {
    try {
      while (this.pending) {
        const request = this.pending;
        this.pending = null;
        try {
          await this.serve(request);
        } catch (error) {
          if (!this.wanted) return; // stopped: there is no outcome to report
          if (!this.pending) throw error;
        }
      }
    } finally {
      this.loop = null; // at once, so that a request made from now on starts a new loop
    }
  }

  private async serve(request: SubscriptionRequest): Promise<void> {
    const { appsyncHttpUrl, getIdToken, clock } = this.options;
    const standing = this.connection;
    const canStay = () => standing?.isStreaming && standing.scopeId === request.scopeId;
    if (!canStay()) this.announceConnecting(request);
    const idToken = await getIdToken(this.tokenWasRefused);
    if (this.wanted !== request) return;
    if (canStay()) {
      if (standing?.idToken === idToken) return;
      this.announceConnecting(request);
    }
    const connection = new RealtimeConnection({
      endpoint: appsyncHttpUrl,
      idToken,
      request,
      clock,
      keepAlive: this.keepAlive,
      onLost: this.reconnect,
    });
    this.connection = connection;
    this.tokenWasRefused = false;
    try {
      await connection.open();
    } catch (error) {
      this.tokenWasRefused = isAuthFailure(error);
      throw error;
    }
    this.reconnectAttempt = 0;
    request.onStanding?.();
  }

  private announceConnecting(request: SubscriptionRequest): void {
    this.disconnect();
    request.onStatus?.({ state: 'connecting' });
    logEvent('info', 'subscription.connecting');
  }

  private disconnect(): void {
    this.connection?.close();
    this.connection = null;
  }

  private scheduleReconnect(): void {
    if (!this.wanted || this.cancelReconnect) return;
    this.cancelReconnect = this.options.clock.after(retryDelayMs(this.reconnectAttempt++), () => {
      this.cancelReconnect = null;
      const request = this.wanted;
      this.setSubscription(request as SubscriptionRequest).catch((error) => {
        request?.onStatus?.({ state: 'error', detail: statusDetail(error) });
      });
    });
  }

  private clearReconnectTimer(): void {
    this.cancelReconnect?.();
    this.cancelReconnect = null;
  }
}
