/** Joins callers that ask for the same thing while it is under way. */
export class SingleFlight<Key = string, Result = unknown> {
  private readonly flights = new Map<Key, Promise<Result>>();

  /** Starts the task, or returns the promise of the same key's task that has not settled yet. */
  run(key: Key, task: () => Promise<Result>): Promise<Result> {
    const known = this.flights.get(key);
    if (known) return known;
    const flight = (async () => task())().finally(() => {
      if (this.flights.get(key) === flight) this.flights.delete(key);
    });
    this.flights.set(key, flight);
    return flight;
  }

  has(key: Key): boolean {
    return this.flights.has(key);
  }

  /** Makes later callers start a new task; tasks under way still settle for the callers that joined them. */
  forget(): void {
    this.flights.clear();
  }
}
