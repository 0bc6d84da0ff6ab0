/*
 * Opens one WebSocket to the backend, has the connection accepted, registers one subscription on
 * it and hands the batches to the request until something ends it. The stage only moves forward,
 * and the handlers read it to tell what a message or a failure means. `open` attaches the
 * listeners and starts the first wait, and `receive` leads through the two acknowledgements.
 * Socket errors, timeouts, refusals and completion all meet in `end`, which chooses by stage who
 * is told. A single timer serves both acknowledgement waits and then the watch over silence.
 */
import { WebSocket } from 'ws';
import type { Clock } from '../../shared/concurrency';
import { logEvent } from '../../shared/log-record';
import { withoutFailedFields } from '../graphql/request-error';
import {
  buildRealtimeUrl,
  parseServerMessage,
  randomSubscriptionId,
  realtimeSubprotocol,
  type ServerMessage,
  startMessage,
} from './protocol';
import { type StatusDetail, type SubscriptionRequest, statusDetail } from './status';

/** How long the server may take to accept the connection, and then the subscription. */
const CONNECTION_ACK_TIMEOUT_MS = 15_000;
const SUBSCRIPTION_ACK_TIMEOUT_MS = 10_000;

export interface ConnectionOptions {
  endpoint: string;
  idToken: string;
  request: SubscriptionRequest;
  clock: Clock;
  /** The silence that the server has promised to stay within, in ms; outlives the connection. */
  keepAlive: { timeoutMs: number };
  /** An accepted subscription has ended by itself. */
  onLost(): void;
}

/** What ended a connection, with the error for each stage at which that can happen. */
interface End {
  /** Before the server accepted the connection; by default as in the next stage. */
  beforeAck?: Error;
  /** Before it accepted the subscription. */
  beforeStart: Error;
  later: { state: 'error' | 'disconnected'; detail: StatusDetail };
  /** What the request is told when it was not yet accepted; by default the failure itself. */
  detail?: StatusDetail;
}

type Stage = 'connecting' | 'subscribing' | 'streaming' | 'closed';

/**
 * Takes one error, a list or nothing: wrapping and flattening turns each into a list, and for
 * nothing or an empty list the result is undefined.
 */
const firstOf = (errors: unknown) =>
  ([errors].flat() as Array<{ errorType?: string; message?: string } | undefined>)[0];

/** Keeps the backend's name and words for the failure, by which a refused token is known. */
function refusal(text: string, errors: unknown): Error {
  const first = firstOf(errors);
  // With the message "No" this reads `CONNECTION_REFUSED scope=a: No`. The type goes along as a
  // property of the error, not in its text.
  return Object.assign(new Error(first?.message ? `${text}: ${first.message}` : text), {
    errorType: first?.errorType,
  });
}

/** One socket with one subscription, used once. */
export class RealtimeConnection {
  private stage: Stage = 'connecting';
  private readonly socket: WebSocket;
  private readonly subscriptionId: string;
  /** The wait for the next acknowledgement, and then the watch over the server's silence. */
  private cancelTimer = () => {};
  /**
   * Null until `open`. It is not cleared after use, because settling a promise a second time has
   * no effect.
   */
  private settle: { resolve(): void; reject(error: Error): void } | null = null;

  /**
   * The socket starts connecting here, so `open` has to follow in the same turn, before any event
   * can come without a listener.
   */
  constructor(private readonly options: ConnectionOptions) {
    const { endpoint, idToken, clock } = options;
    this.subscriptionId = randomSubscriptionId(clock.now());
    const url = buildRealtimeUrl(endpoint, idToken);
    // Only the host is logged, since the query of the address holds the token.
    console.log(`[Subscription] WebSocket URL host: ${new URL(url).host}`);
    this.socket = new WebSocket(url, realtimeSubprotocol);
  }

  get scopeId(): string {
    return this.options.request.scopeId;
  }

  get idToken(): string {
    return this.options.idToken;
  }

  get isStreaming(): boolean {
    return this.stage === 'streaming';
  }

