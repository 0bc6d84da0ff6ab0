import { FOCUSABLE } from './keyStops';

/** How long it takes a person to notice a change under the pointer. */
const REACTION_MS = 400;
/** What comes this soon after a key or a press is what the user expects of it. */
const OUTCOME_MS = 400;
/** A list scrolls on after the wheel has stopped, and the browser tells its last row later still. */
const WHEEL_OUTCOME_MS = 700;
const DOUBLE_CLICK_MS = 300;
/** How far a hand trembles between the presses of a double click. */
const TREMBLE_PX = 4;

/** What a press can hit; one on the backdrop closes its dialog. */
const CONTROL = `${FOCUSABLE}, [data-backdrop]`;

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

const controlOf = ({ target }: Event): Element =>
  (target instanceof Element && target.closest(CONTROL)) || document.body;

/**
 * Ignores a press that was aimed at something else: the second one of a double click if the first has put another
 * control in its place, and one on a control that has just come under the resting pointer by itself. Returns a function
 * that stops it.
 */
export function guardRestingPointer(): () => void {
  /** What the pointer was moved to, or rests on for long enough. */
  let aimed: Element = document.body;
  let under = aimed;
  let cameAt = Number.NEGATIVE_INFINITY;
  let outcomeUntil = Number.NEGATIVE_INFINITY;
  let last = { control: aimed, timeStamp: Number.NEGATIVE_INFINITY, clientX: 0, clientY: 0 };
  let isIgnored = false;

  const aim = (event: Event) => {
    aimed = under = controlOf(event);
  };
  const expectOutcome = ({ timeStamp }: Event, duration = OUTCOME_MS) => {
    outcomeUntil = Math.max(outcomeUntil, timeStamp + duration);
  };

  // Without a move, the browser fires this event when the page has changed under the pointer.
  function onPointerOver(event: PointerEvent): void {
    const control = controlOf(event);
    if (control === under) return;
    if (event.timeStamp - cameAt >= REACTION_MS) aimed = under;
    if (event.timeStamp < outcomeUntil) aimed = control;
    under = control;
    cameAt = event.timeStamp;
  }

  function isMeant(event: PointerEvent): boolean {
    const control = controlOf(event);
    const { timeStamp, clientX, clientY } = event;
    const isSecond =
      timeStamp - last.timeStamp < DOUBLE_CLICK_MS &&
      Math.hypot(clientX - last.clientX, clientY - last.clientY) < TREMBLE_PX;
    return isSecond ? control === last.control : control === aimed || timeStamp - cameAt >= REACTION_MS;
  }

  function onPress(event: MouseEvent): void {
    if (event.type === 'pointerdown') {
      const { pointerType, timeStamp, clientX, clientY } = event as PointerEvent;
      isIgnored = pointerType === 'mouse' && !isMeant(event as PointerEvent);
      if (!isIgnored) last = { control: controlOf(event), timeStamp, clientX, clientY };
    }
    if (isIgnored) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else expectOutcome(event);
  }

  const listeners = new AbortController();
  const options = { capture: true, signal: listeners.signal };
  window.addEventListener('pointermove', aim, options);
  window.addEventListener('pointerover', onPointerOver, options);
  const onWheel = (event: Event) => expectOutcome(event, WHEEL_OUTCOME_MS);
  window.addEventListener('wheel', onWheel, { ...options, passive: true });
  const onKeyDown = (event: Event) => {
    isIgnored = false; // a key can click, too
    expectOutcome(event);
  };
  window.addEventListener('keydown', onKeyDown, options);
  for (const type of PRESS_EVENTS) window.addEventListener(type, onPress, options);
  return () => listeners.abort();
}
