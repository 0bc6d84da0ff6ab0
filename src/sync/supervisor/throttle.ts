import type { Clock } from '../../shared/concurrency';

/** Runs an action at most once an interval for each key: at once, or one last time when the interval is over. */
export class KeyedThrottle {
  private readonly lastRunMs = new Map<string, number>();
  /** How to call off the last runs that are still to come. */
  private readonly pending = new Map<string, () => void>();

  constructor(private readonly clock: Clock) {}

  throttleByKey(key: string, intervalMs: number, action: () => void): void {
    const run = () => {
      this.lastRunMs.set(key, this.clock.now());
      action();
    };
    const waitMs = (this.lastRunMs.get(key) ?? Number.NEGATIVE_INFINITY) + intervalMs - this.clock.now();
    if (waitMs <= 0) {
      run();
    } else if (!this.pending.has(key)) {
      const cancel = this.clock.after(waitMs, () => {
        this.pending.delete(key);
        run();
      });
      this.pending.set(key, cancel);
    }
  }

  /** Forgets everything, what is still to come included. */
  reset(): void {
    for (const cancel of this.pending.values()) cancel();
    this.pending.clear();
    this.lastRunMs.clear();
  }
}
