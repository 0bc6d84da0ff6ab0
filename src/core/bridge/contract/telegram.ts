import type { TdChangeSet } from '../../../shared/events';
import type {
  BasicGroupFullInfoRecord,
  BasicGroupRecord,
  ChatFolderSummary,
  ChatListKey,
  ChatListPage,
  ChatListRequest,
  ChatSummary,
  ForumTopicRow,
  ListUnreadCounts,
  OrgChatPage,
  OrgChatPageRequest,
  SubgroupCount,
  SubgroupUnreadCount,
  SupergroupFullInfoRecord,
  SupergroupRecord,
  TelegramEntitySearchItem,
  TelegramEntitySearchRequest,
  UserSummary,
} from '../../../shared/telegram-records';
import type { Channel } from './kinds';

/** A Telegram id; the mirror reads it as text. */
type Id = string | number;

interface Items<Item> {
  items: Item[];
}

/** What the channels carry: Telegram: mirror reads, raw requests, media, history, messages, views and notifications. */
export interface TelegramInvokes {
  'tdlib-invoke': Channel<unknown, unknown>;
  'td:listChats': Channel<ChatListRequest, ChatListPage>;
  'td:getWorkspaceSubgroupCounts': Channel<
    Pick<ChatListRequest, 'listKey' | 'filters'>,
    Items<SubgroupCount>
  >;
  'td:getChatSummaries': Channel<{ chatIds: Id[] }, Items<ChatSummary>>;
  'td:searchChats': Channel<
    { query: string; scope?: ChatListKey | 'all'; limit?: number },
    Items<ChatSummary>
  >;
  'td:searchTelegramEntities': Channel<TelegramEntitySearchRequest, Items<TelegramEntitySearchItem>>;
  'td:listFolders': Channel<void, Items<ChatFolderSummary>>;
  'td:deleteFolder': Channel<{ folderId: number }, { ok: true }>;
  'td:getUnreadCounts': Channel<void, Items<ListUnreadCounts>>;
  'td:getUser': Channel<{ userId: Id }, UserSummary | null>;
  'td:getUsers': Channel<{ userIds: Id[] }, UserSummary[]>;
  'td:getBasicGroup': Channel<{ basicGroupId: Id }, BasicGroupRecord | null>;
  'td:getBasicGroupFullInfo': Channel<{ basicGroupId: Id }, BasicGroupFullInfoRecord | null>;
  'td:getSupergroup': Channel<{ supergroupId: Id }, SupergroupRecord | null>;
  'td:getSupergroupFullInfo': Channel<{ supergroupId: Id }, SupergroupFullInfoRecord | null>;
  'td:getOrgChatPage': Channel<OrgChatPageRequest, OrgChatPage>;
  'td:listForumTopics': Channel<{ chatId: Id }, Items<ForumTopicRow>>;
  'td:getOrgChatSubgroupUnreadCounts': Channel<
    Pick<OrgChatPageRequest, 'orgId' | 'searchQuery'>,
    Items<SubgroupUnreadCount>
  >;
  'td:bulkAddUsersToChats': Channel<unknown, unknown>;
  'td:bulkRemoveUsersFromChats': Channel<unknown, unknown>;
  'notifications:getPreferences': Channel<unknown, unknown>;
  'notifications:setPreferences': Channel<unknown, unknown>;
  'notifications:consumePendingOpenChat': Channel<unknown, unknown>;
  'notifications:testDesktopNotification': Channel<unknown, unknown>;
  'notifications:openSystemSettings': Channel<unknown, unknown>;
  'messaging:edit': Channel<unknown, unknown>;
  'messaging:send': Channel<unknown, unknown>;
  'messaging:forward': Channel<unknown, unknown>;
  'media:copyImage': Channel<unknown, unknown>;
  'media:saveAs': Channel<unknown, unknown>;
  'media:watch': Channel<unknown, unknown>;
  'media:unwatch': Channel<unknown, unknown>;
  'media:download': Channel<unknown, unknown>;
  'media:export': Channel<unknown, unknown>;
  'telegram:workflow': Channel<unknown, unknown>;
  'entity:stickerSet': Channel<unknown, unknown>;
  'entity:gifs': Channel<unknown, unknown>;
  'entity:botCommands': Channel<unknown, unknown>;
  'entity:members': Channel<unknown, unknown>;
  'entity:customEmoji': Channel<unknown, unknown>;
  'entity:customEmojiPreview': Channel<unknown, unknown>;
  'entity:mediaCounts': Channel<unknown, unknown>;
  'entity:read': Channel<unknown, unknown>;
  'entity:openDetails': Channel<unknown, unknown>;
  'entity:hydrateUsers': Channel<unknown, unknown>;
  'entity:administrators': Channel<unknown, unknown>;
  'entity:migratedHistory': Channel<unknown, unknown>;
  'entity:user': Channel<unknown, unknown>;
  'topics:watch': Channel<unknown, unknown>;
  'topics:unwatch': Channel<unknown, unknown>;
  'entity:searchPage': Channel<unknown, unknown>;
  'entity:searchAll': Channel<unknown, unknown>;
  'entity:historyPage': Channel<unknown, unknown>;
  'view:watchMessages': Channel<unknown, unknown>;
  'view:unwatchMessages': Channel<unknown, unknown>;
  'view:visibility': Channel<unknown, unknown>;
  'view:watchChat': Channel<unknown, unknown>;
  'view:unwatchChat': Channel<unknown, unknown>;
}

export interface TelegramSends {
  'notifications:setActiveChat': unknown;
  'notifications:setRouterReady': unknown;
}

export interface TelegramEvents {
  'tdlib-update': unknown;
  'td:changed': TdChangeSet;
  'notifications:openChat': unknown;
  'notifications:playTone': unknown;
  'media:snapshot': unknown;
  'entity:historyProgress': unknown;
}
