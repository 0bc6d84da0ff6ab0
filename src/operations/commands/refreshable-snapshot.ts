import { type Clock, Epoch } from '../../shared/concurrency';
import { errorMessage } from '../../shared/error-text';
import { logEvent } from '../../shared/log-record';
import type { RefreshableSnapshotState } from '../../shared/workspace-commands';

const FIRST_RETRY_MS = 1_000;
const MAX_RETRY_MS = 30_000;

type Observer<Value> = (snapshot: RefreshableSnapshotState<Value>) => void;

const empty = { value: null, refreshing: false, error: null };

/** A value from the backend, kept current while observed: one load at a time, retried on failure. */
export class RefreshableSnapshot<Value> {
  private readonly observers = new Set<Observer<Value>>();
  private readonly epoch = new Epoch();
  private snapshot: RefreshableSnapshotState<Value> = { revision: 0, ...empty };
  private pending = false;
  /** A refresh was requested during the load, so the answer to it will be out of date. */
  private dirty = false;
  private retryMs = FIRST_RETRY_MS;
  private cancelRetry = () => {};

  constructor(
    private readonly load: () => Promise<Value>,
    private readonly clock: Clock,
  ) {}

  /** Calls the observer now and after every change. Returns a function that ends the watch. */
  watch(observer: Observer<Value>): () => void {
    this.observers.add(observer);
    this.tell(observer);
    this.refresh();
    return () => {
      if (this.observers.delete(observer) && this.observers.size === 0) this.reset();
    };
  }

  refresh(): void {
    if (this.observers.size === 0) return;
    if (this.pending) this.dirty = true;
    else void this.reload();
  }

  /** Ends all watches and forgets the value; the revision keeps increasing. */
  reset(): void {
    this.epoch.raise();
    this.cancelRetry();
    this.observers.clear();
    this.pending = false;
    this.dirty = false;
    this.retryMs = FIRST_RETRY_MS;
    this.snapshot = { revision: this.snapshot.revision + 1, ...empty };
  }

  private async reload(): Promise<void> {
    const isCurrent = this.epoch.begin();
    const counts = () => isCurrent() && !this.dirty;
    this.cancelRetry();
    this.pending = true;
    this.dirty = false;
    this.publish({ refreshing: true });
    try {
      const value = await this.load();
      if (counts()) {
        this.retryMs = FIRST_RETRY_MS;
        this.publish({ value, refreshing: false, error: null });
      }
    } catch (error) {
      if (counts()) {
        this.cancelRetry = this.clock.after(this.retryMs, () => this.refresh());
        this.retryMs = Math.min(this.retryMs * 2, MAX_RETRY_MS);
        this.publish({ refreshing: false, error: errorMessage(error) });
      }
    }
    if (!isCurrent()) return;
    this.pending = false;
    if (this.dirty) this.refresh();
  }

  private publish(changes: Partial<RefreshableSnapshotState<Value>>): void {
    this.snapshot = { ...this.snapshot, ...changes, revision: this.snapshot.revision + 1 };
    for (const observer of [...this.observers]) this.tell(observer);
  }

  private tell(observer: Observer<Value>): void {
    try {
      observer(this.snapshot);
    } catch (error) {
      logEvent('warn', 'snapshot.observer_failed', { error }); // the other observers must still be notified
    }
  }
}
