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

/** Whatever may put something else under the pointer. The browser itself tells only of some of it before a press. */
const CHANGE_EVENTS = ['transitionend', 'animationend', 'load', 'resize'] as const;

const controlAt = (target: EventTarget | null): Element =>
  (target instanceof Element && target.closest(CONTROL)) || document.body;
const controlOf = ({ target }: Event) => controlAt(target);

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
  let point = { clientX: -1, clientY: -1 };
  let isLookDue = false;
  let frame = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const isNearLast = ({ clientX, clientY }: PointerEvent) =>
    Math.hypot(clientX - last.clientX, clientY - last.clientY) < TREMBLE_PX;
  const aim = (event: PointerEvent) => {
    point = event;
    aimed = under = controlOf(event);
    if (!isNearLast(event)) last.timeStamp = Number.NEGATIVE_INFINITY;
  };
  const expectOutcome = ({ timeStamp }: Event, duration = OUTCOME_MS) => {
    outcomeUntil = Math.max(outcomeUntil, timeStamp + duration);
  };

  function note(control: Element, now: number): void {
    if (control === under) return;
    if (now - cameAt >= REACTION_MS) aimed = under;
    if (now < outcomeUntil) aimed = control;
    under = control;
    cameAt = now;
  }

  function look(): void {
    isLookDue = false;
    const target = document.elementFromPoint(point.clientX, point.clientY);
    if (target) note(controlAt(target), performance.now());
  }

  /** Looks once the next frame has its layout. */
  function lookSoon(): void {
    if (isLookDue) return;
    isLookDue = true;
    frame = requestAnimationFrame(() => {
      timer = setTimeout(look);
    });
  }

  function isMeant(event: PointerEvent): boolean {
    const control = controlOf(event);
    const { timeStamp } = event;
    const isSecond = timeStamp - last.timeStamp < DOUBLE_CLICK_MS && isNearLast(event);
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
  window.addEventListener('pointerover', (event) => note(controlOf(event), event.timeStamp), options);
  const changes = new MutationObserver(lookSoon);
  changes.observe(document, { subtree: true, childList: true, attributes: true });
  for (const type of CHANGE_EVENTS) window.addEventListener(type, lookSoon, options);
  const onWheel = (event: Event) => expectOutcome(event, WHEEL_OUTCOME_MS);
  window.addEventListener('wheel', onWheel, { ...options, passive: true });
  const onKeyDown = (event: Event) => {
    isIgnored = false; // a key can click, too
    expectOutcome(event);
  };
  window.addEventListener('keydown', onKeyDown, options);
  for (const type of PRESS_EVENTS) window.addEventListener(type, onPress, options);
  return () => {
    changes.disconnect();
    listeners.abort();
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}
