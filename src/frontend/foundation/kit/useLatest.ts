import { type RefObject, useInsertionEffect, useRef } from 'react';

/** The value of the last committed render, for effects and callbacks that must not restart when it changes. */
export function useLatest<Value>(value: Value): Readonly<RefObject<Value>> {
  const latest = useRef(value);
  // Runs before every other effect, those of children included.
  useInsertionEffect(() => {
    latest.current = value;
  });
  return latest;
}
