import { setImmediate } from 'node:timers';

/** How many events are delivered before other work can run. */
const BATCH_SIZE = 32;

/**
 * Delivers events one by one like the library: each in its own turn of the event loop, so that
 * promises settle in between.
 */
export class EventQueue {
  private readonly events: (() => void)[] = [];

  push(event: () => void): void {
    this.events.push(event);
    if (this.events.length === 1) this.deliver();
  }

  private deliver(): void {
    const batch = this.events.slice(0, BATCH_SIZE);
    const last = batch.pop();
    for (const event of batch) setImmediate(event);
    setImmediate(() => {
      last?.();
      this.events.splice(0, batch.length + 1);
      if (this.events.length > 0) this.deliver();
    });
  }
}
