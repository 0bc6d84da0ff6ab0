type CounterReader = () => number;

const readers = new Map<string, CounterReader>();

/** Adds a number to every health beacon. A later reader of the same name replaces the earlier one. */
export function registerHealthCounter(name: string, reader: CounterReader): () => void {
  readers.set(name, reader);
  return () => {
    if (readers.get(name) === reader) readers.delete(name);
  };
}

/** The current counters, as whole numbers of at least 0; counters that fail are left out. */
export function collectHealthCounters(): Record<string, number> {
  const counters: Record<string, number> = {};
  for (const [name, reader] of readers) {
    const value = readSafely(reader);
    if (Number.isFinite(value) && value >= 0) counters[name] = Math.round(value);
  }
  return counters;
}

function readSafely(reader: CounterReader): number {
  try {
    return reader();
  } catch {
    return Number.NaN; // one broken counter must not block the others
  }
}
