import type { ComponentPropsWithRef, FocusEvent, KeyboardEvent, RefObject } from 'react';
import { focusRow, isShortcut, leaveBackwards } from '../focus/rows';

const buttonsOf = (grid: Element) => [...grid.querySelectorAll<HTMLElement>('button:enabled')];
const boxOf = (button: Element | undefined) => button?.getBoundingClientRect();

/**
 * Many buttons in rows: one stop for Tab, and the arrow keys, Home and End move between them. Give each button the
 * `tabIndex` -1.
 */
export function ButtonGrid(props: ComponentPropsWithRef<'div'> & { 'aria-label': string }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is never narrower than its content.
    <div
      role="group"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it passes the focus on to one of its buttons.
      tabIndex={0}
      onFocus={passFocusOn}
      onKeyDown={moveByKey}
      {...props}
    />
  );
}

/** Returns the key handler of a search field: Arrow Down leads to what was found, if anything was. */
export function leadInto(grid: RefObject<HTMLElement | null>) {
  return (event: KeyboardEvent) => {
    if (event.key !== 'ArrowDown' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    if (grid.current?.querySelector('button')) grid.current.focus();
  };
}

function passFocusOn({ target, currentTarget: grid }: FocusEvent<HTMLElement>): void {
  if (target === grid && !grid.matches(':active')) firstInView(grid)?.focus({ preventScroll: true });
}

/** Measures only a few of the buttons, since those outside the view may not have been laid out. */
function firstInView(grid: Element): HTMLElement | undefined {
  const buttons = buttonsOf(grid);
  const { top } = grid.getBoundingClientRect();
  let [start, end] = [0, buttons.length - 1];
  while (start < end) {
    const middle = Math.floor((start + end) / 2);
    if (boxOf(buttons[middle])!.top >= top) end = middle;
    else start = middle + 1;
  }
  return buttons[start];
}

function moveByKey(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget: grid } = event;
  if (key === 'Tab' && event.shiftKey) leaveBackwards(grid);
  if (isShortcut(event)) return;
  const buttons = buttonsOf(grid);
  const from = buttons.indexOf(target as HTMLElement);
  const moves: Record<string, () => HTMLElement | undefined> = {
    ArrowLeft: () => buttons[from - 1],
    ArrowRight: () => buttons[from + 1],
    ArrowUp: () => inNextRow(buttons, from, -1),
    ArrowDown: () => inNextRow(buttons, from, 1),
    Home: () => buttons[0],
    End: () => buttons.at(-1),
  };
  const move = moves[key];
  if (!move) return;
  event.preventDefault();
  const next = from < 0 ? firstInView(grid) : move();
  if (next) focusRow(next);
}

/** The nearest button of the row above or below. Sections of different widths may follow each other. */
function inNextRow(buttons: readonly HTMLElement[], from: number, step: 1 | -1): HTMLElement | undefined {
  const own = boxOf(buttons[from])!;
  const distance = (button: HTMLElement) => Math.abs(boxOf(button)!.left - own.left);
  let nearest: HTMLElement | undefined;
  for (let index = from + step; buttons[index]; index += step) {
    const button = buttons[index]!;
    const { top } = boxOf(button)!;
    if (top === own.top) continue;
    if (nearest && top !== boxOf(nearest)!.top) break;
    if (!nearest || distance(button) < distance(nearest)) nearest = button;
  }
  return nearest;
}
