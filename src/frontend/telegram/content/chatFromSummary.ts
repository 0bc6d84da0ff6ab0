/*
 * Builds a partial TDLib chat from a stored summary, so that views written for TDLib's objects can
 * also show stored rows. The main function assembles the chat from helpers that rebuild its type,
 * photo, lists and last message. Ids that are missing or not numeric become 0, and JSON columns
 * that yield no record become undefined, so an incomplete row still gives a chat.
 */
import type * as Td from 'tdlib-types';
import { parseRecord } from '../../../shared/records';
import type { ChatSummary } from '../../../shared/telegram-records';
import { DAY_SECONDS } from '../../../shared/time-units';

/** A row of the chat list, or of a workspace's list, which stores no drafts. */
type Summary = Omit<ChatSummary, 'draftJson'> & Partial<Pick<ChatSummary, 'draftJson'>>;

/**
 * Both fields are optional, so callers can pass a record that holds little more than the type.
 */
export type SummaryType = Partial<Pick<ChatSummary, 'chatType' | 'chatTypeMeta'>>;

/**
 * The conversion reads only whether a chat is muted, not until when, so a muted chat gets this
 * fixed time.
 */
const MUTED_FOR_SECONDS = 365 * DAY_SECONDS;
const FOLDER_KEY_PREFIX = 'folder:';

/**
 * Number turns null into 0 and undefined or "abc" into NaN, which becomes 0 here as well. A stored
 * "42" gives 42.
 */
function finiteOrZero(value: string | null | undefined): number {
  const number = Number(value);
  return Number.isFinite(number) ? number : 0;
}

/** A summary also knows whether its supergroup is a forum, which TDLib's chat type does not include. */
export function chatTypeFromSummary({
  chatType,
  chatTypeMeta: meta,
}: SummaryType): Td.ChatType & { is_forum?: boolean } {
  switch (chatType) {
    case 'chatTypeBasicGroup':
      return { _: chatType, basic_group_id: meta?.basicGroupId ?? 0 };
    case 'chatTypeSupergroup':
      return {
        _: chatType,
        supergroup_id: meta?.supergroupId ?? 0,
        is_channel: Boolean(meta?.isChannel),
        is_forum: Boolean(meta?.isForum),
      };
    case 'chatTypeSecret':
      // The secret chat's own id is not filled in, so the 0 cannot be used to look it up; the user
      // id is the usable one.
      return { _: chatType, secret_chat_id: 0, user_id: meta?.userId ?? 0 };
    // A missing type also ends here and is treated as a private chat.
    default:
      return { _: 'chatTypePrivate', user_id: meta?.userId ?? 0 };
  }
}

/**
 * Keys other than the two fixed ones are read as folders: "folder:12" loses its prefix and gives
 * folder 12.
 */
export function chatListFromKey(key: string): Td.ChatList {
  if (key === 'main') return { _: 'chatListMain' };
  if (key === 'archive') return { _: 'chatListArchive' };
  return { _: 'chatListFolder', chat_folder_id: finiteOrZero(key.slice(FOLDER_KEY_PREFIX.length)) };
}

/** Reverses how the mirror stores a last message: as its text, or as its type in brackets. */
export function contentFromStoredText(text: string | null | undefined): Td.MessageContent | undefined {
  if (text === null || text === undefined) return undefined;
  // The s flag lets the dot match line breaks, so a file name that contains one is still read
  // whole. "[messageDocument] a.pdf" gives a document named a.pdf.
  const fileName = /^\[messageDocument\] (.+)$/s.exec(text)?.[1];
  if (fileName)
    return { _: 'messageDocument', document: { _: 'document', file_name: fileName } } as Td.messageDocument;
  // The anchors require the brackets to be the entire text: "[messagePhoto]" gives a bare photo
  // type without further fields, while "see [messagePhoto]" stays a text message.
  const type = /^\[(message\w+)\]$/.exec(text)?.[1];
  return (type ? { _: type } : { _: 'messageText', text: { _: 'formattedText', text } }) as Td.MessageContent;
}

function photoOf({ avatarSmallFileId, avatarSmallLocalPath }: Summary) {
  const id = finiteOrZero(avatarSmallFileId);
  // A photo is dropped only if both the file id and the local path are missing; either one alone
  // is enough to keep it.
  if (id === 0 && !avatarSmallLocalPath) return undefined;
  return {
    _: 'chatPhotoInfo',
    small: { _: 'file', id, local: { _: 'localFile', path: avatarSmallLocalPath ?? '' } },
  };
}

function lastMessageOf(summary: Summary, chatId: number) {
  // The date decides whether there is a last message. A row without one gets none, even if it has
  // a text.
  if (!summary.lastMessageDate) return undefined;
  return {
    _: 'message',
    id: finiteOrZero(summary.lastMessageId),
    date: summary.lastMessageDate,
    chat_id: chatId,
    is_outgoing: Boolean(summary.lastMessageIsOutgoing),
    sending_state: summary.lastMessageSendingState ?? undefined,
    content: contentFromStoredText(summary.lastMessageText),
  };
}

/**
 * Converts a summary to TDLib's chat, for views that accept either. It has only the fields that a
 * row needs: read the chat itself before changing anything based on its current state.
 */
export function chatFromSummary(summary: Summary): Td.chat {
  const id = finiteOrZero(summary.chatId);
  const positions = (summary.positions ?? []).map(({ listKey, orderKey, isPinned }) => ({
    list: chatListFromKey(listKey),
    order: orderKey,
    is_pinned: Boolean(isPinned),
  }));
  // The type checks the field names against TDLib's chat but leaves the values open, since several
  // of them are incomplete objects. The compiler therefore won't notice a value of the wrong
  // shape.
  const fields: Partial<Record<keyof Td.chat, unknown>> = {
    id,
    title: summary.title,
    type: chatTypeFromSummary(summary),
    photo: photoOf(summary),
    last_message: lastMessageOf(summary, id),
    unread_count: summary.unreadCount ?? 0,
    last_read_outbox_message_id: finiteOrZero(summary.lastReadOutboxMessageId),
    notification_settings: {
      _: 'chatNotificationSettings',
      use_default_mute_for: !summary.isMuted,
      mute_for: summary.isMuted ? MUTED_FOR_SECONDS : 0,
    },
    is_marked_as_unread: Boolean(summary.isMarkedAsUnread),
    permissions: parseRecord(summary.permissionsJson) ?? undefined,
    block_list: parseRecord(summary.blockListJson) ?? undefined,
    can_be_deleted_for_all_users: Boolean(summary.canBeDeletedForAllUsers),
    draft_message: parseRecord(summary.draftJson) ?? undefined,
    positions,
    chat_lists: positions.map(({ list }) => list),
  };
  return fields as Td.chat;
}
