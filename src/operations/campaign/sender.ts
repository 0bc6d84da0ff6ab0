import { delay } from '../../shared/concurrency';
import { telegramFailure } from '../../shared/telegram-failures';
import type { SendRequest } from '../../telegram/requests';
import { bulkJobClientId, type ProgressServices, startProgress } from '../bulk';
import { randomIntBetween } from '../ids';
import { PartialAttachmentSendError } from './attachments';
import {
  type BulkMessageRecipient,
  type BulkMessageRequest,
  openPrivateChat,
  resolveRecipientChat,
  sendCampaignContent,
} from './recipient';

const MIN_PAUSE_MS = 1_000;
const MAX_PAUSE_MS = 5_000;
const RATE_LIMITED =
  'Telegram signaled a rate limit, so the scheduled send was stopped to protect the account.';

export interface BulkMessageResult {
  recipientId: string;
  displayName: string;
  identifier: string;
  status: 'sent' | 'partial' | 'rate_limited' | 'failed' | 'skipped';
  detail: string;
  /** Both only when some attachments were sent and others failed. */
  sentAttachmentCount?: number;
  totalAttachmentCount?: number;
}

type Outcome = Omit<BulkMessageResult, 'recipientId' | 'displayName' | 'identifier'>;

const delivered: Outcome = { status: 'sent', detail: 'Message delivered to Telegram.' };
const skipped: Outcome = { status: 'skipped', detail: 'Skipped because Telegram rate-limited this batch.' };

const randomMessageDelayMs = (): number => randomIntBetween(MIN_PAUSE_MS, MAX_PAUSE_MS);

const isRateLimitError = (error: unknown): boolean =>
  ['rate_limited', 'account_restricted'].includes(telegramFailure(error));

/** Sends the message, with one recipient's values filled in, to the user's own Saved Messages. */
export async function previewBulkMessage(tdInvoke: SendRequest, request: BulkMessageRequest) {
  const { recipients, sampleRecipientId } = request;
  const sample = sampleRecipientId ? recipients.find(({ id }) => id === sampleRecipientId) : recipients[0];
  if (!sample) throw new Error('Pick a sample recipient before previewing.');
  const { id: ownId } = await tdInvoke('getMe');
  if (!ownId) throw new Error('Saved Messages preview is not available yet.');
  const chatId = await openPrivateChat(tdInvoke, ownId);
  if (!chatId) throw new Error('Unable to open Saved Messages.');
  await sendCampaignContent(tdInvoke, chatId, request, sample);
  return { ok: true, detail: 'Preview sent to Saved Messages.' };
}

/** Sends the message to one recipient after another; only a rate limit stops it before the last. */
export async function sendBulkMessages(
  services: ProgressServices,
  tdInvoke: SendRequest,
  request: BulkMessageRequest,
): Promise<{ results: BulkMessageResult[] }> {
  const { recipients } = request;
  const total = recipients.length;
  const push = startProgress(services, {
    operationId: bulkJobClientId(services.clock, 'bulk-message-'),
    organizationId: request.launchContext?.organizationId || 'global',
    operationType: 'bulk_message',
    label: 'Bulk messaging',
    itemLabel: 'messages',
    totalItems: total,
    totalChunks: total,
  });
  const results: BulkMessageResult[] = [];
  const counts = { processedItems: 0, failedItems: 0, completedChunks: 0 };
  const record = ({ id, displayName, identifier }: BulkMessageRecipient, outcome: Outcome) => {
    results.push({ recipientId: id, displayName, identifier, ...outcome });
    counts[outcome.status === 'sent' ? 'processedItems' : 'failedItems'] += 1;
    counts.completedChunks += 1;
  };

  for (const recipient of recipients) {
    if (results.length > 0) await delay(services.clock, randomMessageDelayMs());
    const { outcome, stopReason } = await sendTo(tdInvoke, request, recipient);
    record(recipient, outcome);
    if (stopReason) {
      for (const later of recipients.slice(results.length)) record(later, skipped);
      push('failed', { ...counts, errorMessage: stopReason });
      break;
    }
    const failed = counts.failedItems;
    if (results.length < total) push('progress', counts);
    else if (failed === 0) push('completed', counts);
    else push('failed', { ...counts, errorMessage: `${failed} message${failed === 1 ? '' : 's'} failed.` });
  }
  return { results };
}

async function sendTo(
  tdInvoke: SendRequest,
  request: BulkMessageRequest,
  recipient: BulkMessageRecipient,
): Promise<{ outcome: Outcome; stopReason?: string }> {
  try {
    await sendCampaignContent(tdInvoke, await resolveRecipientChat(tdInvoke, recipient), request, recipient);
    return { outcome: delivered };
  } catch (error) {
    const partial = error instanceof PartialAttachmentSendError ? error : null;
    const isLimited = isRateLimitError(partial ? partial.originalError : error);
    if (partial?.sentAttachmentCount) {
      const { message, sentAttachmentCount, totalAttachmentCount } = partial;
      const stopReason = 'Telegram rate-limited the batch after partially delivering attachments.';
      return {
        outcome: { status: 'partial', detail: message, sentAttachmentCount, totalAttachmentCount },
        ...(isLimited && { stopReason }),
      };
    }
    const message = error instanceof Error ? error.message : null;
    if (!isLimited) return { outcome: { status: 'failed', detail: message ?? 'Unknown send failure.' } };
    const detail = message ? `${RATE_LIMITED} ${message}` : RATE_LIMITED;
    return { outcome: { status: 'rate_limited', detail }, stopReason: RATE_LIMITED };
  }
}
