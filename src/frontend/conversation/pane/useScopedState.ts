import { useCallback, useState } from 'react';

/**
 * State that belongs to one chat or topic. It is reset in the same render in which `scope` changes, and
 * setters from a previous scope do nothing.
 */
export function useScopedState<Value>(
  scope: string | number,
  initial: Value,
): [Value, (value: Value) => void] {
  const [held, setHeld] = useState({ scope, value: initial });
  if (held.scope !== scope) setHeld({ scope, value: initial });
  const setValue = useCallback(
    (value: Value) =>
      setHeld((last) => (last.scope === scope && last.value !== value ? { scope, value } : last)),
    [scope],
  );
  return [held.scope === scope ? held.value : initial, setValue];
}
