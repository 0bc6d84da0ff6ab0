import type * as Td from 'tdlib-types';
import type { MessagingSendResult } from '../../../../shared/telegram-conversations';
import { invokeOrThrow, TELEGRAM_NULL, throwIfRefused } from '../../../telegram/data';

/** Where a message goes. It is fixed when the send starts. */
export interface SendTarget {
  chatId: number;
  /** The forum topic; none outside forums. */
  messageThreadId?: number | null;
  replyToMessageId?: number | null;
}

/** Whether the chat's saved draft is still there, although it should have gone with the message. */
export interface Delivery {
  hasStaleDraft: boolean;
}

const CAPTIONED_CONTENTS: ReadonlySet<string> = new Set([
  'messagePhoto',
  'messageVideo',
  'messageAnimation',
  'messageAudio',
  'messageDocument',
  'messageVoiceNote',
]);

export function replyTo(messageId: number | null | undefined): Td.InputMessageReplyTo$Input | null {
  return messageId ? { _: 'inputMessageReplyToMessage', message_id: messageId, quote: TELEGRAM_NULL } : null;
}

export function textContent(text: Td.formattedText): Td.InputMessageContent$Input {
  return { _: 'inputMessageText', text, clear_draft: false };
}

function address({ chatId, messageThreadId, replyToMessageId }: SendTarget) {
  return {
    chat_id: chatId,
    topic_id: messageThreadId ? ({ _: 'messageTopicForum', forum_topic_id: messageThreadId } as const) : null,
    reply_to: replyTo(replyToMessageId),
    options: null,
  };
}

function deliveryOf(method: Td.$FunctionName, { result, draftCleanupError }: MessagingSendResult): Delivery {
  throwIfRefused(method, result);
  return { hasStaleDraft: Boolean(draftCleanupError) };
}

/** Sends one content as a message, several as an album, exactly once. Throws when it is refused. */
export async function sendContents(
  target: SendTarget,
  contents: readonly Td.InputMessageContent$Input[],
  preserveDraft: boolean,
): Promise<Delivery> {
  const method = contents.length > 1 ? 'sendMessageAlbum' : 'sendMessage';
  const payload =
    method === 'sendMessage'
      ? { reply_markup: null, input_message_content: contents[0] }
      : { input_message_contents: contents };
  const params = { _: method, ...address(target), ...payload };
  const requestId = crypto.randomUUID();
  return deliveryOf(method, await window.zulvo.messaging.send({ requestId, method, preserveDraft, params }));
}

/** Sends a content that has nothing to do with the draft, such as a poll or the text of a bot's button. */
export async function sendBesideDraft(target: SendTarget, content: { _: string }): Promise<void> {
  await invokeOrThrow('sendMessage', {
    ...address(target),
    reply_markup: null,
    input_message_content: content as Td.InputMessageContent$Input,
  });
}

/** Telegram clears the chat's draft with it, and can't be asked not to. */
export async function sendInlineResult(target: SendTarget, queryId: string, resultId: string): Promise<void> {
  await invokeOrThrow('sendInlineQueryResultMessage', {
    ...address(target),
    query_id: queryId,
    result_id: resultId,
    hide_via_bot: false,
  });
}

/** Replaces a message's text or caption. The chat's draft stays: it is the text that the edit has put aside. */
export async function sendEdit({ chat_id, id, content }: Td.message, text: Td.formattedText): Promise<void> {
  const isCaption = CAPTIONED_CONTENTS.has(content._);
  const method = isCaption ? 'editMessageCaption' : 'editMessageText';
  const isAbove = 'show_caption_above_media' in content && content.show_caption_above_media;
  const change = isCaption
    ? { caption: text, show_caption_above_media: isAbove }
    : { input_message_content: textContent(text) };
  const params = { chat_id, message_id: id, ...change };
  const requestId = crypto.randomUUID();
  deliveryOf(method, await window.zulvo.messaging.edit({ requestId, method, preserveDraft: true, params }));
}
