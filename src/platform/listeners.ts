import type { Undo } from './shell';

/**
 * Named events with any number of listeners each, called in the order in which they came.
 * A listener that throws does not stop the others: its error surfaces as an uncaught one.
 */
export class Listeners<Events extends object> {
  private readonly byEvent = new Map<keyof Events, Set<(detail: never) => void>>();

  on<E extends keyof Events>(event: E, listener: (detail: Events[E]) => void): Undo {
    // Wrapped, so that a function added twice is called twice and removed one by one.
    const entry = (detail: Events[E]) => listener(detail);
    const listeners = this.byEvent.get(event) ?? new Set();
    this.byEvent.set(event, listeners.add(entry));
    return () => listeners.delete(entry);
  }

  emit<E extends keyof Events>(event: E, detail: Events[E]): void {
    for (const listener of [...(this.byEvent.get(event) ?? [])]) {
      try {
        (listener as (detail: Events[E]) => void)(detail);
      } catch (error) {
        queueMicrotask(() => {
          throw error;
        });
      }
    }
  }
}
