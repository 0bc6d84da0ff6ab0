/*
 * Re-renders the calling component when the browser's connection events change `navigator.onLine`.
 */
import { useSyncExternalStore } from 'react';

/**
 * Defined outside the hook, because a new function on each render would make React resubscribe.
 */
function subscribe(onChange: () => void): () => void {
  window.addEventListener('online', onChange);
  window.addEventListener('offline', onChange);
  return () => {
    window.removeEventListener('online', onChange);
    window.removeEventListener('offline', onChange);
  };
}

export function usePageOnline(): boolean {
  return useSyncExternalStore(subscribe, () => navigator.onLine);
}
