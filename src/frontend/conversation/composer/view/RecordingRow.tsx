import { formatMediaDuration } from '../../../foundation/format';
import { Send } from '../../../foundation/icons';
import { useEscape } from '../../../foundation/ui';
import styles from './ComposerView.module.css';

interface RecordingRowProps {
  /** In seconds. */
  duration: number;
  onCancel(): void;
  onSend(): void;
}

/** Stands in the editor's place while a voice note is recorded. */
export function RecordingRow({ duration, onCancel, onSend }: RecordingRowProps) {
  // Closing the chat would throw the recording away.
  useEscape(() => {});

  return (
    <div className={styles.recordingRow}>
      <button type="button" className={styles.pill} aria-label="Cancel recording" onClick={onCancel}>
        Cancel
      </button>
      <span role="timer" className={styles.duration}>
        {formatMediaDuration(duration)}
      </span>
      <button
        type="button"
        className={styles.send}
        aria-label="Send voice message"
        // biome-ignore lint/a11y/noAutofocus: the button that began the recording has gone, and the focus with it.
        autoFocus
        onClick={onSend}
      >
        <Send size={20} />
      </button>
    </div>
  );
}
