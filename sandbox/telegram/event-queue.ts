import { setImmediate } from 'node:timers';

/** Events delivered before other work gets its turn. */
const batchSize = 32;

/** Delivers one event after another as the library does: each in a turn of its own, so that promises settle between two. */
export class EventQueue {
  private readonly events: (() => void)[] = [];

  push(event: () => void): void {
    this.events.push(event);
    if (this.events.length === 1) this.deliver();
  }

  private deliver(): void {
    const batch = this.events.slice(0, batchSize);
    const last = batch.pop();
    for (const event of batch) setImmediate(event);
    setImmediate(() => {
      last?.();
      this.events.splice(0, batch.length + 1);
      if (this.events.length > 0) this.deliver();
    });
  }
}
