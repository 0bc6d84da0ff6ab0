import type { TdChangeSet } from '../../../shared/events';
import type { Channel } from './kinds';

/** What the channels carry: Telegram: mirror reads, raw requests, media, history, messages, views and notifications. */
export interface TelegramInvokes {
  'tdlib-invoke': Channel<unknown, unknown>;
  'td:listChats': Channel<unknown, unknown>;
  'td:getWorkspaceSubgroupCounts': Channel<unknown, unknown>;
  'td:getChatSummaries': Channel<unknown, unknown>;
  'td:searchChats': Channel<unknown, unknown>;
  'td:searchTelegramEntities': Channel<unknown, unknown>;
  'td:listFolders': Channel<unknown, unknown>;
  'td:deleteFolder': Channel<unknown, unknown>;
  'td:getUnreadCounts': Channel<unknown, unknown>;
  'td:getUser': Channel<unknown, unknown>;
  'td:getUsers': Channel<unknown, unknown>;
  'td:getBasicGroup': Channel<unknown, unknown>;
  'td:getBasicGroupFullInfo': Channel<unknown, unknown>;
  'td:getSupergroup': Channel<unknown, unknown>;
  'td:getSupergroupFullInfo': Channel<unknown, unknown>;
  'td:getOrgChatPage': Channel<unknown, unknown>;
  'td:listForumTopics': Channel<unknown, unknown>;
  'td:getOrgChatSubgroupUnreadCounts': Channel<unknown, unknown>;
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
