import { randomUUID } from 'node:crypto';
import type { DesktopShell, ShellContents, ShellMessageEvent, ShellWindow, Undo } from '../platform/shell';
import { type Clock, systemClock } from '../shared/concurrency';
import type { IdTokenRequest, IdTokenResult } from './bridge/contract/account';
import { isTokenRefreshFailureCode, type TokenRefreshFailureCode } from './bridge/token-refresh';
import type { ChannelRegistry } from './ipc';

/** How long a page may take to answer. */
const ANSWER_TIMEOUT_MS = 10_000;

type TokenBrokerErrorCode =
  | TokenRefreshFailureCode
  /** No window can be asked, or it was closed before it answered. */
  | 'TOKEN_PROVIDER_UNAVAILABLE'
  /** The page did not answer in time. */
  | 'TOKEN_REQUEST_TIMEOUT';

class TokenBrokerError extends Error {
  constructor(
    readonly code: TokenBrokerErrorCode,
    message: string = code,
  ) {
    super(message);
    this.name = 'TokenBrokerError';
  }
}

export interface TokenBrokerOptions {
  shell: Pick<DesktopShell, 'messages' | 'windows'>;
  registry: Pick<ChannelRegistry, 'isTrustedSender'>;
  timeoutMs?: number;
  clock?: Clock;
}

/**
 * Gets identity tokens from the page, which holds the identity provider's session. Keeps none: every request
 * is one exchange with a window that has announced that it can answer.
 */
export class TokenBroker {
  /** The pages that can supply tokens, by id, with the end of the wait for their destruction. */
  private readonly readyWebContents = new Map<number, Undo>();
  private availabilityListener: ((available: boolean) => void) | null = null;
  private readonly stopListening: Undo[];

  constructor(private readonly options: TokenBrokerOptions) {
    const { messages } = options.shell;
    this.stopListening = [
      messages.on('auth:tokenProviderReady', (event) => this.onReady(event)),
      messages.on('auth:tokenProviderUnavailable', (event) => this.onUnavailable(event)),
    ];
  }

  /** The page's identity token, or null when nobody is signed in there. Fails with a `TokenBrokerError`. */
  async requestToken(forceRefresh: boolean): Promise<string | null> {
    const contents = this.chooseContents();
    if (!contents) throw new TokenBrokerError('TOKEN_PROVIDER_UNAVAILABLE');
    const { error, errorCode, token } = await this.exchange(contents, forceRefresh);
    if (!error) return token ?? null;
    throw new TokenBrokerError(
      isTokenRefreshFailureCode(errorCode) ? errorCode : 'TOKEN_REFRESH_FAILED',
      error,
    );
  }

  /** Tells the listener now and on every later announcement whether a window can be asked. */
  setAvailabilityListener(listener: (available: boolean) => void): void {
    this.availabilityListener = listener;
    this.emitAvailability();
  }

  emitAvailability(): void {
    this.availabilityListener?.(this.readyWebContents.size > 0);
  }

  /** Requests that wait for an answer still get it. */
  dispose(): void {
    for (const stop of this.stopListening) stop();
    for (const forget of this.readyWebContents.values()) forget();
    this.readyWebContents.clear();
    this.emitAvailability();
  }

  private onReady(event: ShellMessageEvent): void {
    const { sender } = event;
    if (!this.options.registry.isTrustedSender(event)) return;
    if (sender.isDestroyed() || this.readyWebContents.has(sender.id)) return;
    this.readyWebContents.set(
      sender.id,
      sender.on('destroyed', () => this.remove(sender.id)),
    );
    this.emitAvailability();
  }

  private onUnavailable(event: ShellMessageEvent): void {
    if (this.options.registry.isTrustedSender(event)) this.remove(event.sender.id);
  }

  private remove(id: number): void {
    this.readyWebContents.get(id)?.();
    this.readyWebContents.delete(id);
    this.emitAvailability();
  }

  /** The focused window's page when it can be asked, else that of the oldest window that can. */
  private chooseContents(): ShellContents | undefined {
    const { windows } = this.options.shell;
    const canAsk = (window: ShellWindow | null) =>
      window !== null &&
      !window.isDestroyed() &&
      !window.contents.isDestroyed() &&
      this.readyWebContents.has(window.contents.id);
    return [windows.focused(), ...windows.all()].find(canAsk)?.contents;
  }

  private exchange(contents: ShellContents, forceRefresh: boolean): Promise<IdTokenResult> {
    const { shell, registry, clock = systemClock, timeoutMs = ANSWER_TIMEOUT_MS } = this.options;
    const request: IdTokenRequest = { reqId: randomUUID(), forceRefresh };
    const ends: Undo[] = [];
    return new Promise<IdTokenResult>((resolve, reject) => {
      const fail = (code: TokenBrokerErrorCode) => reject(new TokenBrokerError(code));
      ends.push(
        shell.messages.on('auth:idTokenResult', (event, payload) => {
          const result = payload as IdTokenResult | undefined;
          if (registry.isTrustedSender(event) && result?.reqId === request.reqId) resolve(result);
        }),
        contents.on('destroyed', () => fail('TOKEN_PROVIDER_UNAVAILABLE')),
        clock.after(timeoutMs, () => fail('TOKEN_REQUEST_TIMEOUT')),
      );
      try {
        contents.send('auth:requestIdToken', request);
      } catch {
        fail('TOKEN_PROVIDER_UNAVAILABLE'); // the page is gone
      }
    }).finally(() => {
      for (const end of ends) end();
    });
  }
}
