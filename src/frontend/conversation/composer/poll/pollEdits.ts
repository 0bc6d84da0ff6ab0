/*
 * Computes the next draft for each edit without changing the one passed in, as React state
 * requires. Together the functions keep a quiz and multiple answers apart and the mark on its row.
 * `addOption` respects the maximum itself, but `removeOption` doesn't check the minimum, so ask
 * `canRemoveOption` first.
 */
import { POLL_LIMITS, type PollDraft } from './pollDraft';

export const canAddOption = (draft: PollDraft) => draft.options.length < POLL_LIMITS.mostOptions;
export const canRemoveOption = (draft: PollDraft) => draft.options.length > POLL_LIMITS.fewestOptions;

export function addOption(draft: PollDraft): PollDraft {
  return canAddOption(draft) ? { ...draft, options: [...draft.options, ''] } : draft;
}

/** Typing in the last row adds a new one. */
export function setOption(draft: PollDraft, index: number, text: string): PollDraft {
  // `with` throws a RangeError for an index outside the rows.
  const changed = { ...draft, options: draft.options.with(index, text) };
  return index === draft.options.length - 1 && text.trim() ? addOption(changed) : changed;
}

export function removeOption(draft: PollDraft, index: number): PollDraft {
  // With row 2 marked, removing row 0 moves the mark to 1, removing row 3 leaves it, and removing
  // row 2 clears it.
  const correct = draft.correctOptionIndex;
  return {
    ...draft,
    options: draft.options.toSpliced(index, 1),
    correctOptionIndex: correct === null || correct === index ? null : correct - Number(correct > index),
  };
}

export function setMultipleAnswers(draft: PollDraft, allowsMultipleAnswers: boolean): PollDraft {
  // Switching on ends quiz mode and clears its mark; switching off leaves the mode alone.
  return { ...(allowsMultipleAnswers ? setQuiz(draft, false) : draft), allowsMultipleAnswers };
}

export function setQuiz(draft: PollDraft, isQuiz: boolean): PollDraft {
  return isQuiz
    ? { ...draft, isQuiz, allowsMultipleAnswers: false }
    : { ...draft, isQuiz, correctOptionIndex: null };
}
