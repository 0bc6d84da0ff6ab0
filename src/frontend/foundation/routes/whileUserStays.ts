import { Epoch } from '../../../shared/concurrency';
import { guardSession, useMainChatStore } from '../stores';
import { shownPath } from './paths';

declare const made: unique symbol;
/** Whether the user is still where they asked for something, and has gone on to nothing else. */
export type UserStays = (() => boolean) & { readonly [made]: true };

const CONTROL =
  'a, button, label, input, textarea, select, summary, [contenteditable], [role="button"], [role="option"], [role^="menuitem"]';

const userActions = new Epoch();
let lastPressed: Element | null = null;

/** An impatient second press of the same control is part of waiting, and so is a press that hits none. */
function notePress({ target }: Event): void {
  const control = target instanceof Element ? target.closest(CONTROL) : null;
  if (!control || control === lastPressed) return;
  lastPressed = control;
  userActions.raise();
}

function noteKey(event: KeyboardEvent): void {
  if (event.key === 'Enter' || event.key === ' ') notePress(event);
  else if (event.key === 'Escape') userActions.raise();
}

// Captured at the window, so that a press counts before its own handler asks for anything.
window.addEventListener('pointerdown', notePress, true);
window.addEventListener('keydown', noteKey, true);
// Letters typed outside a field do not count: they are meant for the chat that is about to open.
window.addEventListener('beforeinput', () => userActions.raise(), true);

const shownPlace = () => `${shownPath()} ${useMainChatStore.getState().mainSelectedChatId}`;

/**
 * Call in the handler of a press or key, before the request. Only while the returned test is true may the response
 * open, close, select, focus or empty anything. Of several such requests, only the latest counts.
 */
export function whileUserStays(): UserStays {
  userActions.raise();
  const isWaiting = userActions.begin();
  const inSession = guardSession();
  const place = shownPlace();
  return (() => isWaiting() && inSession() && shownPlace() === place) as UserStays;
}

/**
 * For the very handler of the press or key that asks for a navigation, and for one that must happen wherever the
 * user is. After an `await`, only the test from `whileUserStays` will do.
 */
export const always = (() => true) as UserStays;
