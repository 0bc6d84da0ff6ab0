import { useEffect, useEffectEvent, useMemo, useReducer, useSyncExternalStore } from 'react';
import type * as Td from 'tdlib-types';
import {
  canRetryFailedSend,
  failedSendingState,
  failedSendKey,
  failedSendRegistry,
  failedSendsVersion,
  notifyFailedSends,
  subscribeFailedSends,
  trackFailedSend,
} from '../../foundation/stores';
import { retryFailedSend, trackSendOutcomes } from './failedSendRetry';

export interface ResendState {
  isFailed: boolean;
  /** Telegram allows a retry, now or after `retrySeconds`. */
  canRetry: boolean;
  retrySeconds: number;
  isRetrying: boolean;
  /** Why the last retry failed. */
  retryError: string | null;
  retry(): void;
}

const COUNTDOWN_TICK_MS = 250;

const sendingStateText = (message: Td.message) => JSON.stringify(message.sending_state ?? null);

/** Brings the registry in line with a message on screen; what Telegram has reported itself counts more. */
function reconcile(message: Td.message): void {
  const key = failedSendKey(message);
  const entry = failedSendRegistry.get(key);
  const isCurrent = failedSendingState(message)
    ? entry && (entry.authoritative || sendingStateText(entry.message) === sendingStateText(message))
    : !entry;
  if (isCurrent) return;
  failedSendRegistry.delete(key);
  trackFailedSend(message);
  notifyFailedSends();
}

/** The failure and the retry of an outgoing message, the same wherever the message shows. */
export function useResendMessage(message: Td.message): ResendState {
  useSyncExternalStore(subscribeFailedSends, failedSendsVersion);
  const key = failedSendKey(message);
  const sending = `${key} ${sendingStateText(message)}`;

  // While rendering, so that the first frame has the countdown; only once, so that a cleared registry stays empty.
  // biome-ignore lint/correctness/useExhaustiveDependencies: `sending` stands for the message.
  useMemo(() => trackFailedSend(message), [sending]);

  const onSendingChanged = useEffectEvent(() => {
    trackSendOutcomes();
    reconcile(message);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs for each sending state of each message.
  useEffect(() => onSendingChanged(), [sending]);

  const entry = failedSendRegistry.get(key);
  const retrySeconds = entry ? Math.max(0, Math.ceil((entry.deadline - Date.now()) / 1000)) : 0;
  const isCountingDown = retrySeconds > 0;
  const [, redraw] = useReducer((ticks: number) => ticks + 1, 0);
  useEffect(() => {
    if (!isCountingDown) return;
    const timer = setInterval(redraw, COUNTDOWN_TICK_MS);
    return () => clearInterval(timer);
  }, [isCountingDown]);

  const latest = entry?.message ?? message;
  return {
    isFailed: Boolean(failedSendingState(message) && failedSendingState(latest)),
    canRetry: canRetryFailedSend(latest),
    retrySeconds,
    isRetrying: entry?.isRetrying ?? false,
    retryError: entry?.retryError ?? null,
    retry() {
      if (entry) void retryFailedSend(entry);
    },
  };
}
