import { keyStops, openDialog } from '../focus/keyStops';

/*
 * Notices are outside the open dialog, whose focus trap would keep the keyboard from their buttons. Here Tab
 * leads from the dialog's last control through the notices back to its first.
 */

const NOTICE = '[data-notice]';
const isInNotice = (target: EventTarget | null) =>
  target instanceof Element && target.closest(NOTICE) !== null;

// Dialogs and pop-overs listen on the document for the focus leaving them. Entering a notice must not count.
document.documentElement.addEventListener('focusin', (event) => {
  if (isInNotice(event.target)) event.stopPropagation();
});
document.documentElement.addEventListener('focusout', (event) => {
  if (isInNotice(event.relatedTarget)) event.stopPropagation();
});

document.addEventListener(
  'keydown',
  (event) => {
    const dialog = openDialog();
    if (event.key !== 'Tab' || !dialog) return;
    const stops = [dialog, ...document.querySelectorAll(NOTICE)].flatMap(keyStops);
    const from = stops.indexOf(document.activeElement as HTMLElement);
    const next = stops.at((from + (event.shiftKey ? -1 : 1)) % stops.length);
    if (from < 0 || !next || !(isInNotice(stops[from]!) || isInNotice(next))) return;
    event.preventDefault();
    next.focus();
  },
  true,
);
