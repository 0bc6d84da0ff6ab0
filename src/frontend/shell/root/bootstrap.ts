import { RestartingTimer, systemClock } from '../../../shared/concurrency';

/** A resize counts as finished after this long without a further event. */
const RESIZE_SETTLE_MS = 200;
/** The first chats are shown well before. */
const START_MS = 5_000;
const RESIZING_ATTRIBUTE = 'data-window-resizing';

/** Removes contact data that older versions kept in web storage. */
export function removeLegacyContactsEvents(): void {
  try {
    localStorage.removeItem('zulvo.contacts.localEvents');
  } catch {
    // nothing reads the key, and the next start tries again
  }
}

/** Connects to a server that the start will wait for, while the page still draws and reads what it has to tell it. */
export function connectAhead(address: string): void {
  const link = document.createElement('link');
  document.head.append(Object.assign(link, { rel: 'preconnect', href: address, crossOrigin: 'anonymous' }));
}

/** Marks the document while the window is being resized, to hold transitions. Returns a function to stop. */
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
 * Loads all subsets of the upright typeface once the program has started. Otherwise the browser loads a subset
 * when its first letter is shown and then lays out all text again, which drops a frame while scrolling through
 * names.
 */
export function loadTypefacesLater(): void {
  const load = () => {
    for (const face of document.fonts) {
      if (face.style === 'normal') face.load().catch(() => {}); // falls back to the system's typeface
    }
  };
  // A page that starts is often idle, while it waits for the main process.
  setTimeout(() => requestIdleCallback(load), START_MS);
}
