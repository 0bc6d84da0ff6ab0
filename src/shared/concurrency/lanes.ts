/** Runs tasks of one key one after another, in the order of the calls, and tasks of different keys side by side. */
export class KeyedLanes<Key = string> {
  private readonly tails = new Map<Key, Promise<unknown>>();

  /** Runs the task when every earlier one of its key has settled, whatever their outcome. */
  run<T>(key: Key, task: () => T | Promise<T>): Promise<T> {
    const previous = this.tails.get(key) ?? Promise.resolve();
    const result = previous.then(task, task);
    const tail = result.catch(() => {}); // the caller handles the failure; the lane only needs to know that it ended
    this.tails.set(key, tail);
    void tail.then(() => {
      if (this.tails.get(key) === tail) this.tails.delete(key);
    });
    return result;
  }

  /** Resolves when the key's lane is empty; without a key, when all are. */
  async idle(key?: Key): Promise<void> {
    const tails = () =>
      key === undefined ? [...this.tails.values()] : [this.tails.get(key)].filter(Boolean);
    while (tails().length > 0) await Promise.all(tails());
  }
}

/** One lane without keys. */
export class SerialLane {
  private readonly lanes = new KeyedLanes<0>();

  run<T>(task: () => T | Promise<T>): Promise<T> {
    return this.lanes.run(0, task);
  }

  idle(): Promise<void> {
    return this.lanes.idle();
  }
}
