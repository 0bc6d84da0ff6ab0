import { useSyncExternalStore } from 'react';
import { MINUTE_MS } from '../../../shared/time-units';

const listeners = new Set<() => void>();
let timer: ReturnType<typeof setTimeout> | undefined;

/** Fires at each full minute, and so also at midnight. */
function tick(): void {
  clearTimeout(timer);
  timer = setTimeout(tick, MINUTE_MS - (Date.now() % MINUTE_MS));
  for (const listener of [...listeners]) listener();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  if (listeners.size === 1) {
    timer = setTimeout(tick, MINUTE_MS - (Date.now() % MINUTE_MS));
    // Timers fire late after the computer wakes up.
    window.addEventListener('focus', tick);
    document.addEventListener('visibilitychange', tick);
  }
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    clearTimeout(timer);
    window.removeEventListener('focus', tick);
    document.removeEventListener('visibilitychange', tick);
  };
}

/** The result of `read` for the current time. Re-renders only when a new minute has changed it. */
export function useClock<Value extends string | number>(read: () => Value): Value {
  return useSyncExternalStore(subscribe, read);
}
