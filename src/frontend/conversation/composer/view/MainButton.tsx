import { formatCountdown } from '../../../foundation/format';
import { Mic, Send } from '../../../foundation/icons';
import styles from './ComposerView.module.css';
import { keepEditorFocus } from './keepEditorFocus';

interface MainButtonProps {
  /** Seconds of slow mode left. */
  countdown: number;
  hasContent: boolean;
  isEditMode: boolean;
  onSend(): void;
  onRecord(): void;
}

/** The timer of slow mode, else the way to send, else the microphone. */
export function MainButton({ countdown, hasContent, isEditMode, onSend, onRecord }: MainButtonProps) {
  if (countdown > 0) {
    return (
      <button type="button" className={styles.pill} onMouseDown={keepEditorFocus} onClick={onSend}>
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
        disabled={!hasContent}
        onMouseDown={keepEditorFocus}
        onClick={onSend}
      >
        <Send size={20} />
      </button>
    );
  }
  return (
    // The key makes it another button than "send", so that a repeated key press does not open the microphone.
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
