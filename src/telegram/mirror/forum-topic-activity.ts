import { forumTopicIdOfMessage, idText, type Loose, type Td, typeName } from './td';

/** Activity in a forum topic, after which its stored state may be out of date. */
export interface ForumTopicActivity {
  chatId: string;
  topicId: string;
  source: 'updateForumTopic' | 'updateNewMessage' | 'updateDeleteMessages';
  /** How far the account has read, where the update contains it. */
  lastReadInboxMessageId?: string;
}

/** Messages about the topic itself; the topic's own updates follow them. */
const forumTopicServiceMessageKinds = new Set([
  'messageForumTopicCreated',
  'messageForumTopicEdited',
  'messageForumTopicIsClosedToggled',
  'messageForumTopicIsHiddenToggled',
]);

export function detectForumTopicActivity(update: unknown): ForumTopicActivity | null {
  const kind = typeName(update);
  if (kind === 'updateForumTopic') {
    const { chat_id, forum_topic_id, last_read_inbox_message_id } = update as Loose<Td.updateForumTopic>;
    const [chatId, topicId] = [idText(chat_id), idText(forum_topic_id)];
    const readMarker = idText(last_read_inbox_message_id);
    return chatId && topicId
      ? { chatId, topicId, source: kind, ...(readMarker ? { lastReadInboxMessageId: readMarker } : {}) }
      : null;
  }
  if (kind !== 'updateNewMessage') return null;
  const { message } = update as Loose<Td.updateNewMessage>;
  const contentKind = typeName(message?.content);
  if (!message || (contentKind && forumTopicServiceMessageKinds.has(contentKind))) return null;
  const [chatId, topicId] = [idText(message.chat_id), forumTopicIdOfMessage(message)];
  return chatId && topicId ? { chatId, topicId, source: kind } : null;
}
