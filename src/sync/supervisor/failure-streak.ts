/** Failures in a row after which trouble counts as lasting, and the time after which it does anyway. */
const LASTING_ATTEMPTS = 5;
const LASTING_MS = 300_000;

export interface Streak {
  attempts: number;
  durationMs: number;
  /** True once for each run of failures. */
  shouldReport: boolean;
}

/** Counts passing failures, so that only lasting trouble is reported, and only once. */
export class FailureStreak {
  private attempts = 0;
  private startedMs = 0;
  private reported = false;

  get count(): number {
    return this.attempts;
  }

  fail(now: number): Streak {
    if (this.attempts === 0) this.startedMs = now;
    this.attempts += 1;
    const { attempts } = this;
    const durationMs = now - this.startedMs;
    const shouldReport = !this.reported && (attempts >= LASTING_ATTEMPTS || durationMs >= LASTING_MS);
    this.reported ||= shouldReport;
    return { attempts, durationMs, shouldReport };
  }

  reset(): void {
    this.attempts = 0;
    this.reported = false;
  }
}
