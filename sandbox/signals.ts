/** A repeated event that can be awaited. */
export interface Signal {
  tell(): void;
  /** Resolves at the next `tell`. */
  next(): Promise<void>;
}

export function createSignal(): Signal {
  const waiting = new Set<() => void>();
  return {
    tell() {
      const everybody = [...waiting];
      waiting.clear();
      for (const wake of everybody) wake();
    },
    next: () => new Promise((resolve) => waiting.add(resolve)),
  };
}

/** Blocks its waiters until it is opened once. */
export interface Gate {
  opened: Promise<void>;
  open(): void;
}

export function createGate(): Gate {
  const signal = createSignal();
  return { opened: signal.next(), open: signal.tell };
}
