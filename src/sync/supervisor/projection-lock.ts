import type { AccountLifecycle } from '../../core/account';
import { type Clock, failAfter, SerialLane } from '../../shared/concurrency';

/** Lets one piece of work at a time change the workspaces, in the order of the calls, and only while the account is active. */
export class ProjectionLock {
  private readonly lane = new SerialLane();

  constructor(
    private readonly accountLifecycle: AccountLifecycle,
    private readonly clock: Clock,
  ) {}

  async run<T>(work: () => T | Promise<T>): Promise<T> {
    this.accountLifecycle.assertActive();
    return this.lane.run(async () => {
      this.accountLifecycle.assertActive();
      const result = await work();
      this.accountLifecycle.assertActive();
      return result;
    });
  }

  /** Waits until all work is done, or for at most `timeoutMs` when given. */
  async drain(timeoutMs?: number): Promise<void> {
    if (timeoutMs === undefined) return this.lane.idle();
    const text = `[sync] projection drain timed out after ${timeoutMs}ms; continuing teardown`;
    await failAfter(this.clock, timeoutMs, this.lane.idle(), () => new Error(text)).catch((error) =>
      console.warn(error.message),
    );
  }
}
