// Properties of messages, and the allowed actions when Telegram's own answer is not available.
import type * as Td from 'tdlib-types';

type ContentType = Td.MessageContent['_'];
/**
 * Permissions are optional; without them, a viewer who is neither owner nor administrator cannot
 * pin in a group.
 */
type Chat = Pick<Td.chat, 'type'> & Partial<Pick<Td.chat, 'permissions'>>;
type Maybe<Value> = Value | null | undefined;

const MEDIA_CONTENTS: ReadonlySet<ContentType> = new Set([
  'messagePhoto',
  'messageVideo',
  'messageAnimation',
  'messageAudio',
  'messageDocument',
  'messageVoiceNote',
  'messageVideoNote',
  'messageSticker',
]);

export function messageForumTopicId(message: Maybe<Pick<Td.message, 'topic_id'>>): number | undefined {
  return message?.topic_id?._ === 'messageTopicForum' ? message.topic_id.forum_topic_id : undefined;
}

export function isMediaMessage({ content }: Pick<Td.message, 'content'>): boolean {
  return MEDIA_CONTENTS.has(content._);
}

/** Whether the message has a text or a caption that is not empty. */
export function hasMessageText({ content }: Pick<Td.message, 'content'>): boolean {
  if (content._ === 'messageText') return Boolean(content.text?.text);
  // Some media, such as stickers, have no caption field, hence the test for it before the read.
  return MEDIA_CONTENTS.has(content._) && 'caption' in content && Boolean(content.caption?.text);
}

export function isChannelChat(chat: Maybe<Pick<Td.chat, 'type'>>): boolean {
  return chat?.type._ === 'chatTypeSupergroup' && chat.type.is_channel;
}

/**
 * False for a missing chat, so an unknown chat grants nothing by this rule.
 */
function isOneToOne(chat: Maybe<Chat>): boolean {
  return chat?.type._ === 'chatTypePrivate' || chat?.type._ === 'chatTypeSecret';
}

export function canPinMessage(
  { topic_id: topic }: Pick<Td.message, 'topic_id'>,
  chat: Maybe<Chat>,
  ownStatus?: Td.ChatMemberStatus | null,
): boolean {
  // Comes before the owner check, so not even the owner can pin inside a thread or forum topic.
  if (topic?._ === 'messageTopicThread' || topic?._ === 'messageTopicForum') return false;
  if (isOneToOne(chat) || ownStatus?._ === 'chatMemberStatusCreator') return true;
  // An administrator is judged by the own rights alone: if these lack pinning, the answer is false
  // even where the chat's permissions let members pin.
  const rights = ownStatus?._ === 'chatMemberStatusAdministrator' ? ownStatus.rights : chat?.permissions;
  return rights?.can_pin_messages ?? false;
}

/**
 * The first matching rule decides: own messages and the owner always pass, an administrator needs
 * the delete right, and anybody else can delete another's message only in a one-to-one chat.
 */
export function canDeleteMessage(
  message: Pick<Td.message, 'is_outgoing'>,
  chat: Maybe<Chat>,
  ownStatus?: Td.ChatMemberStatus | null,
): boolean {
  if (message.is_outgoing || ownStatus?._ === 'chatMemberStatusCreator') return true;
  if (ownStatus?._ === 'chatMemberStatusAdministrator') return ownStatus.rights.can_delete_messages;
  return isOneToOne(chat);
}

/**
 * In a private chat the caller's `isBotChat` decides. A supergroup or channel needs a known status
 * other than owner, so the answer is false while the status is missing. Basic groups and secret
 * chats give false.
 */
export function canReportMessage(
  chat: Maybe<Chat>,
  ownStatus?: Td.ChatMemberStatus | null,
  { isBotChat = false }: { isBotChat?: boolean } = {},
): boolean {
  if (chat?.type._ === 'chatTypePrivate') return isBotChat;
  return (
    chat?.type._ === 'chatTypeSupergroup' && Boolean(ownStatus) && ownStatus?._ !== 'chatMemberStatusCreator'
  );
}