  /** Resolves when the server has accepted the subscription. */
  open(): Promise<void> {
    const { socket, scopeId } = this;
    socket.on('open', () => {
      if (this.stage === 'closed') return;
      logEvent('info', 'subscription.connection_init');
      socket.send(JSON.stringify({ type: 'connection_init' }));
    });
    socket.on('message', (data, isBinary) => {
      const message = parseServerMessage(data, isBinary);
      if (message && this.stage !== 'closed') this.receive(message);
    });
    socket.on('error', (error) => {
      if (this.stage === 'connecting') logEvent('error', 'subscription.handshake_error');
      this.end({
        beforeAck: error,
        beforeStart: new Error(`SUBSCRIPTION_REGISTRATION_FAILED scope=${scopeId}`),
        later: { state: 'error', detail: statusDetail(error) },
        detail: statusDetail(error),
      });
    });
    // The socket emits 'close' after an 'error' as well. By then the stage is 'closed', so the
    // loss is neither logged nor reported twice.
    socket.on('close', (code, reason) => {
      if (this.stage === 'connecting') logEvent('error', 'subscription.handshake_closed', { code });
      this.end({
        beforeAck: new Error(`WS_CLOSED_BEFORE_ACK code=${code} reason=${reason}`),
        beforeStart: new Error(`WS_CLOSED_BEFORE_SUBSCRIPTION_ACK code=${code} reason=${reason}`),
        later: { state: 'disconnected', detail: { code, message: String(reason) } },
      });
    });
    // One wait covers both the opening of the socket and the answer to `connection_init`.
    this.expectWithin(CONNECTION_ACK_TIMEOUT_MS, `CONNECTION_ACK_TIMEOUT scope=${scopeId}`);
    // The callback runs at once, so `settle` is there before the first event of the socket.
    return new Promise((resolve, reject) => {
      this.settle = { resolve, reject };
    });
  }

  /** Ends the connection without notifying the request; an `open` under way fails. */
  close(): void {
    if (this.stage === 'closed') return;
    this.release();
    // Without effect once streaming, as the promise has been resolved by then.
    this.settle?.reject(new Error('WS_CLOSED_BY_CLIENT'));
  }

  private receive(message: ServerMessage): void {
    // Any message shows that the server is alive, even one that no branch below handles. Before
    // streaming the timer holds the wait for an acknowledgement, which other messages must not
    // prolong.
    if (this.stage === 'streaming') this.watchSilence();
    if (message.type === 'connection_ack') this.onConnectionAck(message.payload?.connectionTimeoutMs);
    else if (message.type === 'connection_error') {
      const failure = refusal(`CONNECTION_REFUSED scope=${this.scopeId}`, message.payload?.errors);
      this.end({ beforeStart: failure, later: { state: 'error', detail: statusDetail(failure) } });
    } else if (this.stage === 'connecting') return;
    else if (message.id === this.subscriptionId) this.receiveForSubscription(message);
  }

  private receiveForSubscription({ type, payload }: ServerMessage): void {
    switch (type) {
      case 'start_ack':
        this.onStartAck();
        break;
      case 'data':
        if (payload?.errors) {
          logEvent('warn', 'subscription.event_with_errors', { type: firstOf(payload.errors)?.errorType });
        }
        // Errors beside data do not end the stream: the data goes on after `withoutFailedFields`
        // has seen the errors, as a list even when there is only one.
        this.deliver(withoutFailedFields(payload?.data, [payload?.errors ?? []].flat()));
        break;
      case 'error': {
        const detail = statusDetail({ graphqlErrors: payload?.errors ?? [] });
        const failure = refusal(`SUBSCRIPTION_REGISTRATION_FAILED scope=${this.scopeId}`, payload?.errors);
        // The detail is given twice, for `end` to use when streaming and when still subscribing.
        // One error "No" of type "Kind" gives the message "No", the code "Kind" and a count of 1.
        this.end({ beforeStart: failure, later: { state: 'error', detail }, detail });
        break;
      }
      case 'complete': {
        const failure = new Error(`SUBSCRIPTION_COMPLETED_BEFORE_ACK scope=${this.scopeId}`);
        this.end({ beforeStart: failure, later: { state: 'disconnected', detail: { message: 'complete' } } });
        break;
      }
    }
  }

