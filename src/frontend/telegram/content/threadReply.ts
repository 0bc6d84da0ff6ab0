import type * as Td from 'tdlib-types';

/** A plain text for a discussion thread. It answers the thread's root unless told otherwise; 0 answers nothing. */
export function buildThreadReplyRequest(
  chatId: number,
  messageThreadId: number,
  text: string,
  replyToMessageId = messageThreadId,
): Td.sendMessage {
  const request = {
    _: 'sendMessage',
    chat_id: chatId,
    topic_id: { _: 'messageTopicThread', message_thread_id: messageThreadId },
    reply_to: replyToMessageId
      ? { _: 'inputMessageReplyToMessage', message_id: replyToMessageId, quote: null }
      : null,
    options: null,
    reply_markup: null,
    input_message_content: {
      _: 'inputMessageText',
      text: { _: 'formattedText', text, entities: [] },
      clear_draft: false,
    },
  };
  // TDLib reads null as "none", though its declarations leave no room for it.
  return request as unknown as Td.sendMessage;
}
