/*
 * Collects feedback and submits it through the bridge. The outer component mounts the inner one
 * for the length of one opening, and the inner one shows one of three dialogs: a notice with an
 * e-mail address if the account was not active at the opening, the form, or the thanks once the
 * form was sent. useAsyncAction runs the submission and supplies the busy state and the error that
 * the form displays.
 */
import { VisuallyHidden } from 'radix-ui';
import { useId, useState } from 'react';
import type { PayloadOf } from '../../../core/bridge/contract';
import { supportEmail } from '../../foundation/config';
import { CircleCheck } from '../../foundation/icons';
import { useAsyncAction } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { useAccountLifecycle } from '../../foundation/session';
import {
  Button,
  Dialog,
  EmptyState,
  ExternalLink,
  FieldInput,
  Select,
  Text,
  TextArea,
} from '../../foundation/ui';
import styles from './Feedback.module.css';
import { feedbackTexts } from './feedbackTexts';

/**
 * Both limits are applied by the fields to the text as typed, so surrounding spaces count although
 * they are trimmed before sending.
 */
const TITLE_MAX_CHARS = 100;
const MESSAGE_MAX_CHARS = 2000;

/**
 * Derived from the bridge's contract, so a change to the payload shows up here as a type error.
 */
export type FeedbackSubmission = PayloadOf<'feedback:submit'>;
export type FeedbackCategory = FeedbackSubmission['category'];

const categories: ReadonlyArray<{ value: FeedbackCategory; label: string }> = [
  { value: 'BUG', label: 'Bug' },
  { value: 'IDEA', label: 'Idea' },
  { value: 'IMPROVEMENT', label: 'Improvement' },
  { value: 'OTHER', label: 'Other' },
];

/**
 * Reads the bridge at the time of the call, so the module can be loaded where the bridge does not
 * exist.
 */
const submitFeedback = (submission: FeedbackSubmission) => window.zulvo.feedback.submit(submission);

export interface FeedbackDialogProps {
  isOpen: boolean;
  onClose(): void;
  /**
   * Takes the place of the bridge call when given. It must reject on failure, because the resolved
   * value is not looked at.
   */
  submit?(submission: FeedbackSubmission): Promise<unknown>;
}

/** The form is reset at each opening. */
export function FeedbackDialog({ isOpen, ...rest }: FeedbackDialogProps) {
  // Unmounting is what discards the text, the error and the sent flag; passing the flag down
  // instead would carry them into the next opening.
  return isOpen ? <OpenFeedbackDialog {...rest} /> : null;
}

function OpenFeedbackDialog({ onClose, submit = submitFeedback }: Omit<FeedbackDialogProps, 'isOpen'>) {
  const { active } = useAccountLifecycle();
  // The first render decides for the whole opening. It works the other way too: signing in while
  // the notice is shown does not turn it into the form until the dialog is opened again.
  const [canSend] = useState(active); // keeps the text if the account is locked while the user is writing
  const categoryId = useId();
  // Empty means that nothing is chosen. The cast in the submission relies on the Send button being
  // disabled in that case.
  const [category, setCategory] = useState('');
  const [title, setTitle] = useState('');
  const [message, setMessage] = useState('');
  const [isSent, setIsSent] = useState(false);
  // Trims on sending rather than on typing, which would swallow the space between two words as it
  // is typed: ' Crash ' is sent as 'Crash'.
  const send = useAsyncAction(
    () => submit({ category: category as FeedbackCategory, title: title.trim(), message: message.trim() }),
    {
      onSuccess: () => setIsSent(true),
      // The log gets the real error and the user a fixed sentence. The form stays with its text,
      // so the user can try again.
      describeError(error) {
        logFailure('Failed to submit beta feedback', error);
        return 'Could not send your feedback. Please try again.';
      },
    },
  );

  // The early returns come after all the hooks, because React needs the same hooks in the same
  // order on each render.
  if (!canSend) {
    return (
      <Dialog
        isOpen
        title={feedbackTexts.heading}
        onClose={onClose}
        actions={<Button onClick={onClose}>Close</Button>}
      >
        <Text variant="body-small">
          Feedback can be sent from here once you are signed in. Until then, write to{' '}
          <ExternalLink className={styles.link} href={`mailto:${supportEmail}`}>
            {supportEmail}
          </ExternalLink>
          .
        </Text>
      </Dialog>
    );
  }
  if (isSent) {
    return (
      <Dialog
        isOpen
        title={feedbackTexts.heading}
        onClose={onClose}
        actions={
          <Button autoFocus onClick={onClose}>
            Done
          </Button>
        }
      >
        <EmptyState
          role="status"
          icon={<CircleCheck />}
          title="Thanks for the feedback!"
          description={feedbackTexts.thanks}
        />
      </Dialog>
    );
  }
  // The fields are disabled during sending, so the text on screen stays the text that was
  // submitted. The check for Send trims as the submission does, so a title of spaces alone does
  // not enable it.
  return (
    <Dialog
      isOpen
      holdWhileBusy
      title={feedbackTexts.heading}
      description={
        <>
          <VisuallyHidden.Root>{feedbackTexts.description}</VisuallyHidden.Root>
          <p>Tell us what is broken, confusing, or missing.</p>
        </>
      }
      busy={send.busy}
      error={send.error}
      submitLabel="Send"
      busyLabel="Sending…"
      submitDisabled={!category || !title.trim() || !message.trim()}
      onSubmit={send.run}
      onClose={onClose}
    >
      <div className={styles.field}>
        <label className={styles.label} htmlFor={categoryId}>
          Category
        </label>
        <Select
          id={categoryId}
          fullWidth
          aria-label="Feedback category"
          placeholder="Choose a category"
          options={categories}
          value={category}
          disabled={send.busy}
          onChange={setCategory}
        />
      </div>
      <FieldInput
        fullWidth
        label="Title"
        aria-label="Feedback title"
        placeholder="Briefly summarize your feedback"
        maxLength={TITLE_MAX_CHARS}
        value={title}
        disabled={send.busy}
        onChange={(event) => setTitle(event.target.value)}
      />
      <TextArea
        fullWidth
        rows={6}
        label="Details"
        aria-label="Feedback details"
        placeholder="Tell us what happened or what you would like to see"
        maxLength={MESSAGE_MAX_CHARS}
        value={message}
        disabled={send.busy}
        onChange={(event) => setMessage(event.target.value)}
      />
    </Dialog>
  );
}
