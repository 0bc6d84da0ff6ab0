interface Waiting<Request> {
  request: Request;
  resolve: (outcome: void | Promise<void>) => void;
}

/** Runs one request at a time and lets only the newest of the others wait; the callers of those it replaces join it. */
export class TickSlot<Request> {
  private running = false;
  private pending: Waiting<Request> | null = null;

  constructor(
    private readonly work: (request: Request) => Promise<void>,
    /** Whether a request that has waited is still wanted. */
    private readonly isWanted: (request: Request) => boolean,
  ) {}

  run(request: Request): Promise<void> {
    if (!this.running) return this.runNow(request);
    const replaced = this.pending;
    const outcome = new Promise<void>((resolve) => {
      this.pending = { request, resolve };
    });
    replaced?.resolve(outcome);
    return outcome;
  }

  private async runNow(request: Request): Promise<void> {
    this.running = true;
    try {
      await this.work(request);
    } finally {
      this.running = false;
      const next = this.pending;
      this.pending = null;
      next?.resolve(this.isWanted(next.request) ? this.runNow(next.request) : undefined);
    }
  }
}
