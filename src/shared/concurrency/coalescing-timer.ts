import type { Clock } from './clock';

/** Turns a burst of calls into one: the callback runs a fixed time after the first call that finds none pending. */
export class CoalescingTimer {
  private cancelPending: (() => void) | null = null;

  constructor(
    private readonly clock: Clock,
    private readonly delayMs: number,
    private readonly callback: () => void,
  ) {}

  get isPending(): boolean {
    return this.cancelPending !== null;
  }

  schedule(): void {
    this.cancelPending ??= this.clock.after(this.delayMs, () => {
      this.cancelPending = null;
      this.callback();
    });
  }

  /** Runs a pending call now. */
  flush(): void {
    if (!this.cancelPending) return;
    this.cancel();
    this.callback();
  }

  cancel(): void {
    this.cancelPending?.();
    this.cancelPending = null;
  }
}
