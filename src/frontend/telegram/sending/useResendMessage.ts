import { useEffect, useEffectEvent, useLayoutEffect, useReducer } from 'react';
import type * as Td from 'tdlib-types';
import {
  canRetryFailedSend,
  failedSendingState,
  failedSendKey,
  recordShownMessage,
  retryFailedSends,
  trackSendOutcomes,
  useFailedSendsStore,
} from './failedSends';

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

/** The failure and retry state of an outgoing message or album, shared by all places that show it. */
export function useResendMessage(messages: readonly Td.message[]): ResendState {
  const entries = useFailedSendsStore((state) => state.entries);
  const sending = JSON.stringify(messages.map((message) => [failedSendKey(message), message.sending_state]));
  const onSendingChanged = useEffectEvent(() => {
    trackSendOutcomes();
    messages.forEach(recordShownMessage);
  });
  // Runs before the first paint, which already shows the countdown.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs for each sending state of each message.
  useLayoutEffect(() => onSendingChanged(), [sending]);

  const filed = messages.flatMap((message) => entries[failedSendKey(message)] ?? []);
  const retryable = filed.filter(({ message }) => canRetryFailedSend(message));
  const deadline = Math.max(0, ...retryable.map((entry) => entry.deadline));
  const retrySeconds = Math.max(0, Math.ceil((deadline - Date.now()) / 1000));
  const isCountingDown = retrySeconds > 0;
  const [, redraw] = useReducer((ticks: number) => ticks + 1, 0);
  useEffect(() => {
    if (!isCountingDown) return;
    const timer = setInterval(redraw, COUNTDOWN_TICK_MS);
    return () => clearInterval(timer);
  }, [isCountingDown]);

  return {
    isFailed: messages.some((message) => {
      const latest = entries[failedSendKey(message)]?.message ?? message;
      return failedSendingState(message) && failedSendingState(latest);
    }),
    canRetry: retryable.length > 0,
    retrySeconds,
    isRetrying: retryable.some((entry) => entry.isRetrying),
    retryError: retryable.find((entry) => entry.retryError)?.retryError ?? null,
    retry: () => void retryFailedSends(messages),
  };
}
