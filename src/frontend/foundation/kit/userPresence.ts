/** Whether the user can see this window: it is visible, and no other one has the focus. */
export const isUserHere = () => document.visibilityState === 'visible' && document.hasFocus();

/** Calls back whenever `isUserHere` may have changed. */
export function onUserPresence(listener: () => void): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  window.addEventListener('focus', listener, { signal });
  window.addEventListener('blur', listener, { signal });
  document.addEventListener('visibilitychange', listener, { signal });
  return () => listening.abort();
}
