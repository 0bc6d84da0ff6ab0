import { isTyping, TEXT_FIELD } from './keyStops';

/** The longest time between two keys of somebody who has not noticed yet that the field is gone. */
const TYPING_PAUSE_MS = 1000;

const DIALOG = '[role="dialog"], [role="alertdialog"]';
/** Pressed on the way to a letter. */
const NEUTRAL_KEYS = new Set(['Shift', 'AltGraph', 'CapsLock', 'Dead']);

/** A message may go on in the field that replaces its own, as when its chat moves. */
const MESSAGE_FIELD = '[contenteditable="true"]';

/** What a text must not leave by itself: its dialog, or else the fields of one line and of plain text. */
function scopeOf(field: Element): Element | 'plain fields' | null {
  return field.closest(DIALOG) ?? (field.matches(MESSAGE_FIELD) ? null : 'plain fields');
}

/**
 * Ignores what is typed on after a dialog or a search bar has closed by itself, or its field was disabled, in the middle
 * of a sentence: the rest would go to the message field of the open chat, where Enter sends it, or press a button.
 * Returns a function that stops it.
 */
export function guardVanishedField(): () => void {
  /** The field in which the user was typing last, with the last key. */
  let written: { field: Element; scope: ReturnType<typeof scopeOf>; key: KeyboardEvent } | null = null;
  let typedAt = Number.NEGATIVE_INFINITY;

  function onKeyDown(event: KeyboardEvent): void {
    const { key, timeStamp, target } = event;
    if (NEUTRAL_KEYS.has(key)) return;
    const field = target instanceof Element ? target.closest(TEXT_FIELD) : null;
    const hasVanished =
      written !== null &&
      !written.key.defaultPrevented && // or else the key itself may have closed the dialog, as by sending a caption
      (!written.field.isConnected || written.field.matches(':disabled')) &&
      !(field && scopeOf(field) === written.scope) &&
      timeStamp - typedAt < TYPING_PAUSE_MS;
    typedAt = timeStamp;
    if (hasVanished && (isTyping(event) || key === 'Enter')) {
      event.preventDefault();
      event.stopImmediatePropagation();
      return;
    }
    // Any other key may have closed the dialog on purpose, as Enter does in a field of one line.
    const isText = isTyping(event) || (key === 'Enter' && field?.matches('input') === false);
    const scope = isText && field && scopeOf(field);
    written = scope ? { field, scope, key: event } : null;
  }

  const listeners = new AbortController();
  const options = { capture: true, signal: listeners.signal };
  window.addEventListener('keydown', onKeyDown, options);
  const forget = () => {
    written = null;
  };
  window.addEventListener('pointerdown', forget, options);
  return () => listeners.abort();
}
