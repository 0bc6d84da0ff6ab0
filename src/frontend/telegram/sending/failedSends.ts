/** Messages that could not be sent, shared so that every view of a message shows the same retry state. */
import type * as Td from 'tdlib-types';
import { logFailure } from '../../foundation/observability';
import { createStore, registerReset } from '../../foundation/stores';
import { invokeOrThrow, onTelegramUpdate } from '../data';

interface FailedSendEntry {
  /** As last recorded; without a sending state once it has been sent or has a new id. */
  readonly message: Td.message;
  /** Recorded from an update of Telegram rather than from a displayed message. */
  readonly authoritative: boolean;
  /** No retry before this moment, in milliseconds since the epoch. */
  readonly deadline: number;
  readonly isRetrying: boolean;
  readonly retryError: string | null;
}

type Entries = Readonly<Record<string, FailedSendEntry>>;
type Sent = Pick<Td.message, 'sending_state'> | null | undefined;

/** By `failedSendKey`. */
export const useFailedSendsStore = createStore('telegram', (): { entries: Entries } => ({ entries: {} }));

let stopTracking: (() => void) | undefined;
for (const scope of ['telegram', 'cache'] as const) {
  registerReset(scope, () => {
    stopTracking?.();
    stopTracking = undefined;
    useFailedSendsStore.setState({ entries: {} });
  });
}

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

const entryOf = (message: Td.message) => useFailedSendsStore.getState().entries[failedSendKey(message)];

function record(changes: Entries): void {
  useFailedSendsStore.setState(({ entries }) => ({ entries: { ...entries, ...changes } }));
}

function newEntry(message: Td.message, authoritative: boolean): FailedSendEntry {
  const waitSeconds = Math.max(0, failedSendingState(message)?.retry_after ?? 0);
  return {
    message,
    authoritative,
    deadline: Date.now() + waitSeconds * 1000,
    isRetrying: false,
    retryError: null,
  };
}

/** A send has ended; the message has a new id whether it succeeded or not. */
function recordOutcome(message: Td.message, oldMessageId: number): void {
  const old = { ...message, id: oldMessageId };
  if (!entryOf(old) && !failedSendingState(message)) return;
  record({
    // Prevents a row that still has the old id from offering to send the message again.
    [failedSendKey(old)]: newEntry({ ...message, sending_state: undefined }, true),
    [failedSendKey(message)]: newEntry(message, true),
  });
}

function recordMessage(message: Td.message | undefined): void {
  if (!message) return;
  const filed = entryOf(message);
  // A repeated report of the same failure keeps its deadline and its running retry.
  const isNews = failedSendingState(message) ? !failedSendingState(filed?.message) : Boolean(filed);
  if (isNews) record({ [failedSendKey(message)]: newEntry(message, true) });
}

/** Starts listening for the results of sends; does nothing if called again before the next reset. */
export function trackSendOutcomes(): void {
  stopTracking ??= onTelegramUpdate(
    ['updateMessageSendSucceeded', 'updateMessageSendFailed', 'updateNewMessage', 'updateChatLastMessage'],
    'all',
    (update) => {
      if (update._ === 'updateNewMessage') recordMessage(update.message);
      else if (update._ === 'updateChatLastMessage') recordMessage(update.last_message);
      else recordOutcome(update.message, update.old_message_id);
    },
  );
}

/** Updates the store from a displayed message; states reported by Telegram itself take precedence. */
export function recordShownMessage(message: Td.message): void {
  const entry = entryOf(message);
  if (failedSendingState(message)) {
    const isKnown = JSON.stringify(entry?.message.sending_state) === JSON.stringify(message.sending_state);
    if (!entry?.authoritative && !isKnown) record({ [failedSendKey(message)]: newEntry(message, false) });
  } else if (entry) {
    const { [failedSendKey(message)]: _gone, ...entries } = useFailedSendsStore.getState().entries;
    useFailedSendsStore.setState({ entries });
  }
}

/** Telegram's result for each of the messages: null for one that it did not send. */
async function resendFailedMessages(
  messages: readonly Td.message[],
): Promise<readonly (Td.message | null)[]> {
  const answer = await invokeOrThrow('resendMessages', {
    chat_id: messages[0]?.chat_id,
    message_ids: messages.map(({ id }) => id),
    quote: null,
  });
  return answer.messages;
}

/**
 * Resends those of the messages that may be sent now, all in one request, so that an album stays together.
 * After a success, an entry stays until an update replaces it.
 */
export async function retryFailedSends(messages: readonly Td.message[]): Promise<void> {
  const entries = messages
    .map(entryOf)
    .filter((entry) => entry !== undefined)
    .filter(({ message, isRetrying, deadline }) => {
      return canRetryFailedSend(message) && !isRetrying && Date.now() >= deadline;
    })
    .toSorted((a, b) => a.message.id - b.message.id);
  if (entries.length === 0) return;

  const retried = entries.map((entry) => ({ ...entry, isRetrying: true, retryError: null }));
  const recordAll = (list: readonly FailedSendEntry[]) =>
    record(Object.fromEntries(list.map((entry) => [failedSendKey(entry.message), entry])));
  recordAll(retried);
  let answers: readonly (Td.message | null)[] = [];
  try {
    answers = await resendFailedMessages(retried.map(({ message }) => message));
  } catch (error) {
    logFailure('useResendMessage: retry failed', error);
  }
  const refused = retried.filter((entry, place) => !answers[place] && entryOf(entry.message) === entry);
  recordAll(
    refused.map((entry) => ({ ...entry, isRetrying: false, retryError: 'Retry failed. Try again.' })),
  );
}
