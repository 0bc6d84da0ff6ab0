import type * as Td from 'tdlib-types';
import type { ReplyKeyboard } from '../composer';

/**
 * The keyboard of the newest message from someone else that shows or removes one. `messages` is newest first.
 */
export function findActiveReplyKeyboard(
  messages: ReadonlyArray<Td.message | null | undefined>,
  myId: number | null | undefined,
): ReplyKeyboard | null {
  for (const message of messages) {
    const markup = message?.reply_markup;
    if (!markup || message.is_outgoing) continue;
    if (message.sender_id._ === 'messageSenderUser' && message.sender_id.user_id === myId) continue;
    if (markup._ === 'replyMarkupShowKeyboard') return { messageId: message.id, markup };
    if (markup._ === 'replyMarkupRemoveKeyboard') return null;
  }
  return null;
}
