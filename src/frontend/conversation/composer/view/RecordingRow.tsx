import { useRef } from 'react';
import { formatMediaDuration } from '../../../foundation/format';
import { Send } from '../../../foundation/icons';
import { useEscape, useFocusWhen } from '../../../foundation/ui';
import styles from './ComposerView.module.css';

interface RecordingRowProps {
  /** In seconds. */
  duration: number;
  onCancel(): void;
  onSend(): void;
}

/** Replaces the editor while a voice note is being recorded. */
export function RecordingRow({ duration, onCancel, onSend }: RecordingRowProps) {
  // Blocks Escape, which would close the chat and discard the recording.
  useEscape(() => {});
  // The button that began the recording has gone, and the focus with it. A key that was meant for the text must
  // neither send nor discard the recording.
  const row = useRef<HTMLFieldSetElement>(null);
  useFocusWhen(true, () => row.current?.focus());

  return (
    <fieldset ref={row} tabIndex={-1} aria-label="Recording" className={styles.recordingRow}>
      <button type="button" className={styles.pill} aria-label="Cancel recording" onClick={onCancel}>
        Cancel
      </button>
      <span role="timer" className={styles.duration}>
        {formatMediaDuration(duration)}
      </span>
      <button type="button" className={styles.send} aria-label="Send voice message" onClick={onSend}>
        <Send size={20} />
      </button>
    </fieldset>
  );
}
