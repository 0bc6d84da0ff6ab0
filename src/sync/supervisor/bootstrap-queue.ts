/**
 * Runs one thing again and again as it is asked for: at most one run is under way and one more waits, with all the
 * reasons that came up meanwhile.
 */
export class BootstrapQueue {
  private reasons = new Set<string>();
  private running: Promise<void> | null = null;

  constructor(private readonly run: (reasons: string) => Promise<void>) {}

  /** The runs under way and waiting; null when there are none. */
  get inFlight(): Promise<void> | null {
    return this.running;
  }

  /** Resolves when a run that began after the call has ended; fails with the first run that fails. */
  request(reason: string): Promise<void> {
    this.reasons.add(reason);
    this.running ??= this.drain();
    return this.running;
  }

  /**
   * Drops what waits, and lets the next request start a run of its own; the runner itself ends one under way.
   */
  forget(): void {
    this.reasons = new Set();
    this.running = null;
  }

  private async drain(): Promise<void> {
    const { reasons } = this; // a later session has reasons of its own
    try {
      while (reasons.size > 0 && reasons === this.reasons) {
        const text = [...reasons].sort().join(',');
        reasons.clear();
        await this.run(text);
      }
    } finally {
      if (reasons === this.reasons) this.running = null; // at once, so that a request made from now on gets its run
    }
  }
}
