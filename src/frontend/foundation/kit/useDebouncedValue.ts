import { useEffect, useState } from 'react';

const DEFAULT_DELAY_MS = 160;

/** The value once it has stayed unchanged for the delay; the first value is returned at once. */
export function useDebouncedValue<Value>(value: Value, delayMs = DEFAULT_DELAY_MS): Value {
  const [settled, setSettled] = useState(() => value);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(() => value), delayMs);
    return () => clearTimeout(timer);
  }, [value, delayMs]);
  return settled;
}
