import { keyStops, TEXT_FIELD } from './keyStops';

/** Menus and pop-overs close once they have opened something, so the focus can't return into them. */
const POP_UP = '[data-radix-popper-content-wrapper]';

let lastOutsidePopUps: HTMLElement | null = null;
document.addEventListener('focusin', ({ target }) => {
  if (target instanceof HTMLElement && !target.closest(POP_UP)) lastOutsidePopUps = target;
});

/** Whether the user last chose a control by keyboard, not with the mouse. Escape chooses none. */
let isByKeyboard = false;
window.addEventListener('pointerdown', () => (isByKeyboard = false), true);
window.addEventListener('keydown', ({ key }) => (isByKeyboard ||= /^(Tab|Enter|Arrow)/.test(key)), true);

/** For each layer, the elements that may get the focus after it closes, the best first. */
const returnPaths = new WeakMap<Element, readonly HTMLElement[]>();

export function setReturnPath(layer: Element, path: readonly HTMLElement[]): void {
  returnPaths.set(layer, path);
}

/**
 * Finds the elements that may get the focus after a layer that opens now: the focused element, its neighbours
 * in the same part of the page in case it is removed, and the same for the surrounding layer.
 */
export function findReturnPath(): readonly HTMLElement[] {
  if (!lastOutsidePopUps) return [];
  const layer = lastOutsidePopUps.closest('[aria-modal="true"]');
  const container = lastOutsidePopUps.closest('[aria-modal="true"], main') ?? document.body;
  const neighbours = neighboursOf(lastOutsidePopUps, container);
  return [lastOutsidePopUps, ...neighbours, ...((layer && returnPaths.get(layer)) ?? [])];
}

/** The elements that the keyboard would reach from here: first those after it, then those before it, nearest first. */
function neighboursOf(element: HTMLElement, container: Element): HTMLElement[] {
  const stops = keyStops(container).filter((stop) => stop !== element);
  const follows = (stop: HTMLElement) =>
    (element.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
  return [...stops.filter(follows), ...stops.filter((stop) => !follows(stop)).reverse()];
}

/** Focuses the first of the elements that can have the focus. Only who works by keyboard sees its ring. */
export function focusFirst(path: readonly HTMLElement[]): void {
  for (const element of path) {
    element.focus({ preventScroll: true, focusVisible: isByKeyboard || element.matches(TEXT_FIELD) });
    // A list passes the focus on to one of its rows.
    if (element.contains(document.activeElement)) return;
  }
}

/** Restores the focus, unless something else has taken it meanwhile. */
export function returnFocus(path: readonly HTMLElement[] = findReturnPath()): void {
  if (isFocusLost()) focusFirst(path);
}

/** The `onOpenAutoFocus` of dialogs and pop-overs; without `preferred` controls, the first one gets the focus. */
export function focusOnOpen(event: Event, preferred: readonly HTMLElement[] = []): void {
  event.preventDefault();
  const layer = event.currentTarget as HTMLElement;
  focusFirst([...preferred, ...keyStops(layer).filter((stop) => !stop.matches('a')), layer]);
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.select();
}

/** The `onCloseAutoFocus` of menus and pop-overs. */
export function returnFocusOnClose(event: Event): void {
  event.preventDefault();
  returnFocus();
}

/** Whether no element that reacts to keys has the focus. */
export function isFocusLost(): boolean {
  const { activeElement } = document;
  return activeElement === document.body || activeElement?.matches('[role="dialog"], [inert] *') === true;
}

// The browser takes the focus from a text field when a disabled control is pressed, as by the second press of a double
// click on "Post".
window.addEventListener(
  'pointerdown',
  ({ target }) => {
    const field = document.activeElement as HTMLElement;
    if (field.matches(TEXT_FIELD) && (target as Element).closest(':disabled'))
      setTimeout(() => returnFocus([field]));
  },
  true,
);

const RIGHT_BUTTON = 2;
const SLIP_PX = 20;

/** Where the mouse was last pressed. */
let pressedAt = { clientX: 0, clientY: 0 };

/** Whether a drag ends where it began: the hand has slipped during a click. */
export const isSlip = ({ clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>): boolean =>
  Math.hypot(clientX - pressedAt.clientX, clientY - pressedAt.clientY) < SLIP_PX;

/** The text field in which somebody was writing when the mouse was last pressed outside it. */
let written: HTMLElement | null = null;

/** What has been pressed without getting the focus, until the click has been handled. */
let pressed: HTMLElement | null = null;

const PRESSABLE = 'button, summary, label, a[href], [role="button"]';

// The next letter belongs to the text, whatever is pressed beside it. Not captured, since tabs act on this event only if
// its default is not prevented. That would also prevent a drag.
window.addEventListener('mousedown', (event) => {
  pressedAt = event;
  const field = document.activeElement as HTMLElement;
  const target = event.target as Element;
  written = field.matches(TEXT_FIELD) && !target.closest(TEXT_FIELD) ? field : null;
  if (!written || event.defaultPrevented) return;
  const control = target.closest<HTMLElement>(PRESSABLE);
  if (event.button !== RIGHT_BUTTON && (!control || target.closest('[draggable="true"]'))) return;
  event.preventDefault();
  pressed = control;
});
window.addEventListener('mouseup', () => setTimeout(() => (pressed = null)), true);

/** For a press that may lead away from the text: its control gets the focus after all. */
export function leaveText(): void {
  pressed?.focus({ preventScroll: true, focusVisible: false });
}

window.addEventListener(
  'dragend',
  (event) => {
    if (!isSlip(event)) written?.focus({ preventScroll: true });
  },
  true,
);

/** The control that last lost the focus to another one; null once the focus has gone to none. */
let lastLeft: HTMLElement | null = null;
document.addEventListener('focusout', ({ target, relatedTarget }) => {
  lastLeft = relatedTarget && target instanceof HTMLElement ? target : null;
});

/** The parts of the page that were disabled or hidden while a control in them had the focus. */
const interrupted = new WeakMap<Element, HTMLElement>();

// The browser takes the focus from what is disabled or inert, but does not give it back.
new MutationObserver((changes) => {
  for (const { target } of changes) {
    const part = target as Element;
    if (part.matches(':disabled, [inert]')) {
      // The view that replaces a hidden one may have taken the focus already.
      const control = [document.activeElement, lastLeft].find((candidate) => part.contains(candidate));
      if (control) interrupted.set(part, control as HTMLElement);
      continue;
    }
    const control = interrupted.get(part);
    interrupted.delete(part);
    if (control) returnFocus([control]);
  }
}).observe(document, { subtree: true, attributeFilter: ['disabled', 'inert'] });
