/*
 * Lets the user write a poll or quiz and passes the finished content to `onSubmit`. `PollCreator`
 * holds the draft in state, and every change goes through `edit`, which also stores it in the
 * module-level `interrupted` map under `place`. The draft thus survives when the dialog is
 * unmounted together with its conversation. A successful submission or a confirmed discard removes
 * the entry, so that the next opening starts empty. Rows and modes are changed by the functions of
 * `pollEdits`; validation and conversion come from `pollDraft`.
 */
import { type KeyboardEvent, useId, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { errorMessageOr } from '../../../../shared/error-text';
import { formatCount } from '../../../foundation/format';
import { Add, Close } from '../../../foundation/icons';
import {
  Button,
  ConfirmDialog,
  Dialog,
  FieldInput,
  IconButton,
  Radio,
  SettingsCard,
  SwitchRow,
  TextArea,
} from '../../../foundation/ui';
import { useTelegramAction } from '../../../telegram/dialogs';
import styles from './CreatePollDialog.module.css';
import {
  buildInputMessagePoll,
  emptyPollDraft,
  filledOptionIndices,
  hasWords,
  type InputMessagePoll,
  POLL_LIMITS,
  POLL_VALIDATION_MESSAGES,
  type PollDraft,
  validatePollDraft,
} from './pollDraft';
import {
  addOption,
  canAddOption,
  canRemoveOption,
  removeOption,
  setMultipleAnswers,
  setOption,
  setQuiz,
} from './pollEdits';

interface CreatePollDialogProps {
  isOpen: boolean;
  onClose(): void;
  /** Resolves to an error message, which keeps the dialog open with its draft. */
  onSubmit(content: InputMessagePoll): Promise<string | null | undefined>;
  /**
   * Overrides the draft's own setting without changing it: the switch shows as on and disabled,
   * and the built poll is anonymous.
   */
  forceAnonymous?: boolean;
  /** Where the poll is being written, for as long as the program runs. */
  place: object;
}

/** The polls whose dialog went with its conversation, for instance because the user clicked a notification. */
const interrupted = new WeakMap<object, PollDraft>();

/** Every opening starts with an empty draft, or with one that was interrupted in the same place. */
export function CreatePollDialog({ isOpen, ...props }: CreatePollDialogProps) {
  // Unmounting while closed is what resets the state. The draft's initialiser runs once per mount,
  // so the `interrupted` map is read at each opening and not again afterwards.
  return isOpen ? <PollCreator {...props} /> : null;
}

function PollCreator({
  onClose,
  onSubmit,
  forceAnonymous = false,
  place,
}: Omit<CreatePollDialogProps, 'isOpen'>) {
  const [draft, setDraft] = useState(() => interrupted.get(place) ?? emptyPollDraft());
  const [isLeaving, setIsLeaving] = useState(false);
  // The input of each row by its index, so that Enter can move the focus. The rows fill it through
  // their ref callbacks.
  const optionInputs = useRef<Array<HTMLInputElement | null>>([]);
  // The shared name makes the radios of all rows one group; the generated id keeps it apart from
  // other groups on the page.
  const radioName = useId();

  const submit = useTelegramAction(
    async () => {
      // The draft is validated first, and `onSubmit` is not called if a rule is broken.
      const code = validatePollDraft(draft);
      const refusal = code
        ? POLL_VALIDATION_MESSAGES[code]
        : await onSubmit(buildInputMessagePoll(draft, { forceAnonymous }));
      // A broken rule and an error message from `onSubmit` both become an exception, so the action
      // fails, the dialog stays open and the next line is skipped. A refused poll therefore
      // remains in `interrupted`.
      if (refusal) throw new Error(refusal);
      // Done inside the action, so the entry also goes when the dialog was unmounted while the
      // answer was pending. Otherwise a poll already sent would come back as a draft.
      interrupted.delete(place);
    },
    {
      failed: "The poll wasn't sent",
      describeError: (error) => errorMessageOr(error, "Couldn't send the poll."),
      onSuccess: onClose,
    },
  );

  function discard() {
    // Without this, the next opening in the same place would restore the discarded draft.
    interrupted.delete(place);
    onClose();
  }

  // Only typed text is worth a question. A draft with nothing but changed switches or blank rows
  // is discarded at once.
  const leave = () => (hasWords(draft) ? setIsLeaving(true) : discard());

  // State and map must stay equal, so no change may bypass this function. It also clears the last
  // error, which described the draft before the change. `next` replaces the whole draft, so a
  // handler should combine its changes into one call.
  function edit(next: PollDraft) {
    setDraft(next);
    interrupted.set(place, next);
    submit.setError(null);
  }

  /** Adds a row first when the index is one past the last. */
  function focusOption(index: number) {
    // The new row's input exists only after React has rendered it, and `flushSync` makes that
    // happen before the focus call. With ten rows `addOption` returns the draft unchanged, no
    // input has index 10, and Enter in the last row leaves the focus where it is.
    if (index === draft.options.length) flushSync(() => edit(addOption(draft)));
    optionInputs.current[index]?.focus();
  }

  // Takes the index of the row to go to: the question passes 0, and the row at index 2 passes 3.
  const onEnterFocus = (index: number) => (event: KeyboardEvent) => {
    // During composition with an input method, Enter confirms the composed text and must not move
    // the focus.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    // Enter in an input can submit the surrounding form; here it should only move on.
    event.preventDefault();
    focusOption(index);
  };

  // Counts filled options, whereas `canAddOption` counts rows. With ten rows of which one is
  // blank, the text still offers one more option but the button is gone.
  const optionsLeft = POLL_LIMITS.mostOptions - filledOptionIndices(draft).length;
  return (
    <Dialog
      isOpen
      title={draft.isQuiz ? 'New quiz' : 'New poll'}
      description="Create a poll and send it to this chat"
      disableOutsideClose
      error={submit.error}
      busy={submit.busy}
      submitLabel="Create"
      busyLabel="Sending…"
      onSubmit={submit.run}
      onClose={leave}
    >
      <FieldInput
        fullWidth
        autoFocus
        label="Question"
        placeholder="Ask a question"
        maxLength={POLL_LIMITS.questionLength}
        value={draft.question}
        onChange={({ target }) => edit({ ...draft, question: target.value })}
        onKeyDown={onEnterFocus(0)}
      />

      <section className={styles.section}>
        <h3 className={styles.heading}>
          {draft.isQuiz ? 'Options · select the correct answer' : 'Poll options'}
        </h3>
        {draft.options.map((option, index) => {
          const number = index + 1;
          // The last row is an invitation to add an option, but only beyond the two required ones:
          // with three rows the third says 'Add an option', with two rows neither does.
          const isSpare = number === draft.options.length && number > POLL_LIMITS.fewestOptions;
          return (
            <div key={number} className={styles.option}>
              {draft.isQuiz && (
                <Radio
                  name={radioName}
                  className={styles.radio}
                  aria-label={`Mark option ${number} as correct`}
                  disabled={!option.trim()}
                  checked={draft.correctOptionIndex === index}
                  onChange={() => edit({ ...draft, correctOptionIndex: index })}
                />
              )}
              <FieldInput
                ref={(input) => {
                  optionInputs.current[index] = input;
                }}
                fullWidth
                aria-label={`Option ${number}`}
                placeholder={isSpare ? 'Add an option' : `Option ${number}`}
                maxLength={POLL_LIMITS.optionLength}
                value={option}
                onChange={({ target }) => edit(setOption(draft, index, target.value))}
                onKeyDown={onEnterFocus(index + 1)}
              />
              {canRemoveOption(draft) && (
                <IconButton
                  size="sm"
                  aria-label={`Remove option ${number}`}
                  onClick={() => edit(removeOption(draft, index))}
                >
                  <Close />
                </IconButton>
              )}
            </div>
          );
        })}
        <div className={styles.more}>
          {optionsLeft > 0
            ? `You can add ${formatCount(optionsLeft, 'more option')}.`
            : "You've reached the maximum number of options."}
          {canAddOption(draft) && (
            <Button
              variant="tertiary"
              size="sm"
              icon={<Add />}
              onClick={() => focusOption(draft.options.length)}
            >
              Add an option
            </Button>
          )}
        </div>
      </section>

      <SettingsCard title="Settings">
        <SwitchRow
          label="Anonymous voting"
          description={forceAnonymous && 'Polls in channels are always anonymous.'}
          disabled={forceAnonymous}
          checked={forceAnonymous || draft.isAnonymous}
          onChange={(isAnonymous) => edit({ ...draft, isAnonymous })}
        />
        <SwitchRow
          label="Multiple answers"
          checked={draft.allowsMultipleAnswers}
          onChange={(isOn) => edit(setMultipleAnswers(draft, isOn))}
        />
        <SwitchRow
          label="Quiz mode"
          description="Polls in quiz mode have one correct answer. Users can't revoke their answers."
          checked={draft.isQuiz}
          onChange={(isOn) => edit(setQuiz(draft, isOn))}
        />
      </SettingsCard>

      {draft.isQuiz && (
        <TextArea
          fullWidth
          rows={2}
          label="Explanation"
          placeholder="Add a comment (optional)"
          hint="Users will see this comment after choosing a wrong answer."
          maxLength={POLL_LIMITS.explanationLength}
          value={draft.explanation}
          onChange={({ target }) => edit({ ...draft, explanation: target.value })}
        />
      )}
      <ConfirmDialog
        isOpen={isLeaving}
        heading="Discard this poll?"
        message="What you have typed will be lost."
        confirmLabel="Discard"
        confirmVariant="danger"
        cancelLabel="Keep editing"
        onConfirm={discard}
        onClose={() => setIsLeaving(false)}
      />
    </Dialog>
  );
}
