/*
 * Shows a poll as choices until the user has voted or the poll is closed, and as results from then
 * on. Votes go out through invokeSetPollAnswer; the component itself keeps only the selection,
 * while counts and chosen options come from the poll in the message. PollChoices draws the options
 * as radio buttons or checkboxes, PollResult as bars with a mark for the verdict. Retracting is a
 * vote with an empty list.
 */
import { useState } from 'react';
import { errorMessageOr } from '../../../shared/error-text';
import { formatCount } from '../../foundation/format';
import { Check, Close } from '../../foundation/icons';
import { useAsyncAction } from '../../foundation/kit';
import { Button, ButtonGrid, classNames, SpokenText } from '../../foundation/ui';
import {
  buildPollViewModel,
  type PollOptionViewModel,
  type PollViewModel,
  pollHeaderLabel,
  pollVoteCountLabel,
} from '../../telegram/content';
import { invokeSetPollAnswer } from '../../telegram/data';
import { MessageBubble } from '../bubble';
import contentStyles from './content.module.css';
import type { ContentProps } from './contentProps';
import styles from './PollMessage.module.css';

/** Keeps a single vote among hundreds visible. */
const MIN_BAR_PERCENT = 2;

/**
 * Keyed by what verdictOf returns; a new verdict there needs a label here.
 */
const VERDICT_LABELS = { wrong: 'Your answer (incorrect)', correct: 'Correct answer', chosen: 'Your vote' };

export function PollMessage(props: ContentProps<'messagePoll'>) {
  const { message } = props;
  const poll = buildPollViewModel(props.content.poll);
  const showsResults = poll.hasVoted || poll.isClosed;
  const [selection, setSelection] = useState<number[]>([]);
  const [isExplained, setExplained] = useState(false);
  // Setting state during render makes React render again at once. The length check ends this: each
  // [] is a new array, so without it the renders would not stop. It also means that the choices
  // start out empty after a vote is retracted.
  if (showsResults && selection.length > 0) setSelection([]);

  // The poll's new state arrives as an update of the message.
  const vote = useAsyncAction(
    async (options: number[]) => {
      try {
        await invokeSetPollAnswer(message.chat_id, message.id, options);
      } catch (error) {
        // A single choice was marked and sent in one step, so a failed vote must remove the mark.
        // With several answers the marks stay, and the user can press Vote again without choosing
        // anew.
        if (!poll.allowsMultipleAnswers) setSelection([]);
        // Thrown on so that useAsyncAction sees the failure and can describe it; swallowed here,
        // the vote would look like a success.
        throw error;
      }
    },
    { describeError: (error) => errorMessageOr(error, "Couldn't submit your vote.") },
  );
  // Covers the request made here as well as a vote that the poll itself reports as under way.
  const isBusy = vote.busy || poll.isBeingChosen;
  // A message has a sending state while it is being sent or after sending failed, and there is no
  // poll to vote in yet.
  const canVote = !isBusy && !message.sending_state;
  const isPickingMany = poll.allowsMultipleAnswers && !showsResults;
  // Held back until the results show, since the explanation of a quiz can give the answer away.
  const hasExplanation = poll.isQuiz && showsResults && poll.explanation !== '';

  // A single choice is sent at once; with several answers a click only toggles the index, and the
  // Vote button sends the list. The list stays ascending: [0, 3] and a click on 1 give [0, 1, 3],
  // and another click on 3 gives [0, 1]. The comparison is numeric because the default sort
  // compares as text and would put 10 before 9.
  function choose(index: number) {
    if (!poll.allowsMultipleAnswers) {
      setSelection([index]);
      vote.run([index]);
    } else if (selection.includes(index)) setSelection(selection.filter((other) => other !== index));
    else setSelection([...selection, index].sort((a, b) => a - b));
  }

  return (
    <MessageBubble {...props} width={320}>
      {/* The group of choices says it too. */}
      <div className={styles.question} aria-hidden={!showsResults}>
        {poll.question}
      </div>
      <div className={styles.line}>
        <span>
          {pollHeaderLabel(poll)} {isPickingMany && '· Choose one or more'}
        </span>
        {hasExplanation && (
          <button
            type="button"
            className={contentStyles.link}
            aria-expanded={isExplained}
            onClick={() => setExplained(!isExplained)}
          >
            {isExplained ? 'Hide explanation' : 'Explanation'}
          </button>
        )}
      </div>
      {hasExplanation && isExplained && <div className={styles.explanation}>{poll.explanation}</div>}
      {showsResults ? (
        <ul className={styles.options}>
          {poll.options.map((option) => (
            <PollResult key={option.index} poll={poll} option={option} />
          ))}
        </ul>
      ) : (
        <>
          <PollChoices poll={poll} selection={selection} onChoose={canVote ? choose : undefined} />
          {/* Whoever listens to the whole message hears only the name of the group. */}
          <SpokenText>{poll.options.map(({ text }) => text).join(', ')}</SpokenText>
        </>
      )}
      {vote.error && (
        <div role="alert" className={styles.error}>
          {vote.error}
        </div>
      )}
      <div className={styles.line}>
        {pollVoteCountLabel(poll.totalVoterCount, poll.isQuiz)}
        {isPickingMany && (
          <Button size="sm" disabled={!canVote || selection.length === 0} onClick={() => vote.run(selection)}>
            Vote
          </Button>
        )}
        {poll.hasVoted && !poll.isClosed && poll.allowsRevoting && !isBusy && (
          <button type="button" className={contentStyles.link} onClick={() => vote.run([])}>
            Retract vote
          </button>
        )}
      </div>
    </MessageBubble>
  );
}

