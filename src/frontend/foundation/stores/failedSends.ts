/** The messages that Telegram could not send, so that every place that shows one agrees on its retry. */
import type * as Td from 'tdlib-types';
import { registerReset } from './resets';

export interface FailedSendEntry {
  /** As last recorded. */
  message: Td.message;
  /** Written from an update of Telegram rather than from a message on screen. */
  authoritative?: true;
  /** No retry before this moment, in milliseconds since the epoch. */
  deadline: number;
  isRetrying: boolean;
  retryError: string | null;
}

/** By `failedSendKey`. Whoever changes it or one of its entries calls `notifyFailedSends` afterwards. */
export const failedSendRegistry = new Map<string, FailedSendEntry>();

/** Holds the undo of the one subscription that fills the registry from Telegram's updates. */
export const failedSendUpdates: { unsubscribe: (() => void) | null } = { unsubscribe: null };

const listeners = new Set<() => void>();
let version = 0;

type Sent = Pick<Td.message, 'sending_state'> | null | undefined;

export function failedSendingState(message: Sent): Td.messageSendingStateFailed | null {
  return message?.sending_state?._ === 'messageSendingStateFailed' ? message.sending_state : null;
}

export function canRetryFailedSend(message: Sent): boolean {
  const state = failedSendingState(message);
  return Boolean(state?.can_retry && !state.need_another_sender && !state.need_another_reply_quote);
}

export function failedSendKey(message: Pick<Td.message, 'chat_id' | 'id'>): string {
  return `${message.chat_id}:${message.id}`;
}

/** The entry of a failed message; the first recording wins. Notifies nobody, so it may run while drawing. */
export function trackFailedSend(message: Td.message): FailedSendEntry | undefined {
  const state = failedSendingState(message);
  if (!state) return undefined;
  const key = failedSendKey(message);
  const entry = failedSendRegistry.get(key) ?? {
    message,
    deadline: Date.now() + Math.max(0, state.retry_after || 0) * 1000,
    isRetrying: false,
    retryError: null,
  };
  failedSendRegistry.set(key, entry);
  return entry;
}

export function notifyFailedSends(): void {
  version += 1;
  for (const listener of [...listeners]) listener();
}

export function subscribeFailedSends(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Rises with every notification: the snapshot for `useSyncExternalStore`. */
export function failedSendsVersion(): number {
  return version;
}

function clearFailedSends(): void {
  failedSendUpdates.unsubscribe?.();
  failedSendUpdates.unsubscribe = null;
  failedSendRegistry.clear();
  notifyFailedSends();
}
registerReset('telegram', clearFailedSends);
registerReset('cache', clearFailedSends);
