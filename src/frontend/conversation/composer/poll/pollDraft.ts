/*
 * Defines the draft of a poll, checks it against the limits and converts it into message content.
 * `validatePollDraft` and `buildInputMessagePoll` both read the draft through `tidy`, so the texts
 * and option order that were checked are the ones that are sent. Building doesn't validate: call
 * it only after validation has returned null.
 */
import type * as Td from 'tdlib-types';
import { plainFormattedText } from '../../../telegram/content';

export interface PollDraft {
  question: string;
  /** One per row of the dialog, including empty rows. */
  options: readonly string[];
  isAnonymous: boolean;
  /**
   * Excludes `isQuiz`: the functions in `pollEdits` switch one off when the other is switched on.
   */
  allowsMultipleAnswers: boolean;
  isQuiz: boolean;
  /** An index into `options`. */
  correctOptionIndex: number | null;
  /**
   * Kept when quiz mode is switched off, so that it returns with the mode; outside a quiz it is
   * neither validated nor sent.
   */
  explanation: string;
}

/** Telegram's limits; lengths are in UTF-16 units of the trimmed texts. */
export const POLL_LIMITS = {
  questionLength: 255,
  optionLength: 100,
  fewestOptions: 2,
  mostOptions: 10,
  explanationLength: 200,
  explanationLineBreaks: 2,
} as const;

/**
 * The keys also define `PollValidationCode`, so a new rule needs its message here before it
 * compiles. The numbers come from `POLL_LIMITS` and can't drift from what is checked.
 */
export const POLL_VALIDATION_MESSAGES = {
  'question-empty': 'Enter a question.',
  'question-too-long': `The question can be at most ${POLL_LIMITS.questionLength} characters.`,
  'too-few-options': `Add at least ${POLL_LIMITS.fewestOptions} options.`,
  'too-many-options': `A poll can have at most ${POLL_LIMITS.mostOptions} options.`,
  'option-too-long': `Options can be at most ${POLL_LIMITS.optionLength} characters.`,
  'duplicate-options': 'Options must be unique.',
  'quiz-no-correct-option': 'Choose the correct answer for the quiz.',
  'explanation-too-long': `The explanation can be at most ${POLL_LIMITS.explanationLength} characters.`,
  'explanation-too-many-lines': `The explanation can have at most ${POLL_LIMITS.explanationLineBreaks} line breaks.`,
} as const;

type PollValidationCode = keyof typeof POLL_VALIDATION_MESSAGES;

export function emptyPollDraft(): PollDraft {
  return {
    question: '',
    options: ['', ''],
    isAnonymous: true,
    allowsMultipleAnswers: false,
    isQuiz: false,
    correctOptionIndex: null,
    explanation: '',
  };
}

export function hasWords({ question, options, explanation }: PollDraft): boolean {
  // Settings don't count, and neither do texts of spaces only.
  return [question, explanation, ...options].some((text) => text.trim());
}

export function filledOptionIndices({ options }: PollDraft): number[] {
  // ['Yes', '', 'No'] gives [0, 2]: these are row indices, which the caller can use to look up the
  // original rows.
  return options.flatMap((option, index) => (option.trim() ? [index] : []));
}

/** The draft to send: trimmed, without empty rows; `correctOption` is -1 if no filled row is marked. */
function tidy(draft: PollDraft) {
  // Translates the marked row into a position among the filled ones. With filled rows [0, 2], a
  // mark on row 2 becomes option 1, and a mark on the blank row 1 becomes -1. A missing mark is
  // looked up as -1, which no row index equals.
  const filled = filledOptionIndices(draft);
  return {
    question: draft.question.trim(),
    options: filled.map((index) => draft.options[index]!.trim()),
    correctOption: filled.indexOf(draft.correctOptionIndex ?? -1),
    explanation: draft.explanation.trim(),
  };
}

/** The first rule that the draft violates. */
export function validatePollDraft(draft: PollDraft): PollValidationCode | null {
  const { question, options, correctOption, explanation } = tidy(draft);
  // The order decides which message the user sees when several rules are broken. The rules about
  // the correct answer and the explanation apply to quizzes only. Line breaks are the parts minus
  // one: 'a\nb\nc\nd' has four parts and three breaks, one more than allowed.
  const rules: Array<[PollValidationCode, isBroken: boolean]> = [
    ['question-empty', question === ''],
    ['question-too-long', question.length > POLL_LIMITS.questionLength],
    ['too-few-options', options.length < POLL_LIMITS.fewestOptions],
    ['too-many-options', options.length > POLL_LIMITS.mostOptions],
    ['option-too-long', options.some((option) => option.length > POLL_LIMITS.optionLength)],
    ['duplicate-options', new Set(options).size < options.length],
    ['quiz-no-correct-option', draft.isQuiz && correctOption < 0],
    ['explanation-too-long', draft.isQuiz && explanation.length > POLL_LIMITS.explanationLength],
    [
      'explanation-too-many-lines',
      draft.isQuiz && explanation.split('\n').length - 1 > POLL_LIMITS.explanationLineBreaks,
    ],
  ];
  return rules.find(([, isBroken]) => isBroken)?.[0] ?? null;
}

/** A poll in Telegram's newer format; the main process converts it for the installed library. */
export interface InputMessagePoll {
  _: 'inputMessagePoll';
  question: Td.formattedText;
  options: Array<{ _: 'inputPollOption'; text: Td.formattedText }>;
  description: Td.formattedText;
  is_anonymous: boolean;
  allows_multiple_answers: boolean;
  allows_revoting: boolean;
  shuffle_options: boolean;
  hide_results_until_closes: boolean;
  open_period: number;
  close_date: number;
  is_closed: boolean;
  type:
    | { _: 'inputPollTypeQuiz'; correct_option_ids: number[]; explanation: Td.formattedText }
    | { _: 'inputPollTypeRegular'; allow_adding_options: boolean };
}

/**
 * The draft's flags are made consistent once more: `forceAnonymous` wins over the draft's choice,
 * and a quiz never allows multiple answers or revoting, whatever the draft says.
 */
export function buildInputMessagePoll(draft: PollDraft, { forceAnonymous = false } = {}): InputMessagePoll {
  // For a quiz, `correctOption` must not be -1 here, since it is sent as it is; validation rules
  // that out.
  const { question, options, correctOption, explanation } = tidy(draft);
  return {
    _: 'inputMessagePoll',
    question: plainFormattedText(question),
    options: options.map((option) => ({ _: 'inputPollOption', text: plainFormattedText(option) })),
    description: plainFormattedText(''),
    is_anonymous: forceAnonymous || draft.isAnonymous,
    allows_multiple_answers: draft.allowsMultipleAnswers && !draft.isQuiz,
    allows_revoting: !draft.isQuiz,
    shuffle_options: false,
    hide_results_until_closes: false,
    open_period: 0,
    close_date: 0,
    is_closed: false,
    type: draft.isQuiz
      ? {
          _: 'inputPollTypeQuiz',
          correct_option_ids: [correctOption],
          explanation: plainFormattedText(explanation),
        }
      : { _: 'inputPollTypeRegular', allow_adding_options: false },
  };
}
