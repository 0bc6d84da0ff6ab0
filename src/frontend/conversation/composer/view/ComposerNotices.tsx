/*
 * Shows the slow mode countdown and the send error, each only when there is one, inside one polite
 * live region. The region is rendered even when it is empty, because screen readers announce
 * changes reliably only in an element that already exists.
 */
import { formatCountdown } from '../../../foundation/format';
import { classNames } from '../../../foundation/ui';
import styles from './ComposerView.module.css';

interface ComposerNoticesProps {
  /** The remaining seconds of slow mode if the user has tried to send, otherwise 0. */
  countdown: number;
  /**
   * Null and an empty string both show nothing.
   */
  error: string | null;
  onDismissError(): void;
}

export function ComposerNotices({ countdown, error, onDismissError }: ComposerNoticesProps) {
  return (
    <div aria-live="polite" className={styles.notices}>
      {countdown > 0 && (
        <p className={styles.notice}>
          {`Slow Mode is active. You can send your next message in ${formatCountdown(countdown)}.`}
        </p>
      )}
      {error && (
        <button
          type="button"
          className={classNames(styles.notice, styles.error)}
          title="Dismiss"
          onClick={onDismissError}
        >
          {error}
        </button>
      )}
    </div>
  );
}
