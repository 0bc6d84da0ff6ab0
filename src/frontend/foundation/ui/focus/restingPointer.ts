import { FOCUSABLE } from './keyStops';

/** How long it takes a person to notice a change under the pointer, and the longest double click. */
const REACTION_MS = 500;
/** How long a list goes on scrolling after the wheel has stopped. */
const WHEEL_SCROLL_MS = 250;
/** The second press of most double clicks comes sooner than this. */
const DOUBLE_CLICK_MS = 250;

/** What lies behind a dialog; a press on it closes the dialog. */
const BACKDROP = '[data-backdrop]';
const CONTROL = `${FOCUSABLE}, ${BACKDROP}`;
/** What leads out of a dialog or view. */
const WAY_OUT = `${BACKDROP}, [data-harmless], [aria-label^="Close"], [aria-label^="Back"]`;
/** Marks a list whose rows leave it when they are pressed. */
const EMPTIED_LIST = '[data-emptied]';

const PRESS_EVENTS = [
  'pointerdown',
  'mousedown',
  'pointerup',
  'mouseup',
  'click',
  'auxclick',
  'dblclick',
  'contextmenu',
] as const;

/** What a press would hit. */
interface Target {
  control: Element;
  /** The dialog whose buttons at the foot the control belongs to. */
  steps: Element | null;
  /** The same for controls that are pressed one after another, each taking the place of the last. */
  series: Element | 'ways out' | null;
}

function targetOf({ target }: Event): Target {
  const element = target instanceof Element ? target : document.body;
  const foot = element.closest('[data-dialog-foot]');
  const control = element.closest(CONTROL) ?? document.body;
  return {
    control,
    series: control.matches(WAY_OUT) ? 'ways out' : element.closest(EMPTIED_LIST),
    steps: foot?.closest('[role="dialog"], [role="alertdialog"]') ?? null,
  };
}

const isSame = ({ control: a }: Target, { control: b }: Target) => a.contains(b) || b.contains(a);

/**
 * Ignores a press on a control that has replaced another one under the resting pointer so recently that the press
 * was aimed at the other one. Moving the pointer is aiming anew. Returns a function that stops it.
 */
export function guardRestingPointer(): () => void {
  let aimed: Target = { control: document.body, steps: null, series: null };
  let under = aimed;
  /** When `under` came there without a move of the pointer. */
  let cameAt = Number.NEGATIVE_INFINITY;
  let pressedAt = Number.NEGATIVE_INFINITY;
  let wheeledAt = Number.NEGATIVE_INFINITY;
  let isIgnored = false;

  function aim(event: Event): void {
    aimed = under = targetOf(event);
    cameAt = Number.NEGATIVE_INFINITY;
  }

  // Without a move, the browser fires this event when the page has changed under the pointer.
  function onPointerOver(event: PointerEvent): void {
    if (event.timeStamp - wheeledAt < WHEEL_SCROLL_MS) {
      aim(event);
      return;
    }
    const next = targetOf(event);
    if (next.control === under.control) return;
    if (event.timeStamp - cameAt >= REACTION_MS) aimed = under;
    under = next;
    cameAt = event.timeStamp;
  }

  function isMeant({ timeStamp }: Event): boolean {
    if (timeStamp - cameAt >= REACTION_MS || isSame(aimed, under)) return true;
    // Whoever closes several dialogs, or picks several rows, expects the next one where the last one was.
    if (under.series !== null && under.series === aimed.series && cameAt - pressedAt < REACTION_MS) {
      return timeStamp - pressedAt >= DOUBLE_CLICK_MS;
    }
    // Whoever has pressed "Next" waits for the next step's button in the same place.
    return under.steps !== null && under.steps === aimed.steps && timeStamp - pressedAt >= REACTION_MS;
  }

  function onPress(event: MouseEvent): void {
    if (event.type === 'pointerdown') {
      isIgnored = (event as PointerEvent).pointerType === 'mouse' && !isMeant(event);
      if (!isIgnored) pressedAt = event.timeStamp;
    }
    if (!isIgnored) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  const listeners = new AbortController();
  const options = { capture: true, signal: listeners.signal };
  window.addEventListener('pointermove', aim, options);
  window.addEventListener('pointerover', onPointerOver, options);
  const onWheel = ({ timeStamp }: Event) => {
    wheeledAt = timeStamp;
  };
  window.addEventListener('wheel', onWheel, { ...options, passive: true });
  // A key can click, too.
  const onKeyDown = () => {
    isIgnored = false;
  };
  window.addEventListener('keydown', onKeyDown, options);
  for (const type of PRESS_EVENTS) window.addEventListener(type, onPress, options);
  return () => listeners.abort();
}
