import { Epoch } from '../../../shared/concurrency';
import { guardSession, useMainChatStore } from '../stores';
import { leaveText } from '../ui';
import { shownPath } from './paths';
import { beginTypingAhead, endTypingAhead, isOfTypedText } from './typedAhead';

declare const made: unique symbol;
/** Whether the user is still where they asked for something, and has gone on to nothing else. */
export type UserStays = (() => boolean) & { readonly [made]: true };

const CONTROL =
  'a, button, label, input, textarea, select, summary, [contenteditable], [role="button"], [role="option"], [role^="menuitem"]';

const userActions = new Epoch();
const textInputs = new Epoch();
let lastPressed: Element | null = null;

/** Whatever was awaited may no longer take the user along. */
export function noteUserAction(): void {
  userActions.raise();
  endTypingAhead();
}

/** An impatient second press of the same control is part of waiting, and so is a press that hits none. */
function notePress({ target }: Event): void {
  const control = target instanceof Element ? target.closest(CONTROL) : null;
  if (!control || control === lastPressed) return;
  lastPressed = control;
  noteUserAction();
}

function noteKey(event: KeyboardEvent): void {
  if (isOfTypedText(event)) return;
  if (event.key === 'Enter' || event.key === ' ') notePress(event);
  else if (event.key === 'Escape') noteUserAction();
  else if (/^(Tab|Arrow)/.test(event.key)) endTypingAhead();
}

function noteTextInput(): void {
  textInputs.raise();
  noteUserAction();
}

// Captured at the window, so that a press counts before its own handler asks for anything.
window.addEventListener('pointerdown', notePress, true);
window.addEventListener('keydown', noteKey, true);
// Letters typed outside a field do not count: they are meant for the chat that is about to open.
window.addEventListener('beforeinput', noteTextInput, true);
useMainChatStore.subscribe(({ selectionCount }, before) => {
  if (selectionCount <= before.selectionCount) return;
  leaveText();
  beginTypingAhead();
});

const shownPlace = () => `${shownPath()} ${useMainChatStore.getState().mainSelectedChatId}`;

/**
 * Call in the handler of a press or key, before the request. Only while the returned test is true may the response
 * open, close, select, focus or empty anything. Of several such requests, only the latest counts.
 */
export function whileUserStays(): UserStays {
  userActions.raise();
  beginTypingAhead();
  return whileHere(userActions.begin());
}

/** The same right after asking for a chat that will open: what is typed meanwhile belongs there, not to the text beside it. */
export function whileChatOpens(request: Promise<unknown>): UserStays {
  leaveText(request);
  return whileUserStays();
}

/** The same for what may be awaited beside other things, such as several files: only writing or leaving ends it. */
export function whileUserWaits(): UserStays {
  return whileHere(textInputs.begin());
}

function whileHere(isAwaited: () => boolean): UserStays {
  const inSession = guardSession();
  const place = shownPlace();
  return (() => isAwaited() && inSession() && shownPlace() === place) as UserStays;
}

/**
 * For the very handler of the press or key that asks for a navigation, and for one that must happen wherever the
 * user is. After an `await`, only the test from `whileUserStays` will do.
 */
export const always = (() => true) as UserStays;
