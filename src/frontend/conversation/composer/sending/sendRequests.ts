import type * as Td from 'tdlib-types';
import type { MessagingSendRequest, MessagingSendResult } from '../../../../shared/telegram-conversations';
import { invokeOrThrow, replyTo, throwIfRefused } from '../../../telegram/data';
import type { MessageEdit } from '../drafts';

/** Where a message is sent. Fixed when the send starts. */
export interface SendTarget {
  chatId: number;
  /** The forum topic; undefined outside forums. */
  messageThreadId?: number | null;
  replyToMessageId?: number | null;
}

/** Whether the chat's saved draft still exists, although sending should have removed it. */
interface Delivery {
  hasStaleDraft: boolean;
}

export function textContent(text: Td.formattedText): Td.InputMessageContent$Input {
  return { _: 'inputMessageText', text, clear_draft: false };
}

export function topicOf({
  messageThreadId,
}: Pick<SendTarget, 'messageThreadId'>): Td.MessageTopic$Input | null {
  return messageThreadId ? { _: 'messageTopicForum', forum_topic_id: messageThreadId } : null;
}

function address(target: SendTarget) {
  const { chatId, replyToMessageId } = target;
  return {
    chat_id: chatId,
    topic_id: topicOf(target),
    reply_to: replyTo(replyToMessageId),
    options: null,
  };
}

function deliveryOf(method: Td.$FunctionName, { result, draftCleanupError }: MessagingSendResult): Delivery {
  throwIfRefused(method, result);
  return { hasStaleDraft: Boolean(draftCleanupError) };
}

/** The request for one content as a message, or several as an album. Repeating it does not send it twice. */
export function sendRequest(
  requestId: string,
  target: SendTarget,
  contents: readonly Td.InputMessageContent$Input[],
  preserveDraft: boolean,
): MessagingSendRequest {
  const method = contents.length > 1 ? 'sendMessageAlbum' : 'sendMessage';
  const payload =
    method === 'sendMessage'
      ? { reply_markup: null, input_message_content: contents[0] }
      : { input_message_contents: contents };
  return { requestId, method, preserveDraft, params: { _: method, ...address(target), ...payload } };
}

/** Throws when Telegram refuses the message. */
export async function performSend(request: MessagingSendRequest): Promise<Delivery> {
  return deliveryOf(request.method, await window.zulvo.messaging.send(request));
}

/** Sends content that is unrelated to the draft, such as a poll or the text of a bot's button. */
export async function sendBesideDraft(target: SendTarget, content: { _: string }): Promise<void> {
  await invokeOrThrow('sendMessage', {
    ...address(target),
    reply_markup: null,
    input_message_content: content as Td.InputMessageContent$Input,
  });
}

/** Telegram also deletes the chat's draft when it sends this, and offers no way to prevent it. */
export async function sendInlineResult(target: SendTarget, queryId: string, resultId: string): Promise<void> {
  await invokeOrThrow('sendInlineQueryResultMessage', {
    ...address(target),
    query_id: queryId,
    result_id: resultId,
    hide_via_bot: false,
  });
}

/** The link preview stays as it was chosen, but not that of an address which the edit has taken out. */
function linkPreviewOf({ linkPreview, original, content }: MessageEdit): Td.linkPreviewOptions | undefined {
  if (!linkPreview?.url) return linkPreview;
  const address = linkPreview.url.replace(/^https?:\/\/|\/$/gi, '');
  const hasAddress = (text: Td.formattedText) => JSON.stringify(text).includes(address);
  return hasAddress(original) && !hasAddress(content) ? { ...linkPreview, url: '' } : linkPreview;
}

/**
 * Replaces a message's text or caption. The chat's draft is kept: it is the unsent text from before the edit.
 */
export async function sendEdit(chatId: number, edit: MessageEdit): Promise<void> {
  const { messageId, content: text, caption } = edit;
  const method = caption ? 'editMessageCaption' : 'editMessageText';
  const change = caption
    ? { caption: text, show_caption_above_media: caption.isAbove }
    : { input_message_content: { ...textContent(text), link_preview_options: linkPreviewOf(edit) } };
  const params = { chat_id: chatId, message_id: messageId, ...change };
  const requestId = crypto.randomUUID();
  deliveryOf(method, await window.zulvo.messaging.edit({ requestId, method, preserveDraft: true, params }));
}