  private onConnectionAck(timeoutMs: unknown): void {
    const { keepAlive, request, endpoint, idToken } = this.options;
    // Written into the object that the owner passed in, so the next connection starts with this
    // value. Anything but a positive number leaves the former one.
    if (typeof timeoutMs === 'number' && timeoutMs > 0) keepAlive.timeoutMs = timeoutMs;
    // A repeated acknowledgement may still change the timeout, but must not start the subscription
    // again.
    if (this.stage !== 'connecting') return;
    logEvent('info', 'subscription.connection_ack', { timeoutMs: keepAlive.timeoutMs });
    this.stage = 'subscribing';
    const { query, variables } = request;
    this.socket.send(startMessage(this.subscriptionId, { endpoint, idToken, query, variables }));
    this.expectWithin(SUBSCRIPTION_ACK_TIMEOUT_MS, `SUBSCRIPTION_ACK_TIMEOUT scope=${this.scopeId}`);
  }

  private onStartAck(): void {
    if (this.stage !== 'subscribing') return;
    this.stage = 'streaming';
    // Also replaces the wait for this acknowledgement, which would otherwise end the healthy
    // stream when its 10 s are over.
    this.watchSilence();
    this.options.request.onStatus?.({ state: 'connected' });
    logEvent('info', 'subscription.start_ack');
    this.settle?.resolve();
  }

  private deliver(data: Record<string, unknown> | undefined): void {
    const { isBatch, onBatch, responseField } = this.options.request;
    const value = data?.[responseField];
    // A missing field is tested as undefined, so `isBatch` has to cope with any value.
    if (isBatch(value)) onBatch(value);
  }

  /**
   * Cancels the wait before it, so at most one is running.
   */
  private expectWithin(ms: number, failureText: string): void {
    this.cancelTimer();
    this.cancelTimer = this.options.clock.after(ms, () => {
      this.endWith(new Error(failureText));
    });
  }

  /** Gives the connection up when nothing arrives for as long as the server has promised. */
  private watchSilence(): void {
    const { timeoutMs } = this.options.keepAlive;
    this.expectWithin(timeoutMs, `KA_TIMEOUT ageMs=${timeoutMs}`);
  }

  private endWith(failure: Error): void {
    this.end({ beforeStart: failure, later: { state: 'error', detail: statusDetail(failure) } });
  }

  /**
   * The first cause wins, and later ones find the stage closed. While connecting, only the promise
   * fails; while subscribing, the request hears of an error too; while streaming, the promise is
   * long settled, so the request gets `later` and the owner `onLost`. The release comes first, so
   * a callback that calls `close` does nothing more.
   */
  private end({ beforeAck, beforeStart, later, detail }: End): void {
    const { stage } = this;
    if (stage === 'closed') return;
    this.release();
    const { request, onLost } = this.options;
    if (stage === 'streaming') {
      request.onStatus?.(later);
      onLost();
    } else if (stage === 'subscribing') {
      request.onStatus?.({ state: 'error', detail: detail ?? statusDetail(beforeStart) });
      this.settle?.reject(beforeStart);
    } else {
      this.settle?.reject(beforeAck ?? beforeStart);
    }
  }

  private release(): void {
    // Has to be read before the stage is overwritten. The server knows of a subscription only in
    // these two stages, so only then is there one to stop.
    const wasSubscribed = this.stage === 'subscribing' || this.stage === 'streaming';
    this.stage = 'closed';
    this.cancelTimer();
    if (wasSubscribed && this.socket.readyState === WebSocket.OPEN) {
      this.socket.send(JSON.stringify({ id: this.subscriptionId, type: 'stop' }));
    }
    this.socket.close(1000, 'client-stop');
  }
}
