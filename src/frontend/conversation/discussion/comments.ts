// Which messages are comments of a thread, and how Telegram's updates change their list.
import type * as Td from 'tdlib-types';
import { messageTextOrCaption } from '../../telegram/content';
import type { UpdateOf } from '../../telegram/data';

export const COMMENT_UPDATES = [
  'updateNewMessage',
  'updateMessageSendSucceeded',
  'updateMessageSendFailed',
  'updateDeleteMessages',
] as const;

export type CommentUpdate = UpdateOf<(typeof COMMENT_UPDATES)[number]>;
type Thread = Pick<Td.messageThreadInfo, 'chat_id' | 'message_thread_id'>;

export function isInThread(message: Td.message & { message_thread_id?: number }, thread: Thread): boolean {
  const { topic_id: topic, reply_to: reply } = message;
  const threadId =
    topic?._ === 'messageTopicThread'
      ? topic.message_thread_id
      : message.message_thread_id || (reply?._ === 'messageReplyToMessage' && reply.message_id);
  return message.chat_id === thread.chat_id && threadId === thread.message_thread_id;
}

/**
 * The comments, oldest first, after an update of the discussion group. Applying an update twice is harmless.
 */
export function applyCommentUpdate(
  comments: readonly Td.message[],
  update: CommentUpdate,
  thread: Thread,
): readonly Td.message[] {
  const without = (ids: number[]) => comments.filter(({ id }) => !ids.includes(id));
  // Without `is_permanent`, Telegram has only removed the messages from its cache.
  if (update._ === 'updateDeleteMessages')
    return update.is_permanent ? without(update.message_ids) : comments;
  const { message } = update;
  if (!isInThread(message, thread)) return comments;
  switch (update._) {
    case 'updateNewMessage':
      return comments.some(({ id }) => id === message.id) ? comments : [...comments, message];
    case 'updateMessageSendSucceeded':
      return [...without([update.old_message_id, message.id]), message];
    case 'updateMessageSendFailed':
      return comments.map((comment) => (comment.id === update.old_message_id ? message : comment));
  }
}

/**
 * The discussed post. For an album, Telegram lists its pictures, the last first; one of them has the caption.
 */
export function discussedPost({ messages }: Pick<Td.messageThreadInfo, 'messages'>): Td.message | undefined {
  return messages.find((message) => messageTextOrCaption(message)) ?? messages.at(-1);
}

export function threadMessagePreview(message: Td.message): string {
  const { content } = message;
  if (content._ === 'messageText') return content.text?.text ?? '';
  return messageTextOrCaption(message) || `[${content._.replace(/^message/, '')}]`;
}
