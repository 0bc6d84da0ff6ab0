/*
 * Checks the draft rules by calling the functions directly, and the dialog by simulated typing and
 * clicking. The cases vary two base drafts, `poll` and `quiz`. The dialog's map of interrupted
 * drafts outlives a test, so each test uses `place` objects of its own to start without a leftover
 * draft.
 */
import { act, cleanup, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, expect, it, vi } from 'vitest';
import { deferred, renderInPage } from '../../../foundation/testing';
import { CreatePollDialog } from './CreatePollDialog';
import { emptyPollDraft, type PollDraft, validatePollDraft } from './pollDraft';
import { removeOption, setMultipleAnswers, setOption } from './pollEdits';

// Without unmounting, the next test's queries by label or role could match a dialog left from the
// previous one.
afterEach(cleanup);

/**
 * The blank middle row makes row and option indices differ: 'No' is row 2 here but option 1 once
 * blank rows are dropped.
 */
const poll: PollDraft = { ...emptyPollDraft(), question: 'Lunch?', options: ['Yes', '', 'No'] };
const quiz: PollDraft = { ...poll, isQuiz: true, correctOptionIndex: 2 };

// The length and count cases exceed their limit by one, such as 256 characters against 255.
// Options are compared after trimming but with their case, so ' Yes ' repeats 'Yes' while 'yes'
// does not. An overlong explanation passes outside a quiz, and a final line break is trimmed
// before breaks are counted. Index 1 of the quiz is its blank row, which can't be the correct
// answer.
it.each<[PollDraft, string | null]>([
  [{ ...poll, question: ' ' }, 'question-empty'],
  [{ ...poll, question: 'q'.repeat(256) }, 'question-too-long'],
  [{ ...poll, options: ['Yes', ' '] }, 'too-few-options'],
  [{ ...poll, options: [...'abcdefghijk'] }, 'too-many-options'],
  [{ ...poll, options: ['a', 'b'.repeat(101)] }, 'option-too-long'],
  [{ ...poll, options: ['Yes', ' Yes '] }, 'duplicate-options'],
  [{ ...poll, options: ['Yes', 'yes'], explanation: 'e'.repeat(201) }, null],
  [{ ...quiz, correctOptionIndex: 1 }, 'quiz-no-correct-option'],
  [{ ...quiz, explanation: 'e'.repeat(201) }, 'explanation-too-long'],
  [{ ...quiz, explanation: 'a\nb\nc\nd' }, 'explanation-too-many-lines'],
  [{ ...quiz, explanation: 'a\nb\nc\n' }, null],
])('validates draft %#', (draft, code) => {
  expect(validatePollDraft(draft)).toBe(code);
});

it('keeps the correct answer on its row, and the rows within their limit', () => {
  expect(removeOption(quiz, 0).correctOptionIndex).toBe(1);
  expect(removeOption(quiz, 2).correctOptionIndex).toBeNull();
  expect(setMultipleAnswers(quiz, true)).toMatchObject({ isQuiz: false, correctOptionIndex: null });
  // Text in the last row normally adds another, but ten rows are the maximum.
  expect(setOption({ ...poll, options: [...'abcdefghij'] }, 9, 'z').options).toHaveLength(10);
});

it('builds a quiz by keyboard, and keeps it when Telegram refuses', async () => {
  const user = userEvent.setup();
  // The first submission is refused with a message, and later ones succeed.
  const onSubmit = vi.fn().mockResolvedValueOnce('Not now').mockResolvedValue(null);
  const onClose = vi.fn();
  render(<CreatePollDialog isOpen forceAnonymous place={{}} onSubmit={onSubmit} onClose={onClose} />);
  // The third Enter is pressed in the still empty second row and adds a third, which receives 'b'.
  // The rows are then 'a', blank, 'b' and a new blank one, so the answer marked below is option 3.
  await user.keyboard('Q{Enter}a{Enter}{Enter}b');
  await user.click(screen.getByRole('switch', { name: 'Quiz mode' }));
  await user.click(screen.getByRole('radio', { name: 'Mark option 3 as correct' }));
  await user.keyboard('{Escape}');
  await user.click(await screen.findByRole('button', { name: 'Keep editing' }));
  expect(onClose).not.toHaveBeenCalled();
  await user.click(screen.getByRole('button', { name: 'Create' }));
  expect((await screen.findByRole('alert')).textContent).toContain('Not now');
  expect(onClose).not.toHaveBeenCalled();

  await user.click(screen.getByRole('button', { name: 'Create' }));
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  // Row index 2 was marked, but the blank row before it is dropped, so the correct option becomes
  // 1.
  expect(onSubmit.mock.lastCall?.[0]).toMatchObject({
    options: [{ text: { text: 'a' } }, { text: { text: 'b' } }],
    is_anonymous: true,
    allows_revoting: false,
    type: { _: 'inputPollTypeQuiz', correct_option_ids: [1] },
  });
});

it('keeps a poll whose conversation is left, unless it was sent, until the user discards it', async () => {
  const [here, there] = [{}, {}];
  const answer = deferred<string | null>();
  // Unmounts the dialog as leaving a conversation does, opens it for `place` and returns the
  // question it starts with.
  function question(place: object) {
    cleanup();
    renderInPage(
      <CreatePollDialog isOpen place={place} onSubmit={() => answer.promise} onClose={() => {}} />,
    );
    return screen.getByLabelText<HTMLInputElement>('Question').value;
  }
  question(here);
  await userEvent.keyboard('Where?{Enter}Here{Enter}There');
  // The array is evaluated in order: the other place opens empty, and going back restores the
  // draft.
  expect([question(there), question(here)]).toEqual(['', 'Where?']);
  await userEvent.click(screen.getByRole('button', { name: 'Create' }));
  // Leaves while the submission is still pending. Its later success must still remove the draft,
  // although its dialog is gone.
  question(there);
  await act(async () => answer.resolve(null));
  expect(question(here)).toBe('');

  await userEvent.keyboard('When?');
  expect(question(here)).toBe('When?');
  await userEvent.keyboard('{Escape}');
  await userEvent.click(await screen.findByRole('button', { name: 'Discard' }));
  expect(question(here)).toBe('');
});
