import { keyStops, TEXT_FIELD } from './keyStops';

/** Menus and pop-overs close once they have opened something, so the focus can't return into them. */
export const POP_UP = '[data-radix-popper-content-wrapper]';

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

export const returnPathOf = (layer: Element): readonly HTMLElement[] => returnPaths.get(layer) ?? [];

/** Returns whether a dialog covers a part of the page, which then gets the focus when the dialog closes. */
export function focusAfterDialog(part: HTMLElement): boolean {
  const dialog = document.querySelector('[aria-modal="true"]');
  if (!dialog || dialog.contains(part)) return false;
  returnPaths.set(dialog, [part, ...part.querySelectorAll<HTMLElement>(TEXT_FIELD), ...returnPathOf(dialog)]);
  return true;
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
  return [lastOutsidePopUps, ...neighbours, ...(layer ? returnPathOf(layer) : [])];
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
