import {
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useReducer,
  useRef,
  useState,
} from 'react';

/** One reads, then presses: a press may still come this long after the last move or turn of the wheel. */
const AIMING_MS = 2000;
/** Covers the second press of a double click. */
const AFTER_PRESS_MS = 600;
/** What the user has changed reaches the page within this time. */
const OUTCOME_MS = 600;
const CHECK_INTERVAL_MS = 100;

const OPEN_MENU = '[role="menu"]';

const hands = new Set<Hand>();

/** To be called once the user has moved something in a list: it shows at once, although the hand may be there again. */
export function showOutcome(): void {
  for (const hand of hands) hand.outcomeUntil = performance.now() + OUTCOME_MS;
}

/** Knows whether somebody aims in a list. */
class Hand {
  /** Whether the pointer was last in the list. */
  isThere = false;
  private isPressing = false;
  /** While React draws what a click has changed. */
  isClicking = false;
  private stillUntil = 0;
  outcomeUntil = 0;

  isAiming(): boolean {
    const now = performance.now();
    return (
      this.isPressing ||
      document.querySelector(OPEN_MENU) !== null ||
      (now < this.stillUntil && now >= this.outcomeUntil)
    );
  }

  /** Gives a hand that rests on the list time to see its new order. */
  look(): void {
    if (this.isThere) this.stillUntil = performance.now() + AIMING_MS;
  }

  /** Returns a function that stops it. */
  follow(list: RefObject<HTMLElement | null>): () => void {
    const isOver = (target: EventTarget | null) =>
      target instanceof Node && list.current?.contains(target) === true;
    const leave = () => {
      this.isThere = this.isPressing = false;
      this.stillUntil = 0;
    };
    const drop = () => {
      leave();
      showOutcome();
    };
    const aim = ({ target }: Event) => {
      if (!isOver(target)) return;
      this.isThere = true;
      this.look();
    };
    const listeners = new AbortController();
    const options = { capture: true, passive: true, signal: listeners.signal };
    const on = <Type extends keyof WindowEventMap>(
      type: Type,
      listener: (event: WindowEventMap[Type]) => void,
    ) => window.addEventListener(type, listener, options);

    on('wheel', aim);
    on('pointermove', (event) => {
      // The end of a drag is not told if the dragged row is gone.
      if (event.buttons === 0) this.isPressing = false;
      aim(event);
    });
    on('pointerout', ({ target, relatedTarget }) => {
      if (isOver(target) && !isOver(relatedTarget) && !this.isPressing) leave();
    });
    on('pointerdown', ({ target }) => {
      this.isPressing = isOver(target);
    });
    on('pointerup', ({ target }) => {
      if (!this.isPressing) return;
      this.isPressing = false;
      if (isOver(target)) this.stillUntil = performance.now() + AFTER_PRESS_MS;
      else leave();
    });
    on('click', () => {
      this.isClicking = true;
      setTimeout(() => {
        this.isClicking = false;
      });
    });
    on('dragend', drop);
    on('drop', drop);
    on('keydown', leave);
    hands.add(this);
    return () => {
      listeners.abort();
      hands.delete(this);
    };
  }
}

/** Hides what is left of a gone row, which keeps its place. */
export const Gap = ({ children }: { children: ReactNode }) => (
  <div style={{ visibility: 'hidden' }}>{children}</div>
);

const GONE = Symbol('gone');

/** Whether the item only leaves a gap, until the list takes its new order. */
export const isGone = (item: object): boolean => GONE in item;
export const asGone = <Item extends object>(item: Item): Item => ({ ...item, [GONE]: true });

/**
 * Puts the current items into the order in which they were shown. What is gone keeps its place, and what is new waits,
 * unless it follows all others like a further page.
 */
export function keepOrder<Item extends object>(
  shown: readonly Item[],
  current: readonly Item[],
  keyOf: (item: Item) => unknown,
  update: (before: Item, now: Item) => Item = (_, now) => now,
): readonly Item[] {
  const byKey = new Map(current.map((item) => [keyOf(item), item]));
  const shownKeys = new Set(shown.map(keyOf));
  const pageStart = current.findLastIndex((item) => shownKeys.has(keyOf(item))) + 1;
  if (pageStart === 0) return current; // another list
  const kept = shown.map((before) => {
    const now = byKey.get(keyOf(before));
    return now ? update(before, now) : asGone(before);
  });
  const steady = [...kept, ...current.slice(pageStart)];
  const isSame = steady.length === current.length && steady.every((item, index) => item === current[index]);
  return isSame ? current : steady;
}

interface SteadyListOptions<Item> {
  /** Merges an item with its former state, if it is a list itself. */
  update?(before: Item, now: Item): Item;
  /** Nothing can be pressed now, so every new order is shown at once. */
  isLive?: boolean;
}

/**
 * Keeps the order of a list that others change for as long as somebody aims in it: what one is about to press stays
 * where it is, with its texts up to date, and what has gone leaves a gap (`isGone`). Another filter needs a React key of
 * its own. `current` must keep its identity while nothing changes.
 */
export function useSteadyList<Item extends object>(
  current: readonly Item[],
  list: RefObject<HTMLElement | null>,
  keyOf: (item: Item) => unknown,
  { update, isLive = false }: SteadyListOptions<Item> = {},
): readonly Item[] {
  const [hand] = useState(() => new Hand());
  const [, catchUp] = useReducer((count: number) => count + 1, 0);
  const last = useRef({ current, shown: current });
  const { shown: before } = last.current;

  const isSame = last.current.current === current;
  // Whoever picks several rows one after another expects the next one in the same place.
  const isPicking = hand.isClicking && !isSame;
  const isHeld = !isLive && !isPicking && hand.isAiming();
  let shown = current;
  if (isHeld) shown = isSame ? before : keepOrder(before, current, keyOf, update);
  const isBehind = shown !== current;

  useEffect(() => hand.follow(list), [hand, list]);

  useLayoutEffect(() => {
    last.current = { current, shown };
    if (isHeld || !hand.isThere || shown === before) return;
    if (keepOrder(before, shown, keyOf, update) !== shown) hand.look();
  });

  useEffect(() => {
    if (!isBehind) return;
    const timer = setInterval(() => !hand.isAiming() && catchUp(), CHECK_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [isBehind, hand]);

  return shown;
}
