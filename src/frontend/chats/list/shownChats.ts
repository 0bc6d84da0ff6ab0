/*
 * Orders and narrows chats for display, and separates search results into those in the shown list
 * and the rest. `shownChats` sorts first and then applies at most one filter, a folder's or a
 * category's. `splitSearchResults` keeps the order of the chats it is given, so they should
 * already be sorted.
 */
import type * as Td from 'tdlib-types';
import type {
  ChatSearchItem,
  TelegramEntitySearchItem,
  UserSearchItem,
} from '../../../shared/telegram-records';
import type { ChatFolderRecord } from '../../foundation/stores';
import { chatKindOf, sortChatsByListPosition } from '../row';

const CATEGORY_RULES: Record<string, (chat: Td.chat) => boolean> = {
  direct_messages: (chat) => chat.type._ === 'chatTypePrivate',
  group_chats: (chat) => chatKindOf(chat) === 'group',
  channels: (chat) => chatKindOf(chat) === 'channel',
  unread: (chat) => chat.unread_count > 0 || chat.is_marked_as_unread,
};

/**
 * The order of the checks sets their priority: an excluded chat stays out even if it is also
 * pinned, and an included or pinned chat stays in whatever the later rules say.
 */
function isInFolder(chat: Td.chat, folder: ChatFolderRecord): boolean {
  if (folder.excluded_chat_ids?.includes(chat.id)) return false;
  if (folder.included_chat_ids.includes(chat.id) || folder.pinned_chat_ids?.includes(chat.id)) return true;
  if (folder.exclude_muted && !chat.notification_settings.use_default_mute_for) return false;
  if (folder.exclude_read && chat.unread_count === 0) return false;
  const includesKind = {
    private: chat.type._ === 'chatTypePrivate' && (folder.include_contacts || folder.include_non_contacts),
    group: folder.include_groups,
    channel: folder.include_channels,
  };
  return Boolean(includesKind[chatKindOf(chat)]);
}

/** Orders and narrows chats that the mirror has not. */
export function shownChats(
  chats: readonly Td.chat[],
  list: Td.ChatList,
  folder: ChatFolderRecord | null,
  category: string,
): Td.chat[] {
  const ordered = sortChatsByListPosition(chats, list);
  // The chats of a folder list are only sorted, so `folder` and `category` have no effect on them.
  if (list._ === 'chatListFolder') return ordered;
  if (folder) return ordered.filter((chat) => isInFolder(chat, folder));
  // A category without a rule lets every chat through.
  return ordered.filter(CATEGORY_RULES[category] ?? (() => true));
}

export interface SearchSections {
  /** The matches among the chats of the shown list, in its order. */
  localChats: readonly Td.chat[];
  chatResults: readonly ChatSearchItem[];
  peopleResults: readonly UserSearchItem[];
}

/** Until there are results, the list stays as it is. */
export function splitSearchResults(
  chats: readonly Td.chat[],
  results?: readonly TelegramEntitySearchItem[] | null,
): SearchSections {
  // An empty array differs from null: the search found nothing, and all three sections are empty.
  if (!results) return { localChats: chats, chatResults: [], peopleResults: [] };
  const foundChats = results.filter((item) => item.entityType === 'chat');
  const foundIds = new Set(foundChats.map(({ chatId }) => Number(chatId)));
  // With chats 1, 2, 3 and results 3, 7, 1, the local chats are 1, 3 and chat 7 goes to
  // `chatResults`.
  const localChats = chats.filter(({ id }) => foundIds.has(id));
  return {
    localChats,
    chatResults: foundChats.filter(({ chatId }) => !localChats.some(({ id }) => id === Number(chatId))),
    peopleResults: results.filter((item) => item.entityType === 'user'),
  };
}
