import { isTyping, openDialog, TEXT_FIELD } from './keyStops';
import { findReturnPath, POP_UP, returnFocus, returnPathOf } from './returnPath';

/*
 * Whatever the mouse presses, the next letter belongs to the text that the user was writing. Whoever moves by keyboard
 * stays at the control.
 */

/** The text field in which somebody is writing, also after a press has moved the focus elsewhere. */
let written: HTMLElement | null = null;

/** Whether the last press found somebody writing, who may type on without looking. */
let isTypedOn = false;

/** What has been pressed without getting the focus, until the click has been handled. */
let pressed: HTMLElement | null = null;

/** What has been pressed beside the text and leads away from it. */
let leading: HTMLElement | null = null;

/** The last key that may have led somewhere, or 'press'. What gets the focus after a typed letter was asked for before. */
let lastInput = '';
const SHIFT_KEYS = /^(Shift|AltGraph|CapsLock|Dead)$/;

/** Enter only sends a message or begins a line where several can be written. */
const isWriting = (event: KeyboardEvent) =>
  isTyping(event) ||
  SHIFT_KEYS.test(event.key) ||
  (event.key === 'Enter' && document.activeElement!.matches('textarea, [contenteditable="true"]'));

window.addEventListener(
  'pointerdown',
  ({ target }) => {
    lastInput = 'press';
    isTypedOn = textInUse() !== null;
    leading = null;
    const field = document.activeElement as HTMLElement;
    // The browser takes the focus from a text field when a disabled control is pressed, as by the second press of a
    // double click on "Post".
    if (field.matches(TEXT_FIELD) && (target as Element).closest(':disabled'))
      setTimeout(() => returnFocus([field]));
  },
  true,
);
window.addEventListener(
  'keydown',
  (event) => {
    const { key } = event;
    if (!isWriting(event)) lastInput = key;
    if (isTyping(event)) leading?.focus({ preventScroll: true, focusVisible: false });
    const focused = document.activeElement as HTMLElement;
    const isInText = focused.matches(TEXT_FIELD);
    if (isInText && isTyping(event)) written = focused;
    if (!/^(Tab|Enter|Arrow)/.test(key)) return;
    isTypedOn = false;
    if (!isInText) written = null;
  },
  true,
);
document.addEventListener('focusin', ({ target }) => {
  const control = target as HTMLElement;
  leading = null;
  // The browser keeps presses on a video's own controls from the page.
  if (control.matches('video:active')) lastInput = 'press';
  if (control.matches(TEXT_FIELD)) written = control;
  else if (lastInput !== 'press') written = null;
});

/** The text that gets the focus once the layer around a field has closed, if any. */
function textBehind(field: HTMLElement): HTMLElement | null {
  const dialog = field.closest('[aria-modal="true"]');
  const [next] = dialog ? returnPathOf(dialog) : field.closest(POP_UP) ? findReturnPath() : [];
  return next?.matches(TEXT_FIELD) ? next : null;
}

/** The text field to which the next letter belongs, if any. */
export function textInUse(): HTMLElement | null {
  // A closed layer returns the focus a moment later, on a busy machine after the next letter.
  if (written?.isConnected === false) written = textBehind(written);
  const isInSight = written?.isConnected && !written.closest('[inert]');
  // The pop-overs of a dialog are outside it.
  const isOnTop = written?.closest(POP_UP) || (openDialog()?.contains(written) ?? true);
  return isInSight && isOnTop ? written : null;
}

/** Whether what opens now may get letters that are meant for a text. Their spaces must press nothing. */
export const mayBeTypedOn = () => isTypedOn;

const PRESSABLE = 'button, summary, label, a[href], [role="button"]';
const RIGHT_BUTTON = 2;
const SLIP_PX = 20;

/** Where the mouse was last pressed. */
let pressedAt = { clientX: 0, clientY: 0 };

/** Whether a drag ends where it began: the hand has slipped during a click. */
export const isSlip = ({ clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>): boolean =>
  Math.hypot(clientX - pressedAt.clientX, clientY - pressedAt.clientY) < SLIP_PX;

// Not captured, since tabs act on this event only if its default is not prevented. That would also prevent a drag.
window.addEventListener('mousedown', (event) => {
  pressedAt = event;
  const target = event.target as Element;
  const isWriting = document.activeElement!.matches(TEXT_FIELD) && !target.closest(TEXT_FIELD);
  if (!isWriting || event.defaultPrevented) return;
  const control = target.closest<HTMLElement>(PRESSABLE);
  if (event.button !== RIGHT_BUTTON && (!control || target.closest('[draggable="true"]'))) return;
  event.preventDefault();
  pressed = control;
});
window.addEventListener('mouseup', () => setTimeout(() => (pressed = null)), true);

/**
 * For a press that leads away from the text: unless that gets the focus again, or what was asked for is refused, the next
 * letter is not meant for it.
 */
export function leaveText(request?: Promise<unknown>): void {
  written = null;
  if (pressed) leading = pressed;
  const control = leading;
  request?.catch(() => {
    if (leading === control) leading = null;
  });
}

window.addEventListener(
  'dragend',
  (event) => {
    if (!isSlip(event)) textInUse()?.focus({ preventScroll: true });
  },
  true,
);

/** Menus and lists of choices lead letters on by themselves, since they have to close for it. */
const OWN_KEYS = `${TEXT_FIELD}, [role="menu"], [role="listbox"]`;

// A press may have moved the focus all the same: to a slider, an option, a pop-over, or away from all controls.
window.addEventListener(
  'keydown',
  (event) => {
    const text = isTyping(event) && !document.activeElement!.closest(OWN_KEYS) && textInUse();
    if (!text) return;
    event.stopPropagation(); // a space would press the control
    // The browser types the letter into what has the focus after this event.
    text.focus({ preventScroll: true });
  },
  true,
);

// What opens in front of a dialog may focus its own field at once. The dialog then takes the focus back for a moment and
// selects the whole text, which the next letter would replace.
window.addEventListener(
  'focusout',
  ({ target: field }) => {
    if (!(field instanceof HTMLInputElement) || field.selectionStart === null) return;
    const { selectionStart, selectionEnd, selectionDirection } = field;
    const keepSelection = () => {
      if (document.activeElement === field)
        field.setSelectionRange(selectionStart, selectionEnd, selectionDirection ?? undefined);
    };
    window.addEventListener('focusout', keepSelection, { once: true });
  },
  true,
);

/** What a video tells of presses on its own controls. */
const VIDEO_EVENTS = ['play', 'pause', 'seeked', 'volumechange', 'ratechange', 'fullscreenchange'];

/** While one of them has the focus, the page hears no key. Whoever has reached it by Tab stays there. */
function leaveVideoControls({ target }: Event): void {
  const video = target as HTMLElement;
  if (video !== document.activeElement || lastInput === 'Tab' || document.fullscreenElement) return;
  (textInUse() ?? video).focus({ preventScroll: true });
}
for (const type of VIDEO_EVENTS) window.addEventListener(type, leaveVideoControls, true);
