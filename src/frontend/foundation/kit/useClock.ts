import { useSyncExternalStore } from 'react';
import { MINUTE_MS } from '../../../shared/time-units';

const listeners = new Set<() => void>();
let timer: ReturnType<typeof setTimeout> | undefined;

/** Goes off at each full minute, so also at midnight. */
function tick(): void {
  clearTimeout(timer);
  timer = setTimeout(tick, MINUTE_MS - (Date.now() % MINUTE_MS));
  for (const listener of [...listeners]) listener();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  if (listeners.size === 1) {
    timer = setTimeout(tick, MINUTE_MS - (Date.now() % MINUTE_MS));
    // A computer that wakes up is late with its timers.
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

/** What `read` makes of the present time. Draws again only when a minute has changed that. */
export function useClock<Value extends string | number>(read: () => Value): Value {
  return useSyncExternalStore(subscribe, read);
}

const startOfToday = () => new Date().setHours(0, 0, 0, 0);

/** The start of the present day in milliseconds, for what names a date as seen from today. */
export const useToday = (): number => useClock(startOfToday);
