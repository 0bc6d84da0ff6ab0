import { type Clock, Epoch } from '../../shared/concurrency';
import { classifySyncError, type SyncErrorCode } from '../graphql/classify-error';
import { retryDelayMs } from '../retry-delay';
import { FailureStreak } from './failure-streak';
import type { SyncReporter } from './reporter';

/** Failures that are normal for a network and a backend. A refusal is one: a firewall's ends by itself. */
const expectedCodes: ReadonlySet<SyncErrorCode> = new Set([
  'TIMEOUT',
  'NETWORK',
  'OFFLINE',
  'NO_AUTH_TOKEN',
  'UNAUTHORIZED',
]);

type State =
  | { kind: 'idle' }
  | { kind: 'running' }
  | { kind: 'waiting'; cancel: () => void }
  /** No window can supply tokens. */
  | { kind: 'blocked' };

const idle: State = { kind: 'idle' };

export interface ReconnectionServices {
  /** Restores everything that needs the network; ends quietly once `isCurrent` is false. */
  restore(isCurrent: () => boolean): Promise<void>;
  /** Whether there is a network and a session to reconnect. */
  canConnect(): boolean;
  isProviderReady(): boolean;
  reporter: SyncReporter;
  clock: Clock;
}

/**
 * Brings the session back after an interruption: one attempt at a time, again with growing pauses, and at once when
 * what it may have lacked has come back (a window that gives out tokens, or a new session).
 */
export class Reconnection {
  private state: State = idle;
  private readonly epoch = new Epoch();
  private readonly failures = new FailureStreak();
  private reportedCodes = new Set<SyncErrorCode>();
  /** The provider was announced while the present attempt ran. */
  private providerReturned = false;

  constructor(private readonly services: ReconnectionServices) {}

  /** Begins an attempt unless one runs, waits or is blocked. */
  request(): void {
    if (this.state.kind !== 'idle' || !this.services.canConnect()) return;
    this.state = { kind: 'running' };
    this.providerReturned = false;
    const isInEpoch = this.epoch.begin();
    void this.attempt(() => isInEpoch() && this.services.canConnect());
  }

  /** Ends what is under way or pending, as when the network or the session goes. */
  invalidate(): void {
    this.epoch.raise();
    this.endPause();
    this.state = idle;
    this.resetFailures();
  }

  onProviderReady(): void {
    this.providerReturned = true;
    if (this.state.kind === 'blocked') this.retryNow();
  }

  onSessionRenewed(): void {
    if (this.state.kind === 'waiting' || (this.state.kind === 'blocked' && this.services.isProviderReady())) {
      this.retryNow();
    }
  }

  private retryNow(): void {
    if (!this.services.canConnect()) return;
    this.endPause();
    this.state = idle;
    this.request();
  }

  private endPause(): void {
    if (this.state.kind === 'waiting') this.state.cancel();
  }

  private async attempt(isCurrent: () => boolean): Promise<void> {
    const { reporter, restore } = this.services;
    reporter.addBreadcrumb({
      category: 'sync.reconnect',
      level: 'info',
      message: 'reconnect attempt',
      data: { attempt: this.failures.count + 1 },
    });
    try {
      await restore(isCurrent);
      if (!isCurrent()) return;
      this.state = idle;
      this.resetFailures();
      reporter.addBreadcrumb({ category: 'sync.reconnect', level: 'info', message: 'reconnect recovered' });
    } catch (error) {
      if (isCurrent()) this.onFailure(error);
    }
  }

  private onFailure(error: unknown): void {
    const { reporter, clock, canConnect, isProviderReady } = this.services;
    const code = classifySyncError(error);
    reporter.addBreadcrumb({
      category: 'sync.reconnect',
      level: 'warning',
      message: 'reconnect failed',
      data: { code, online: canConnect(), token_provider_ready: isProviderReady() },
    });
    if (code === 'CLIENT_UNAVAILABLE') {
      this.state = { kind: 'blocked' };
      if (this.providerReturned && isProviderReady()) this.retryNow();
      return;
    }

    if (!expectedCodes.has(code) && !this.reportedCodes.has(code)) {
      this.reportedCodes.add(code);
      reporter.captureException(error, { syncPhase: 'reconnect', syncErrorCode: code });
    }
    const { attempts, durationMs, shouldReport } = this.failures.fail(clock.now());
    if (shouldReport) {
      reporter.captureMessage('Sustained reconnect failure', {
        fingerprint: ['sync-reconnect-degraded'],
        tags: { syncPhase: 'reconnect', syncErrorCode: code },
        extra: { attempts, durationMs },
      });
    }
    const delayMs = retryDelayMs(attempts);
    reporter.addBreadcrumb({
      category: 'sync.reconnect',
      level: 'info',
      message: 'reconnect retry scheduled',
      data: { code, attempt: attempts, delayMs },
    });
    const cancel = clock.after(delayMs, () => {
      this.state = idle;
      this.request();
    });
    this.state = { kind: 'waiting', cancel };
  }

  private resetFailures(): void {
    this.failures.reset();
    this.reportedCodes = new Set();
  }
}
