import { Epoch } from '../../../shared/concurrency';
import { guardSession, useMainChatStore } from '../stores';
import { LIST_ROW, TEXT_FIELD } from '../ui';
import { shownPath } from './paths';

declare const made: unique symbol;
/** Whether the user is still where they asked for something, and has gone on to nothing else. */
export type UserStays = (() => boolean) & { readonly [made]: true };

const CONTROL =
  'a, button, label, input, textarea, select, summary, [contenteditable], [role="button"], [role="option"], [role^="menuitem"]';

const userActions = new Epoch();
const textInputs = new Epoch();
let lastPressed: Element | null = null;

/**
 * What has been typed, where no field could take it, since the user chose something that may open a chat; null if
 * they have chosen nothing, or gone on to something else.
 */
let typedAhead: string | null = null;

/** Whether a text is being typed that no field takes and that is meant for no chat. It presses no row of a list. */
let isTextLost = false;

/** Whatever was awaited may no longer take the user along. */
export function noteUserAction(): void {
  userActions.raise();
  typedAhead = null;
  isTextLost = false;
}

/** An impatient second press of the same control is part of waiting, and so is a press that hits none. */
function notePress({ target }: Event): void {
  const control = target instanceof Element ? target.closest(CONTROL) : null;
  if (!control || control === lastPressed) return;
  lastPressed = control;
  noteUserAction();
}

const isLostPress = ({ key, target }: KeyboardEvent) =>
  isTextLost && (key === ' ' || key === 'Enter') && target instanceof Element && target.matches(LIST_ROW);

function noteKey(event: KeyboardEvent): void {
  if (isLostPress(event)) return;
  if (event.key === 'Enter' || (event.key === ' ' && !typedAhead)) notePress(event);
  else if (event.key === 'Escape') noteUserAction();
  else if (/^(Tab|Arrow)/.test(event.key)) {
    typedAhead = null;
    isTextLost = false;
  }
}

function noteTextInput(): void {
  textInputs.raise();
  noteUserAction();
}

function keepTypedAhead(event: KeyboardEvent): void {
  const { key, ctrlKey, metaKey, altKey } = event;
  const isUsed = event.defaultPrevented || document.activeElement?.matches(TEXT_FIELD);
  if (isUsed || ctrlKey || metaKey || altKey) return;
  if (typedAhead === null) {
    if (isLostPress(event)) event.preventDefault();
    isTextLost ||= key.length === 1 && key !== ' ';
  } else if (key === 'Backspace') typedAhead = typedAhead.slice(0, -1);
  else if (key.length === 1 && (typedAhead || key !== ' ')) {
    typedAhead += key;
    event.preventDefault(); // a space would press the focused control
  }
}

/** Whether the user is typing although no field takes the text. */
export const isTypingNowhere = () => isTextLost || Boolean(typedAhead);

/** Returns the text that was typed for a chat before it was open, only once. */
export function takeTypedAhead(): string {
  const text = typedAhead ?? '';
  if (text) typedAhead = '';
  return text;
}

// Captured at the window, so that a press counts before its own handler asks for anything.
window.addEventListener('pointerdown', notePress, true);
window.addEventListener('keydown', noteKey, true);
// Letters typed outside a field do not count: they are meant for the chat that is about to open.
window.addEventListener('beforeinput', noteTextInput, true);
// Not captured, since a conversation leads letters to its own field.
window.addEventListener('keydown', keepTypedAhead);
useMainChatStore.subscribe(({ selectionCount }, before) => {
  if (selectionCount > before.selectionCount) typedAhead ??= '';
});

const shownPlace = () => `${shownPath()} ${useMainChatStore.getState().mainSelectedChatId}`;

/**
 * Call in the handler of a press or key, before the request. Only while the returned test is true may the response
 * open, close, select, focus or empty anything. Of several such requests, only the latest counts.
 */
export function whileUserStays(): UserStays {
  userActions.raise();
  typedAhead ??= '';
  return whileHere(userActions.begin());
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
