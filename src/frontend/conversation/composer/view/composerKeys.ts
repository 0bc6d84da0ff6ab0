import type { SendMode } from '../../../../shared/preferences';
import type { Format } from '../editor';
import type { Completion } from './useCompletions';

/** An open list that takes the arrow keys, Enter, Tab and Escape. */
export interface KeyedList extends Omit<Completion<unknown>, 'query' | 'start'> {
  /** A row also answers to the left and right arrows. */
  isRow: boolean;
  pick(index: number): void;
}

export interface ComposerKeyState {
  list: KeyedList | null;
  sendMode: SendMode;
  isBlank: boolean;
  hasContent: boolean;
  applyFormat(format: Format): void;
  send(): void;
}

/** By the letter that is pressed with Meta or Ctrl, or stands there on a Latin keyboard. */
const FORMAT_SHORTCUTS: Readonly<Record<string, { format: Format; needsShift?: true }>> = {
  b: { format: 'bold' },
  i: { format: 'italic' },
  u: { format: 'underline' },
  x: { format: 'strikeThrough', needsShift: true },
  c: { format: 'code', needsShift: true },
  k: { format: 'link' },
};

const COLUMN_STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };
const ROW_STEPS: Readonly<Record<string, number>> = { ...COLUMN_STEPS, ArrowRight: 1, ArrowLeft: -1 };

/** Prevents the default of every key that it handles; an Enter that it leaves alone breaks the line. */
export function handleComposerKeyDown(event: KeyboardEvent, state: ComposerKeyState): void {
  const effect =
    (state.list && listEffect(event, state.list)) ?? formatEffect(event, state) ?? enterEffect(event, state);
  if (!effect) return;
  event.preventDefault();
  // Escape has closed the list; it must not close the next layer too.
  if (event.key === 'Escape') event.stopPropagation();
  effect();
}

function listEffect({ key }: KeyboardEvent, list: KeyedList) {
  const step = (list.isRow ? ROW_STEPS : COLUMN_STEPS)[key];
  if (step)
    return () => list.setActiveIndex((list.activeIndex + step + list.items.length) % list.items.length);
  if ((key === 'Enter' || key === 'Tab') && list.isCurrent) return () => list.pick(list.activeIndex);
  return key === 'Escape' ? list.dismiss : null;
}

function formatEffect(event: KeyboardEvent, state: ComposerKeyState) {
  const { key, code, metaKey, ctrlKey, shiftKey, altKey } = event;
  // Layouts without Latin letters have the shortcuts on the same keys.
  const letter = (/^[ -~]$/.test(key) ? key : code.replace(/^Key/, '')).toLowerCase();
  // Ctrl with Alt is how some keyboards type a character.
  const shortcut = (metaKey || ctrlKey) && !altKey ? FORMAT_SHORTCUTS[letter] : undefined;
  return shortcut && (shiftKey || !shortcut.needsShift) ? () => state.applyFormat(shortcut.format) : null;
}

function enterEffect({ key, metaKey, ctrlKey, shiftKey }: KeyboardEvent, state: ComposerKeyState) {
  if (key !== 'Enter') return null;
  const isCommand = metaKey || ctrlKey;
  const isSendKey = state.sendMode === 'cmd-enter' ? isCommand : !isCommand && !shiftKey;
  if (isSendKey && state.hasContent) return state.send;
  return state.isBlank ? () => {} : null;
}
