/** How long the pointer rests before the first tooltip shows. */
const DELAY_MS = 450;
/** After one tooltip, the next shows at once for this long, as when moving along a row of buttons. */
const SKIP_DELAY_MS = 300;

export type TooltipSide = 'top' | 'right' | 'bottom' | 'left';

export interface Explained {
  element: HTMLElement;
  text: string;
  side: TooltipSide;
}

/** The accessible name of a button that shows nothing but an icon. */
function iconButtonName(element: HTMLElement): string | null {
  const showsIconOnly =
    element.querySelector('svg') &&
    !element.querySelector('img, video, canvas') &&
    !element.textContent?.trim();
  return showsIconOnly ? element.getAttribute('aria-label') : null;
}

/** The titles that are concealed from the browser, which would show them in a tooltip of its own. */
const concealedTitles = new WeakMap<HTMLElement, string>();

/** Leaves an element's title to screen readers only. Returns how to bring it back, unless the page has changed it meanwhile. */
function concealTitle(element: HTMLElement): () => void {
  const { title } = element;
  const isNamed = element.textContent?.trim() || element.matches('[aria-label], [aria-labelledby], [alt]');
  const substitute = isNamed ? 'aria-description' : 'aria-label';
  const hasOwn = element.hasAttribute(substitute);
  if (!hasOwn) element.setAttribute(substitute, title);
  element.title = '';
  concealedTitles.set(element, title);
  return () => {
    if (!concealedTitles.delete(element)) return;
    if (!hasOwn) element.removeAttribute(substitute);
    if (element.getAttribute('title') === '') element.title = title;
  };
}

/** The element's title, unless that only repeats a text in full sight. */
function titleOf(element: HTMLElement): string | null {
  const title = element.title || concealedTitles.get(element);
  if (!title) return null;
  const isCut = [element, ...element.querySelectorAll('*')].some(
    ({ scrollWidth, clientWidth }) => scrollWidth > clientWidth,
  );
  return isCut || !element.textContent?.includes(title) ? title : null;
}

const closest = (target: EventTarget | null, selector: string) =>
  target instanceof Element ? target.closest<HTMLElement>(selector) : null;

function explain(target: EventTarget | null): Explained | null {
  const element = closest(target, '[data-tooltip], [title], button');
  // No tooltip while the button's menu or dialog is open.
  if (!element || element.ariaExpanded === 'true') return null;
  const { tooltip, tooltipSide = 'top' } = element.dataset;
  const text = tooltip ?? titleOf(element) ?? iconButtonName(element);
  return text ? { element, text, side: tooltipSide as TooltipSide } : null;
}

/** Tells what the pointer rests on or the keyboard has reached, and null once that is over. */
export function followExplained(show: (explained: Explained | null) => void): () => void {
  let reached: HTMLElement | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isShown = false;
  let hiddenAtMs = Number.NEGATIVE_INFINITY;
  let isSteppingByKeys = false;
  /** Of the element that was reached. */
  let hasShownTooltip = false;
  let revealTitle = () => {};

  const hide = () => {
    clearTimeout(timer);
    if (!isShown) return;
    isShown = false;
    hiddenAtMs = performance.now();
    show(null);
  };
  const leave = () => {
    hide();
    revealTitle();
    hasShownTooltip = false;
    reached = undefined;
  };
  const concealTitleAt = (target: EventTarget | null) => {
    const titled = closest(target, '[title]');
    if (!titled?.title || titled.isContentEditable) return;
    revealTitle();
    revealTitle = concealTitle(titled);
  };
  const reach = (target: EventTarget | null, delayMs: number) => {
    const element = explain(target)?.element;
    if (element === reached) return;
    leave();
    reached = element;
    timer = setTimeout(() => {
      const explained = element?.isConnected ? explain(element) : null;
      isShown = hasShownTooltip = explained !== null;
      if (!explained) return;
      show(explained);
      concealTitleAt(element!);
    }, delayMs);
  };

  const listeners: { [Name in keyof DocumentEventMap]?: (event: DocumentEventMap[Name]) => void } = {
    pointermove: ({ target, pointerType }) => {
      const isMovingOn = performance.now() - hiddenAtMs < SKIP_DELAY_MS;
      if (pointerType !== 'touch') reach(target, isMovingOn ? 0 : DELAY_MS);
      // The browser looks for a title to show right after this event, and again whenever the page has changed.
      concealTitleAt(target);
      setTimeout(() => !hasShownTooltip && revealTitle());
    },
    // Also fires when the page moves under a resting pointer, which must not show a tooltip.
    pointerover: ({ target }) => {
      if (!reached?.contains(target as Node)) leave();
    },
    pointerleave: leave,
    pointerdown: () => {
      isSteppingByKeys = false;
      hide();
    },
    keydown: ({ key }) => {
      isSteppingByKeys = key === 'Tab' || key.startsWith('Arrow');
      hide();
    },
    focusin: ({ target }) => {
      if (isSteppingByKeys) reach(target, 0);
    },
    focusout: leave,
    scroll: hide,
  };
  const entries = Object.entries(listeners) as [string, EventListener][];
  for (const [name, listener] of entries) document.addEventListener(name, listener, true);
  return () => {
    leave();
    for (const [name, listener] of entries) document.removeEventListener(name, listener, true);
  };
}
