interface Waiting<Request> {
  request: Request;
  resolve: (outcome: void | Promise<void>) => void;
}

/** Runs one request at a time and lets only the newest of the others wait; those it replaces end at once. */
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
    this.pending?.resolve();
    return new Promise((resolve) => {
      this.pending = { request, resolve };
    });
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
