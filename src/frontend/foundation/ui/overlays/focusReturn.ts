/** Menus and pop-overs go once they have opened something, so the focus can't return to what is inside them. */
const POP_UP = '[data-radix-popper-content-wrapper]';
const FOCUSABLE = 'a[href], button, input, select, textarea, [tabindex], [contenteditable]';

let lastOutsidePopUps: HTMLElement | null = null;
document.addEventListener('focusin', ({ target }) => {
  if (target instanceof HTMLElement && !target.closest(POP_UP)) lastOutsidePopUps = target;
});

/** For each layer, what may get the focus after it, the best first. */
const returnPaths = new WeakMap<Element, readonly HTMLElement[]>();

export function setReturnPath(layer: Element, path: readonly HTMLElement[]): void {
  returnPaths.set(layer, path);
}

/**
 * Finds what may get the focus after a layer that opens now: the element that has it, its neighbours in case it is gone
 * by then, and the same for the layer around it.
 */
export function findReturnPath(): readonly HTMLElement[] {
  if (!lastOutsidePopUps) return [];
  const layer = lastOutsidePopUps.closest('[aria-modal="true"]');
  const neighbours = neighboursOf(lastOutsidePopUps, layer ?? document.body);
  return [lastOutsidePopUps, ...neighbours, ...((layer && returnPaths.get(layer)) ?? [])];
}

/** What Tab would reach from an element: first what follows it, then what precedes it, the nearest first. */
function neighboursOf(element: HTMLElement, container: Element): HTMLElement[] {
  const stops = [...container.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    ({ tabIndex }) => tabIndex >= 0,
  );
  const follows = (stop: HTMLElement) =>
    (element.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
  const before = stops.filter((stop) => stop !== element && !follows(stop));
  return [...stops.filter(follows), ...before.reverse()];
}

/** Gives the focus back, unless something else has taken it meanwhile. */
export function returnFocus(path: readonly HTMLElement[]): void {
  const { activeElement } = document;
  if (activeElement !== document.body && !activeElement?.matches('[role="dialog"]')) return;
  for (const element of path) {
    element.focus({ preventScroll: true });
    if (document.activeElement === element) return;
  }
}
