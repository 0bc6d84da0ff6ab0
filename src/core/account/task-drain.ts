import { type Clock, systemClock } from '../../shared/concurrency';
import { identityPendingError } from './lifecycle';

/** How long a drain waits for tracked tasks when it may give up on them. */
const DEFAULT_DRAIN_TIMEOUT_MS = 5_000;

type Stop = () => unknown;

export interface DrainOptions {
  /** Wait for every tracked task, however long it takes. */
  requireFullDrain?: boolean;
  /** The longest wait for tracked tasks otherwise; negative counts as 0. */
  timeoutMs?: number;
  /** Names of stoppers that are not called. */
  excludeStoppers?: string[];
}

interface Drain {
  /** Settles when every stopper has. */
  stopped: Promise<unknown>;
  /** Settles when the stoppers and all tracked tasks have. */
  emptied: Promise<void>;
}

/** Knows the background work of the account's session, and stops and awaits it when the session ends. */
export class TaskDrainController {
  private controller: AbortController | null = null;
  private readonly stoppers = new Map<string, Stop>();
  private readonly tasks = new Set<Promise<unknown>>();
  /** The drain in progress. */
  private drain: Drain | null = null;

  constructor(private readonly clock: Clock = systemClock) {}

  /**
   * Names a service that every drain stops; the returned function removes it, unless the name was registered
   * again meanwhile.
   */
  registerStopper(name: string, stop: Stop): () => void {
    this.stoppers.set(name, stop);
    return () => {
      if (this.stoppers.get(name) === stop) this.stoppers.delete(name);
    };
  }

  /** Opens a session's work; fails while an earlier session is still being drained. */
  start(): AbortSignal {
    if (this.drain) throw identityPendingError();
    if (!this.controller || this.controller.signal.aborted) this.controller = new AbortController();
    return this.controller.signal;
  }

  getSignal(): AbortSignal | null {
    return this.controller?.signal ?? null;
  }

  /** Lets drains wait for the task; the caller keeps its result and its failure. */
  track<T>(task: Promise<T>): Promise<T> {
    this.tasks.add(task);
    const forget = () => this.tasks.delete(task);
    task.then(forget, forget);
    return task;
  }

  async waitForDrain(): Promise<void> {
    await this.drain?.emptied;
  }

  /**
   * Aborts the session's work, stops every named service and waits for tracked tasks. Resolves to false when
   * the time-out came first. A caller that joins a drain in progress shares its work and keeps its own time-out,
   * so that quitting never waits for ever on a sign-out.
   */
  async stopAndDrain(options: DrainOptions = {}): Promise<boolean> {
    const joined = this.drain;
    const drain = joined ?? this.begin(new Set(options.excludeStoppers));
    if (options.requireFullDrain === true) {
      await drain.emptied;
      return true;
    }
    if (!joined) await drain.stopped; // the time-out of the caller who began it is for the tasks alone
    const emptied = await this.waitFor(
      drain.emptied,
      Math.max(0, options.timeoutMs ?? DEFAULT_DRAIN_TIMEOUT_MS),
    );
    if (!emptied && !joined) this.forget(drain); // given up: the tasks go on, but a new drain may begin
    return emptied;
  }

  private begin(excluded: Set<string>): Drain {
    this.controller?.abort();
    this.controller = null;
    const stops = [...this.stoppers].filter(([name]) => !excluded.has(name)).map(([, stop]) => stop);
    const stopped = Promise.allSettled(stops.map(async (stop) => stop())); // a stopper's failure never fails a drain
    const emptied = stopped.then(async () => {
      while (this.tasks.size > 0) await Promise.allSettled([...this.tasks]);
      this.forget(drain);
    });
    const drain: Drain = { stopped, emptied };
    this.drain = drain;
    return drain;
  }

  private forget(drain: Drain): void {
    if (this.drain === drain) this.drain = null;
  }

  private waitFor(emptied: Promise<void>, timeoutMs: number): Promise<boolean> {
    return new Promise((resolve) => {
      const cancel = this.clock.after(timeoutMs, () => resolve(false));
      void emptied.then(() => {
        cancel();
        resolve(true);
      });
    });
  }
}
