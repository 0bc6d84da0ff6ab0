import { type RefObject, useInsertionEffect, useRef } from 'react';

/**
 * The value of the last committed render, for effects and callbacks that must not restart when it changes.
 */
export function useLatest<Value>(value: Value): Readonly<RefObject<Value>> {
  const latest = useRef(value);
  // Insertion effects run before all other effects, including those of children.
  useInsertionEffect(() => {
    latest.current = value;
  });
  return latest;
}
