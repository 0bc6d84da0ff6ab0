import type { FocusEvent, KeyboardEvent } from 'react';
import { rowStepOf } from '../../foundation/ui';

const REACTIONS = '[data-reactions]';

const entriesOf = (menu: Element) =>
  [...menu.querySelectorAll<HTMLElement>('[role="menuitem"]')].filter(
    (entry) => !entry.matches('[data-disabled]'),
  );
const isReaction = (entry: Element | undefined) => Boolean(entry?.closest(REACTIONS));
const firstAction = (menu: Element) => entriesOf(menu).find((entry) => !isReaction(entry));

/**
 * The reactions are one row of the menu, above the first action: up and down enter and leave it, left and right move in
 * it. So no reaction is sent by the first keys that are pressed in a menu.
 */
export function moveByMenuRows(event: KeyboardEvent<HTMLElement>): void {
  const { currentTarget: menu, key } = event;
  const entries = entriesOf(menu);
  const index = entries.indexOf(event.target as HTMLElement);
  const step = rowStepOf(event);
  let next: HTMLElement | undefined;
  if (isReaction(entries[index])) {
    const sideways = { ArrowLeft: -1, ArrowRight: 1 }[key];
    if (sideways) next = entries[index + sideways];
    else if (step > 0) next = firstAction(menu);
    if (sideways && !isReaction(next)) next = entries[index];
  } else if (index < 0 && step > 0) next = firstAction(menu);
  else if (step < 0 && entries[index] === firstAction(menu)) next = entries.find(isReaction);
  if (!next) return;
  event.preventDefault();
  next.focus();
}

/** A menu that was opened by keyboard begins at its first action. */
export function beginAtFirstAction({ target, relatedTarget, currentTarget: menu }: FocusEvent): void {
  const isEntering = !menu.contains(relatedTarget) || relatedTarget === menu;
  if (isEntering && isReaction(target) && !target.matches(':hover')) firstAction(menu)?.focus();
}
