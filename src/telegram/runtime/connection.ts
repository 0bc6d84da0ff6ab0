import type { AccountLifecycle } from '../../core/account';
import type { TelegramClient, TelegramObject } from '../port';
import { requestsTo, type SendRequest } from '../requests';

/** The client as one piece of work found it. */
export interface ClientHold {
  send: SendRequest;
  /** Whether the work's results still count; to be asked after every wait. */
  isCurrent(): boolean;
}

/** The requests that change something. Telegram's library forgets those without an answer when it is closed. */
const CHANGES = /^(add|create|delete|edit|remove|set|toggle)[A-Z]/;

/** The one Telegram client, and the state that must be checked before using it. */
export class TelegramConnection {
  private current: TelegramClient | null = null;
  private stopListening = () => {};
  private closing = false;
  private authorized = false;
  private readonly authorizationListeners = new Set<(authorized: boolean) => void>();
  private generationCount = 0;
  private readonly changes = new Set<Promise<TelegramObject>>();

  constructor(private readonly lifecycle: AccountLifecycle) {}

  get client(): TelegramClient | null {
    return this.current;
  }

  /** Counts the bindings of the projection and their ends; results of an older generation are dropped. */
  get generation(): number {
    return this.generationCount;
  }

  raiseGeneration(): number {
    this.generationCount += 1;
    return this.generationCount;
  }

  /** True from the first call of `shutdown` for the rest of the process. */
  get isShuttingDown(): boolean {
    return this.closing;
  }

  beginShutdown(): void {
    this.closing = true;
  }

  /** Takes over a client; `stopListening` removes the runtime's listeners from it. */
  attach(client: TelegramClient, stopListening: () => void): void {
    this.current = client;
    this.stopListening = stopListening;
  }

  release(): void {
    this.stopListening();
    this.stopListening = () => {};
    this.current = null;
  }

  isAuthorized(): boolean {
    return this.authorized;
  }

  setAuthorized(authorized: boolean): void {
    if (authorized === this.authorized) return;
    this.authorized = authorized;
    for (const listener of [...this.authorizationListeners]) listener(authorized);
  }

  /** Calls the listener with the present state at once, then with every change. */
  onAuthorizationChanged(listener: (authorized: boolean) => void): () => void {
    this.authorizationListeners.add(listener);
    listener(this.authorized);
    return () => this.authorizationListeners.delete(listener);
  }

  private requireClient(): TelegramClient {
    if (!this.current) throw new Error('TDLib client not initialized');
    if (this.closing) throw new Error('TDLib runtime is shutting down');
    return this.current;
  }

  /** Sends a request; fails with the reason when there is no client to be used. */
  async send(request: TelegramObject): Promise<TelegramObject> {
    const answer = this.requireClient().invoke(request);
    if (!CHANGES.test(request._)) return answer;
    this.changes.add(answer);
    return answer.finally(() => this.changes.delete(answer));
  }

  /** Resolves once the changes sent so far have been answered. */
  async changesAnswered(): Promise<void> {
    await Promise.allSettled(this.changes);
  }

  /** A test for work that begins now: false once the client, the projection or the account's session is another. */
  begin(): () => boolean {
    const { current: client, generationCount: generation } = this;
    return () =>
      this.current === client && this.generationCount === generation && this.lifecycle.isAccountActive();
  }

  /** The client for a piece of work that begins now; null without one. */
  hold(): ClientHold | null {
    return this.current && { send: requestsTo(this.current), isCurrent: this.begin() };
  }
}
