import type { SendMode } from '../../../../shared/preferences';
import type { Format } from '../editor';
import type { Completion } from './useCompletions';

/** An open list that handles the arrow keys, Enter, Tab and Escape. */
export interface KeyedList extends Omit<Completion<unknown>, 'query' | 'start'> {
  /** Whether the items are in a row, so that the left and right arrows also work. */
  isRow: boolean;
  pick(index: number): void;
  /** What Tab does, if it is not the same. */
  complete?(index: number): void;
}

interface ComposerKeyState {
  list: KeyedList | null;
  sendMode: SendMode;
  isBlank: boolean;
  hasContent: boolean;
  applyFormat(format: Format): void;
  send(): void;
}

/** By the letter pressed with Meta or Ctrl, or the letter on that key of a Latin keyboard. */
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

/**
 * Calls preventDefault for every key that it handles; an Enter that it does not handle inserts a line break.
 */
export function handleComposerKeyDown(event: KeyboardEvent, state: ComposerKeyState): void {
  const effect =
    (state.list && listEffect(event, state.list)) ?? formatEffect(event, state) ?? enterEffect(event, state);
  if (!effect) return;
  event.preventDefault();
  // Escape has closed the list, and must not also close the layer behind it.
  if (event.key === 'Escape') event.stopPropagation();
  effect();
}

function listEffect({ key, shiftKey }: KeyboardEvent, list: KeyedList) {
  const { activeIndex, items } = list;
  const isMarked = activeIndex >= 0;
  const step = (list.isRow ? ROW_STEPS : COLUMN_STEPS)[key];
  if (step) {
    const next = isMarked || step > 0 ? activeIndex + step : -1;
    return () => list.setActiveIndex((next + items.length) % items.length);
  }
  const pick = key === 'Tab' ? (list.complete ?? list.pick) : key === 'Enter' && isMarked ? list.pick : null;
  if (pick && !shiftKey && list.isCurrent) return () => pick(Math.max(activeIndex, 0));
  return key === 'Escape' ? list.dismiss : null;
}

function formatEffect(event: KeyboardEvent, state: ComposerKeyState) {
  const { key, code, metaKey, ctrlKey, shiftKey, altKey } = event;
  // On layouts without Latin letters, the shortcuts are on the same physical keys.
  const letter = (/^[ -~]$/.test(key) ? key : code.replace(/^Key/, '')).toLowerCase();
  // On some keyboards, Ctrl with Alt types a character.
  const shortcut = (metaKey || ctrlKey) && !altKey ? FORMAT_SHORTCUTS[letter] : undefined;
  return shortcut && (shiftKey || !shortcut.needsShift) ? () => state.applyFormat(shortcut.format) : null;
}

function enterEffect(event: KeyboardEvent, state: ComposerKeyState) {
  const { key, metaKey, ctrlKey, shiftKey, repeat } = event;
  if (key !== 'Enter') return null;
  const isCommand = metaKey || ctrlKey;
  const isSendKey = state.sendMode === 'cmd-enter' ? isCommand : !isCommand && !shiftKey;
  // Held after an edit, it would send the text that was under it.
  if (isSendKey && state.hasContent) return repeat ? () => {} : state.send;
  return state.isBlank ? () => {} : null;
}
