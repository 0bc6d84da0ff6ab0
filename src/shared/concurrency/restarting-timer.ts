import type { Clock } from './clock';

/** Turns a burst of calls into one: the callback runs once the calls of `restart` have paused for the delay. */
export class RestartingTimer {
  private cancelPending: (() => void) | null = null;

  constructor(
    private readonly clock: Clock,
    private readonly delayMs: number,
    private readonly callback: () => void,
  ) {}

  readonly restart = (): void => {
    this.cancel();
    this.cancelPending = this.clock.after(this.delayMs, () => this.callback());
  };

  readonly cancel = (): void => {
    this.cancelPending?.();
    this.cancelPending = null;
  };
}
