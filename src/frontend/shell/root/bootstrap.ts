import { RestartingTimer, systemClock } from '../../../shared/concurrency';

/** The window counts as being resized until no event has come for this long. */
const RESIZE_SETTLE_MS = 200;
const RESIZING_ATTRIBUTE = 'data-window-resizing';

/** Removes what older builds kept about contacts in web storage. */
export function removeLegacyContactsEvents(): void {
  try {
    localStorage.removeItem('zulvo.contacts.localEvents');
  } catch {
    // nothing reads the key, and the next start tries again
  }
}

/** Marks the document while the window is resized, so that style sheets can hold their transitions. Returns its undo. */
export function trackWindowResizing(): () => void {
  const { documentElement } = document;
  const settle = () => documentElement.removeAttribute(RESIZING_ATTRIBUTE);
  const timer = new RestartingTimer(systemClock, RESIZE_SETTLE_MS, settle);
  const onResize = () => {
    documentElement.toggleAttribute(RESIZING_ATTRIBUTE, true);
    timer.restart();
  };
  window.addEventListener('resize', onResize);
  return () => {
    window.removeEventListener('resize', onResize);
    timer.cancel();
    settle();
  };
}
