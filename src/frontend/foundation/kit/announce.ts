import { useEffect } from 'react';
import { registerReset } from '../stores/resets';
import styles from './announce.module.css';

/** Enough for several announcements at once; each is read only when it is added. */
const MAX_KEPT = 5;

// It must be on the page before its first text. Dialogs hide the page around them from screen readers, but nothing
// with this attribute.
const region = document.createElement('div');
region.setAttribute('aria-live', 'polite');
region.className = styles.region ?? '';
document.body.append(region);
registerReset('account', clearAnnouncements);

/** Has a screen reader say what others see at a glance, once it has finished its current sentence. */
export function announce(text: string): void {
  const line = document.createElement('p');
  line.textContent = text;
  region.append(line);
  if (region.childElementCount > MAX_KEPT) region.firstElementChild?.remove();
}

/** Removes what a screen reader could still find on the page: messages and names, for example. */
export function clearAnnouncements(): void {
  region.replaceChildren();
}

/** Announces a text when it first appears and whenever it changes. */
export function useAnnouncement(text: string | null | undefined): void {
  useEffect(() => {
    if (text) announce(text);
  }, [text]);
}
