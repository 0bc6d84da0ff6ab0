import { tabStops } from './tabStops';

/** Menus and pop-overs close once they have opened something, so the focus can't return into them. */
const POP_UP = '[data-radix-popper-content-wrapper]';

let lastOutsidePopUps: HTMLElement | null = null;
document.addEventListener('focusin', ({ target }) => {
  if (target instanceof HTMLElement && !target.closest(POP_UP)) lastOutsidePopUps = target;
});

/** For each layer, the elements that may get the focus after it closes, the best first. */
const returnPaths = new WeakMap<Element, readonly HTMLElement[]>();

export function setReturnPath(layer: Element, path: readonly HTMLElement[]): void {
  returnPaths.set(layer, path);
}

/**
 * Finds the elements that may get the focus after a layer that opens now: the focused element, its neighbours
 * in case it is removed, and the same for the surrounding layer.
 */
export function findReturnPath(): readonly HTMLElement[] {
  if (!lastOutsidePopUps) return [];
  const layer = lastOutsidePopUps.closest('[aria-modal="true"]');
  const neighbours = neighboursOf(lastOutsidePopUps, layer ?? document.body);
  return [lastOutsidePopUps, ...neighbours, ...((layer && returnPaths.get(layer)) ?? [])];
}

/** The elements that Tab would reach from here: first those after it, then those before it, nearest first. */
function neighboursOf(element: HTMLElement, container: Element): HTMLElement[] {
  const stops = tabStops(container).filter((stop) => stop !== element);
  const follows = (stop: HTMLElement) =>
    (element.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
  return [...stops.filter(follows), ...stops.filter((stop) => !follows(stop)).reverse()];
}

/** Restores the focus, unless something else has taken it meanwhile. */
export function returnFocus(path: readonly HTMLElement[] = findReturnPath()): void {
  if (!isFocusLost()) return;
  for (const element of path) {
    element.focus({ preventScroll: true });
    if (document.activeElement === element) return;
  }
}

/** Whether no element that reacts to keys has the focus. */
export function isFocusLost(): boolean {
  const { activeElement } = document;
  return activeElement === document.body || activeElement?.matches('[role="dialog"]') === true;
}

/** Restores the focus of a control that lost it by being disabled, as soon as it is enabled again. */
export function keepFocusOfDisabled(container: Element): () => void {
  const observer = new MutationObserver(() => {
    if (lastOutsidePopUps && container.contains(lastOutsidePopUps)) returnFocus([lastOutsidePopUps]);
  });
  observer.observe(container, { subtree: true, attributeFilter: ['disabled'] });
  return () => observer.disconnect();
}
