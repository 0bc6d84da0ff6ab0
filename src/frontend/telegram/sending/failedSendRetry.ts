// Fills the registry of failed sends from Telegram's updates, and retries its entries.
import type * as Td from 'tdlib-types';
import { logFailure } from '../../foundation/observability';
import {
  canRetryFailedSend,
  type FailedSendEntry,
  failedSendingState,
  failedSendKey,
  failedSendRegistry,
  failedSendUpdates,
  notifyFailedSends,
} from '../../foundation/stores';
import { invokeOrThrow, onTelegramUpdate } from '../data';

function reportedEntry(message: Td.message): FailedSendEntry {
  const waitSeconds = Math.max(0, failedSendingState(message)?.retry_after ?? 0);
  const deadline = Date.now() + waitSeconds * 1000;
  return { message, authoritative: true, deadline, isRetrying: false, retryError: null };
}

/** A send has ended, and the message has a new id either way. */
function recordOutcome(message: Td.message, oldMessageId: number): void {
  const oldKey = failedSendKey({ chat_id: message.chat_id, id: oldMessageId });
  if (!failedSendRegistry.has(oldKey) && !failedSendingState(message)) return;
  const entry = reportedEntry(message);
  // A row that still shows the old id must not offer to send the message a second time.
  failedSendRegistry.set(oldKey, { ...entry, message: { ...message, sending_state: undefined } });
  failedSendRegistry.set(failedSendKey(message), entry);
  notifyFailedSends();
}

function recordMessage(message: Td.message | undefined): void {
  if (!message) return;
  const filed = failedSendRegistry.get(failedSendKey(message));
  const isFailed = Boolean(failedSendingState(message));
  // A failure that is told again keeps its deadline and its running retry.
  const isNews = isFailed ? !failedSendingState(filed?.message) : Boolean(filed);
  if (!isNews) return;
  failedSendRegistry.set(failedSendKey(message), reportedEntry(message));
  notifyFailedSends();
}

/** Listens for the outcomes of sends, once, until the registry is cleared. */
export function trackSendOutcomes(): void {
  failedSendUpdates.unsubscribe ??= onTelegramUpdate(
    ['updateMessageSendSucceeded', 'updateMessageSendFailed', 'updateNewMessage', 'updateChatLastMessage'],
    'all',
    (update) => {
      if (update._ === 'updateNewMessage') recordMessage(update.message);
      else if (update._ === 'updateChatLastMessage') recordMessage(update.last_message);
      else recordOutcome(update.message, update.old_message_id);
    },
  );
}

async function resendFailedMessage(message: Pick<Td.message, 'chat_id' | 'id'>): Promise<void> {
  const { messages } = await invokeOrThrow('resendMessages', {
    chat_id: message.chat_id,
    message_ids: [message.id],
    quote: null,
  });
  if (!messages.some(Boolean)) throw new Error('TDLib did not resend the message');
}

/** Sends the message again if it may be sent now. After a success the entry stays until an update replaces it. */
export async function retryFailedSend(entry: FailedSendEntry): Promise<void> {
  const isFiled = () => failedSendRegistry.get(failedSendKey(entry.message)) === entry;
  if (!isFiled() || !canRetryFailedSend(entry.message) || entry.isRetrying || Date.now() < entry.deadline)
    return;

  entry.isRetrying = true;
  entry.retryError = null;
  notifyFailedSends();
  try {
    await resendFailedMessage(entry.message);
  } catch (error) {
    if (!isFiled()) return;
    logFailure('useResendMessage: retry failed', error);
    entry.isRetrying = false;
    entry.retryError = 'Retry failed. Try again.';
    notifyFailedSends();
  }
}
