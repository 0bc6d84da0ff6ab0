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

/**
 * Loads every script of the upright typeface once the page is idle. Left to itself, the browser loads one when its first
 * letter shows and then lays out all text anew, which costs a frame in the middle of scrolling through names.
 */
export function loadTypefacesWhenIdle(): void {
  requestIdleCallback(() => {
    for (const face of document.fonts) {
      if (face.style === 'normal') face.load().catch(() => {}); // the system's typeface stands in
    }
  });
}
