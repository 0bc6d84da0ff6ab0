/*
 * Turns the shared retry state of a failed message or album into a button whose label and disabled
 * state agree: it can be clicked once a retry is allowed, not running and its waiting time is
 * over.
 */
import type * as Td from 'tdlib-types';
import { MessageFailedIcon } from '../../foundation/icons';
import styles from './FailedSendButton.module.css';
import { type ResendState, useResendMessage } from './useResendMessage';

/**
 * The order matters: a running retry hides an earlier error, and an error hides the countdown.
 */
function labelOf({ canRetry, isRetrying, retryError, retrySeconds }: ResendState): string {
  if (!canRetry) return 'Failed to send';
  if (isRetrying) return 'Retrying…';
  if (retryError) return `${retryError} Retry`;
  return retrySeconds > 0 ? `Failed to send. Retry in ${retrySeconds}s` : 'Failed to send. Retry';
}

/** Marks a message or album that could not be sent, and sends it again when clicked. */
export function FailedSendButton({ messages }: { messages: readonly Td.message[] }) {
  const state = useResendMessage(messages);
  if (!state.isFailed) return null;
  const label = labelOf(state);
  return (
    <button
      type="button"
      className={styles.button}
      aria-label={label}
      disabled={!state.canRetry || state.isRetrying || state.retrySeconds > 0}
      onClick={(event) => {
        // Keeps the click from also triggering the row around the button.
        event.stopPropagation();
        state.retry();
      }}
    >
      <MessageFailedIcon />
    </button>
  );
}
