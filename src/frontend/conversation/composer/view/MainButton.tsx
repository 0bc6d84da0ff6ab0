import { formatCountdown } from '../../../foundation/format';
import { Mic, Send } from '../../../foundation/icons';
import { Spinner } from '../../../foundation/ui';
import styles from './ComposerView.module.css';

interface MainButtonProps {
  /** Seconds of slow mode left. */
  countdown: number;
  hasContent: boolean;
  isEditMode: boolean;
  /** Whether an edit is being saved. */
  isBusy: boolean;
  onSend(): void;
  onRecord(): void;
}

/** Shows the slow mode timer, otherwise the send button, otherwise the microphone. */
export function MainButton({ countdown, hasContent, isEditMode, isBusy, onSend, onRecord }: MainButtonProps) {
  if (countdown > 0) {
    return (
      <button key="send" type="button" className={styles.pill} onClick={onSend}>
        {formatCountdown(countdown)}
      </button>
    );
  }
  if (hasContent || isEditMode) {
    return (
      <button
        key="send"
        type="button"
        className={styles.send}
        aria-label="Send message"
        aria-busy={isBusy}
        disabled={!hasContent || isBusy}
        onClick={onSend}
      >
        {isBusy ? <Spinner size={20} /> : <Send size={20} />}
      </button>
    );
  }
  return (
    // A separate key creates a new button: neither Enter held on "send" nor a double click on it starts a recording.
    <button
      key="record"
      type="button"
      className={styles.button}
      aria-label="Record voice message"
      onClick={onRecord}
    >
      <Mic size={20} />
    </button>
  );
}
