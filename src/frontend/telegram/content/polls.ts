/*
 * Converts a poll, whose fields may come in several shapes, into one view model without optional
 * fields, and words the labels shown with it. The display order is settled first, the options are
 * built in that order, and the poll-wide voting flags are then derived from those options. Whether
 * the poll is a quiz decides which of the remaining fields count. The preview text is made from
 * the raw poll instead, so it needs no view model.
 */
import type * as Td from 'tdlib-types';

/** A poll in the format of any recent TDLib version. */
interface PollSource {
  question?: string | { text?: string };
  options?: readonly Partial<Td.pollOption>[];
  option_order?: readonly number[];
  total_voter_count?: number;
  is_anonymous?: boolean;
  is_closed?: boolean;
  /**
   * Takes precedence over the flag inside the type, even when it is false.
   */
  allows_multiple_answers?: boolean;
  allows_revoting?: boolean;
  type?: {
    _: Td.PollType['_'];
    allow_multiple_answers?: boolean;
    correct_option_id?: number;
    /**
     * Preferred to the single id whenever present, even if the list is empty.
     */
    correct_option_ids?: readonly number[];
    explanation?: { text?: string };
  };
}

export interface PollOptionViewModel {
  /** The position in Telegram's list of options, which identifies the option in a vote. */
  index: number;
  text: string;
  voterCount: number;
  /** 0 to 100. */
  votePercentage: number;
  isChosen: boolean;
  isBeingChosen: boolean;
}

export interface PollViewModel {
  question: string;
  /** In display order. */
  options: PollOptionViewModel[];
  totalVoterCount: number;
  isAnonymous: boolean;
  isClosed: boolean;
  isQuiz: boolean;
  allowsMultipleAnswers: boolean;
  allowsRevoting: boolean;
  /** Indexes of a quiz's correct options, once Telegram has revealed them. */
  correctOptionIds: readonly number[];
  explanation: string;
  hasVoted: boolean;
  /** A vote for this option is being sent. */
  isBeingChosen: boolean;
}

function pollQuestionText(poll: PollSource | null | undefined): string {
  const question = poll?.question;
  return typeof question === 'string' ? question : (question?.text ?? '');
}

/**
 * A missing or blank question falls back to the word "Poll".
 */
export function pollPreviewText(poll: PollSource | null | undefined): string {
  return `📊 ${pollQuestionText(poll).trim() || 'Poll'}`;
}

/** The poll's own order if it contains every option exactly once. */
function optionOrder({ options = [], option_order: order }: PollSource): readonly number[] {
  const indexes = options.map((_option, index) => index);
  // Equal length together with the presence of every index rules out duplicates and unknown
  // indexes. For three options, [2, 2, 1] has the right length but lacks 0, so the list order is
  // used.
  return order?.length === indexes.length && indexes.every((index) => order.includes(index))
    ? order
    : indexes;
}

function correctOptionIds({ type }: PollSource): readonly number[] {
  // -1 stands for a missing id, because 0 is a valid one: it names the first option.
  const onlyId = type?.correct_option_id ?? -1;
  return type?.correct_option_ids ?? (onlyId >= 0 ? [onlyId] : []);
}

export function buildPollViewModel(poll: PollSource): PollViewModel {
  const isQuiz = poll.type?._ === 'pollTypeQuiz';
  // The index is the position in the source list, not on screen. With the order [2, 0, 1] the
  // first option shown has index 2.
  const options = optionOrder(poll).map((index) => {
    const option = poll.options?.[index];
    return {
      index,
      text: option?.text?.text ?? '',
      voterCount: option?.voter_count ?? 0,
      votePercentage: Math.min(100, Math.max(0, option?.vote_percentage ?? 0)),
      isChosen: Boolean(option?.is_chosen),
      isBeingChosen: Boolean(option?.is_being_chosen),
    };
  });
  // A quiz always has multiple answers and revoting off, whatever the poll reports. Other polls
  // allow revoting unless told otherwise, but multiple answers only when a flag says so.
  return {
    question: pollQuestionText(poll),
    options,
    totalVoterCount: poll.total_voter_count ?? 0,
    isAnonymous: Boolean(poll.is_anonymous),
    isClosed: Boolean(poll.is_closed),
    isQuiz,
    allowsMultipleAnswers:
      !isQuiz && Boolean(poll.allows_multiple_answers ?? poll.type?.allow_multiple_answers),
    allowsRevoting: !isQuiz && (poll.allows_revoting ?? true),
    correctOptionIds: isQuiz ? correctOptionIds(poll) : [],
    explanation: isQuiz ? (poll.type?.explanation?.text ?? '') : '',
    hasVoted: options.some((option) => option.isChosen),
    isBeingChosen: options.some((option) => option.isBeingChosen),
  };
}

/**
 * Being closed outranks the rest, so a closed quiz also reads "Final results".
 */
export function pollHeaderLabel({ isClosed, isQuiz, isAnonymous }: PollViewModel): string {
  if (isClosed) return 'Final results';
  if (isQuiz) return isAnonymous ? 'Anonymous Quiz' : 'Quiz';
  return isAnonymous ? 'Anonymous Poll' : 'Public Poll';
}

export function pollVoteCountLabel(count: number, isQuiz: boolean): string {
  if (count === 0) return isQuiz ? 'No answers yet' : 'No votes yet';
  return `${count.toLocaleString()} ${isQuiz ? 'answer' : 'vote'}${count === 1 ? '' : 's'}`;
}
