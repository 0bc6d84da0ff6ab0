/*
 * Maps Telegram's chat and user objects to the summary types that the mirror's reads also return,
 * so a search can treat both alike. Absent values become null, zero or an empty text, and flags
 * become 0 or 1. Nothing is requested here: describeForeignChat adds the membership status, which
 * needs the group's own object.
 */
import type { ChatSummary, ChatTypeMeta, UserSummary } from '../../shared/telegram-records';
import { idText, type Loose, type Td } from '../mirror';

/** Describes a chat that the mirror does not hold, from Telegram's chat object alone. */
export function mapChatSummary(chat: Loose<Td.chat>): ChatSummary {
  const { last_message: message } = chat;
  // The empty positions have effects: such a chat earns no points for the shown list, and
  // isChatMember cannot conclude membership from them.
  return {
    chatId: String(chat.id),
    title: chat.title ?? '',
    chatType: chat.type?._ ?? null,
    chatTypeMeta: chatTypeMeta(chat.type),
    ...avatarOf(chat.photo),
    lastMessageId: idText(message?.id),
    lastMessageText: null,
    lastMessageDate: message?.date ?? null,
    lastMessageIsOutgoing: message ? bit(message.is_outgoing) : null,
    unreadCount: chat.unread_count ?? 0,
    isMarkedAsUnread: bit(chat.is_marked_as_unread),
    lastReadOutboxMessageId: idText(chat.last_read_outbox_message_id),
    isMuted: bit((chat.notification_settings?.mute_for ?? 0) > 0),
    accessState: 'available',
    permissionsJson: null,
    blockListJson: chat.block_list ? JSON.stringify(chat.block_list) : null,
    canBeDeletedForAllUsers: bit(chat.can_be_deleted_for_all_users),
    draftJson: null,
    positions: [],
  };
}

/**
 * The search relies on two of these fields: isChannel tells a channel from a group, and userId
 * leads from a private chat to its person.
 */
function chatTypeMeta(type: Td.ChatType | undefined): ChatTypeMeta | null {
  if (type?._ === 'chatTypePrivate') return { userId: type.user_id };
  if (type?._ === 'chatTypeBasicGroup') return { basicGroupId: type.basic_group_id };
  if (type?._ === 'chatTypeSupergroup') {
    return { supergroupId: type.supergroup_id, isChannel: type.is_channel };
  }
  // Other types, such as secret chats, have no meta data.
  return null;
}

export function mapUserSummary(user: Loose<Td.user>, now = Date.now()): UserSummary {
  return {
    userId: String(user.id),
    firstName: user.first_name ?? null,
    lastName: user.last_name ?? null,
    username: user.usernames?.active_usernames?.find((name) => name.trim() !== '') ?? null,
    phoneNumber: user.phone_number ?? null,
    ...avatarOf(user.profile_photo),
    isContact: bit(user.is_contact),
    rawJson: JSON.stringify(user),
    updatedAt: now,
  };
}

const avatarOf = (photo: { small: Td.file } | undefined) => ({
  avatarSmallFileId: idText(photo?.small.id),
  avatarSmallLocalPath: photo?.small.local?.path ?? null,
});

/**
 * A flag that Telegram left out counts as 0.
 */
const bit = (value: boolean | undefined): 0 | 1 => (value ? 1 : 0);