interface PollChoicesProps {
  poll: PollViewModel;
  selection: readonly number[];
  /** Absent while voting is not possible. */
  onChoose?: (index: number) => void;
}

/**
 * Without onChoose the buttons are disabled and the group leaves the tab order. Otherwise Tab
 * stops at the group and not at each choice, as the buttons have a tabIndex of -1.
 */
function PollChoices({ poll, selection, onChoose }: PollChoicesProps) {
  const [listRole, role] = poll.allowsMultipleAnswers ? ['group', 'checkbox'] : ['radiogroup', 'radio'];
  return (
    <ButtonGrid
      className={styles.options}
      role={listRole}
      aria-label={poll.question}
      tabIndex={onChoose ? 0 : undefined}
    >
      {poll.options.map(({ index, text, isBeingChosen }) => {
        // A vote under way is marked from the poll's own state, so the mark is there even if the
        // local selection is empty, for instance after the row was mounted again.
        const isChecked = isBeingChosen || selection.includes(index);
        return (
          <button
            key={index}
            type="button"
            tabIndex={-1}
            className={styles.choice}
            {...{ role, 'aria-checked': isChecked }}
            disabled={!onChoose}
            onClick={() => onChoose?.(index)}
          >
            <span className={styles.marker}>{isChecked && <Check size={14} />}</span>
            {text}
          </button>
        );
      })}
    </ButtonGrid>
  );
}

/**
 * In a quiz, correct options are marked whether the user chose them or not. If option 2 is correct
 * and the user chose 0, then 2 is 'correct', 0 is 'wrong', and the rest have no verdict and no
 * badge. An ordinary poll marks just the user's own votes, as 'chosen'.
 */
function verdictOf(poll: PollViewModel, { index, isChosen }: PollOptionViewModel) {
  if (poll.isQuiz && poll.correctOptionIds.includes(index)) return 'correct';
  if (!isChosen) return undefined;
  return poll.isQuiz ? 'wrong' : 'chosen';
}

function PollResult({ poll, option }: { poll: PollViewModel; option: PollOptionViewModel }) {
  // An option with one voter and a percentage of 0 still gets a bar 2% wide, though the text says
  // 0%. An option without voters gets no bar.
  const { text, voterCount, votePercentage } = option;
  const verdict = verdictOf(poll, option);
  // Options that tie all win: counts of 5, 5 and 2 mark the first two. The check for more than
  // zero keeps a closed poll without votes from marking each option, since 0 <= 0 holds for all of
  // them.
  const isWinner =
    poll.isClosed && voterCount > 0 && poll.options.every((other) => other.voterCount <= voterCount);
  return (
    <li
      className={styles.result}
      data-verdict={verdict}
      aria-label={`${text}: ${votePercentage}%, ${formatCount(voterCount, 'vote')}`}
    >
      <span className={classNames(styles.percentage, isWinner && styles.winner)}>{votePercentage}%</span>
      <span>{text}</span>
      {verdict && (
        <span
          className={styles.badge}
          role="img"
          aria-label={VERDICT_LABELS[verdict]}
          title={VERDICT_LABELS[verdict]}
        >
          {verdict === 'wrong' ? <Close size={16} /> : <Check size={16} />}
        </span>
      )}
      <span
        className={styles.bar}
        style={{ width: `${voterCount > 0 ? Math.max(votePercentage, MIN_BAR_PERCENT) : 0}%` }}
      />
    </li>
  );
}
