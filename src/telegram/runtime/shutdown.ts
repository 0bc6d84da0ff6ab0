import { type Clock, failAfter } from '../../shared/concurrency';
import { errorMessage } from '../../shared/error-text';
import { logEvent } from '../../shared/log-record';
import type { TelegramClient } from '../port';
import type { TelegramConnection } from './connection';
import type { MirrorBinding } from './mirror-binding';

const DEFAULT_TIMEOUT_MS = 12_000;
/** How long to wait for the answers to the user's last changes; without a connection there are none. */
const LAST_CHANGES_MS = 3_000;

export interface RuntimeShutdownOptions {
  connection: TelegramConnection;
  binding: MirrorBinding;
  setTdlibConnected: (connected: boolean) => void;
  clock: Clock;
}

/**
 * Closes the client for good. Concurrent calls share one attempt; after a failed one, the next call tries
 * again.
 */
export class RuntimeShutdown {
  private attempt: Promise<void> | null = null;
  private client: TelegramClient | null = null;
  /** Goes on when an attempt has run out of time; the next one waits for it. */
  private pendingClose: Promise<void> | null = null;
  private flushHasFailed = false;

  constructor(private readonly options: RuntimeShutdownOptions) {}

  run(timeoutMs = DEFAULT_TIMEOUT_MS): Promise<void> {
    this.attempt ??= this.close(timeoutMs).catch((error) => {
      this.attempt = null;
      throw error;
    });
    return this.attempt;
  }

  private async close(timeoutMs: number): Promise<void> {
    const { connection, binding, setTdlibConnected } = this.options;
    connection.beginShutdown();
    connection.setAuthorized(false);
    logEvent('info', 'tdlib.shutdown.begin', { hasClient: connection.client !== null });
    binding.beginShutdown();
    await failAfter(
      this.options.clock,
      LAST_CHANGES_MS,
      connection.changesAnswered(),
      () => new Error('Telegram has not answered the last changes'),
    ).catch((error) => logEvent('warn', 'tdlib.shutdown.changes_unanswered', { error: errorMessage(error) }));
    this.client ??= connection.client;
    try {
      if (this.client && !this.client.isClosed()) await this.closeClient(this.client, timeoutMs);
      this.flushProjection();
      binding.finish();
      connection.release();
      this.client = null;
      logEvent('info', 'tdlib.shutdown.closed');
    } catch (error) {
      logEvent('warn', 'tdlib.shutdown.close_failed', { error: errorMessage(error) });
      throw error;
    } finally {
      setTdlibConnected(false);
    }
  }

  private async closeClient(client: TelegramClient, timeoutMs: number): Promise<void> {
    this.pendingClose ??= client.close().finally(() => {
      this.pendingClose = null;
    });
    await failAfter(
      this.options.clock,
      timeoutMs,
      this.pendingClose,
      () => new Error(`TDLib close timed out after ${timeoutMs}ms`),
    );
  }

  /**
   * Fails only once, so that the user can free disk space; the mirror is not worth blocking a second quit.
   */
  private flushProjection(): void {
    if (this.options.binding.finalFlush()) return;
    const error = new Error('TDLib projection flush failed during shutdown');
    if (!this.flushHasFailed) {
      this.flushHasFailed = true;
      throw error;
    }
    logEvent('warn', 'tdlib.shutdown.flush_given_up', { error: error.message });
  }
}
